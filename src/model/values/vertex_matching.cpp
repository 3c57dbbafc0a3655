/*
 * Pairs the vertices of two outlines so that one can turn into the other. Vertices that haven't
 * moved are paired directly; otherwise both outlines are brought to the same size and place, and a
 * table of partial sums finds the pairs with the least squared ways. MeasureWays uses the same
 * pairs to rate how well two outlines fit.
 */
#include "model/values/vertex_matching.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr size_t kMostPairs = 4'000'000;  // to compare; drawings by hand have far fewer

// Around 0, in a box whose diagonal is 1.
std::vector<MVPoint> Normalize(const MVVertices& vertices) {
    // Needs at least one vertex. Control points don't count, here or in the box.
    MVPoint low = vertices[0].point, high = low;
    for (const MVPathVertex& vertex : vertices) {
        low = {std::min(low.x, vertex.point.x), std::min(low.y, vertex.point.y)};
        high = {std::max(high.x, vertex.point.x), std::max(high.y, vertex.point.y)};
    }
    const MVPoint center = (low + high) / 2, size = high - low;
    // One divisor for both axes keeps the proportions: a box of 30 by 40 has the diagonal 50, so
    // its corners come to 0.3 and 0.4 from the centre.
    const double diagonal = std::hypot(size.x, size.y);
    std::vector<MVPoint> points;
    for (const MVPathVertex& vertex : vertices)
        points.push_back(diagonal > 0 ? (vertex.point - center) / diagonal : MVPoint());
    return points;
}

}  // namespace

std::vector<size_t> FindSameVertices(const MVVertices& few, const MVVertices& many) {
    std::vector<size_t> matches;
    for (size_t i = 0; i < many.size() && matches.size() < few.size(); ++i) {
        // Taking the earliest equal point is enough: if the order can be kept at all, this finds a
        // way.
        if (many[i].point == few[matches.size()].point) matches.push_back(i);
    }
    if (matches.size() < few.size()) matches.clear();
    return matches;
}

std::vector<size_t> MatchVertices(const MVVertices& few, const MVVertices& many, bool areOpen) {
    const std::vector<size_t> same = FindSameVertices(few, many);
    if (!same.empty() && same[0] == 0 && (!areOpen || same.back() + 1 == many.size())) return same;
    // Unsigned, so `few` must not have more vertices than `many`. With 3 of 5, spare is 2 and
    // vertex 1 may become 1, 2 or 3.
    const size_t count = few.size(), spare = many.size() - count;  // those that may be left out
    std::vector<size_t> matches(count);
    if (count * (spare + 1) > kMostPairs) {
        // Too many pairs for the table, so they are spread evenly: 4 of 10 vertices become 0, 3, 6
        // and 9.
        for (size_t i = 1; i < count; ++i) matches[i] = i * (many.size() - 1) / (count - 1);
        return matches;
    }
    const std::vector<MVPoint> from = Normalize(few), to = Normalize(many);
    // sums[i][k]: the shortest ways of the vertices up to i, if at most k others are left out before it. `takes` tells
    // if it takes the last one that it may.
    std::vector<double> sums(spare + 1);
    std::vector<std::vector<char>> takes(count, std::vector<char>(spare + 1));
    for (size_t i = 0; i < count; ++i) {
        for (size_t k = 0; k <= spare; ++k) {
            const MVPoint way = to[i + k] - from[i];
            const double sum = sums[k] + way.x * way.x + way.y * way.y;
            // Vertex 0 takes only place 0, which ties the first vertices together. sums[k] still
            // holds the row before, while sums[k - 1] is already of this one.
            takes[i][k] = k == 0 || (i > 0 && sum < sums[k - 1]);
            sums[k] = takes[i][k] ? sum : sums[k - 1];
        }
    }
    size_t left = spare;
    for (size_t i = count; i-- > 0;) {
        // The last vertex of an open outline keeps all of `spare` and so gets the last place.
        // Elsewhere the search ends at 0 at the latest, where `takes` is always set.
        const bool isLast = areOpen && i + 1 == count;
        while (!isLast && !takes[i][left]) --left;
        matches[i] = i + left;
    }
    return matches;
}

double MeasureWays(const MVVertices& from, const MVVertices& to, bool areOpen) {
    if (from.size() > to.size()) return MeasureWays(to, from, areOpen);
    const std::vector<size_t> matches = MatchVertices(from, to, areOpen);
    const std::vector<MVPoint> starts = Normalize(from), ends = Normalize(to);
    double sum = 0;
    for (size_t i = 0; i < matches.size(); ++i) {
        const MVPoint way = ends[matches[i]] - starts[i];
        sum += way.x * way.x + way.y * way.y;
    }
    // The mean rather than the sum, so that outlines with many vertices don't seem farther away.
    return sum / static_cast<double>(matches.size());
}
