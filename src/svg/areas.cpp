#include "svg/areas.h"

#include <algorithm>
#include <vector>

#include "svg/document.h"

namespace {

// The time depends on how often lines cross each other. Rectangles only cut the lines one by one.
constexpr size_t kMaxElements = 2000, kMaxElementsInRectangle = 5000;
constexpr int kMaxCrossings = 5000;

// Counts the pairs of lines that may cross each other, up to the limit.
int CountCrossings(const LPathBuilder& a, const LPathBuilder& b) {
    std::vector<platform::Bounds> lines;
    int count = 0;
    for (const LPathBuilder* path : {&a, &b}) {
        platform::Point from;
        for (const LPathBuilder::Element& e : path->Elements()) {
            if (e.kind == LPathBuilder::Element::Close) continue;
            const bool isCurve = e.kind == LPathBuilder::Element::Curve;
            const platform::Point c1 = isCurve ? e.control1 : from, c2 = isCurve ? e.control2 : e.end;
            const auto [left, right] = std::minmax({from.x, c1.x, c2.x, e.end.x});
            const auto [top, bottom] = std::minmax({from.y, c1.y, c2.y, e.end.y});
            from = e.end;
            if (e.kind == LPathBuilder::Element::Move) continue;
            for (const platform::Bounds& line : lines) {
                count += line.left < right && line.right > left && line.top < bottom && line.bottom > top;
            }
            if (count > kMaxCrossings) return count;
            lines.push_back({left, top, right, bottom});
        }
    }
    return count;
}

}  // namespace

std::optional<LPathBuilder> JoinSvgAreas(platform::Path (*join)(platform::Area, platform::Area), const LPathBuilder& a,
                                         const LPathBuilder& b) {
    const size_t count = a.Elements().size() + b.Elements().size();
    const bool isInRectangle = join == platform::intersect && (IsSvgRectangle(a) || IsSvgRectangle(b));
    if (count > (isInRectangle ? kMaxElementsInRectangle : kMaxElements)) return {};
    if (!isInRectangle && CountCrossings(a, b) > kMaxCrossings) return {};
    LPathBuilder joined;
    joined.Append(join({a.GetPath(), a.winding}, {b.GetPath(), b.winding}));
    if (isInRectangle) joined.winding = IsSvgRectangle(a) ? b.winding : a.winding;  // its parts may still overlap
    return joined;
}
