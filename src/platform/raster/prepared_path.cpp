/*
 * Turns a path into short and long lines, measured in pixels from the mapped middle of its box, so
 * that painting it elsewhere takes little more than additions. The constructor flattens the curves
 * once, and addLine() sorts the pieces by length. fits() has to hold before boxInPixels() or
 * place() is used, since these take only the position of the middle from the new mapping.
 */
#include "platform/raster/prepared_path.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "corelib/base/vectorized.h"
#include "platform/raster/curve.h"
#include "platform/raster/outline.h"
#include "platform/raster/path_impl.h"

namespace platform {

namespace {

// Ends of lines are stored in 1/2^kBits of a pixel. With more bits, Edges couldn't round those of long lines exactly.
constexpr int kBits = 19, kFiner = kBits - Strip::kUnitBits;
constexpr double kLargest = 1 << 10;   // in pixels, so that distances from the middle fit into 32 bits
constexpr double kFarthest = 1 << 17;  // in pixels from the top left corner of the target

// Moves ends by `way` pixels and rounds them to 1/2^Strip::kUnitBits. At 2^17 pixels, `way` is
// 2^36 in the finer unit, too much for 32 bits. So its whole units are added after the shift, and
// only the rest before it.
L_VECTORIZED void move(int32_t* to, const int32_t* from, int count, double way) {
    const auto fine = std::llround(way * (1 << kBits)) + (1 << (kFiner - 1));  // a half, for rounding
    const auto whole = static_cast<int32_t>(fine >> kFiner), rest = static_cast<int32_t>(fine & ((1 << kFiner) - 1));
    for (int i = 0; i < count; ++i) to[i] = ((from[i] + rest) >> kFiner) + whole;
}

}  // namespace

std::shared_ptr<const PreparedPath> PreparedPath::make(const Path& path, const Affine& toPixels) {
    const Rect box = boxOf(toPixels, path.box());
    // Below 1024 pixels, all ends are within 512 of the middle, so at most about 2^28 when stored.
    if (path.empty() || !(std::max(box.w, box.h) < kLargest)) return nullptr;
    // make_shared can't call the private constructor, so the object is built here and moved.
    return std::make_shared<PreparedPath>(PreparedPath(path, toPixels));
}

PreparedPath::PreparedPath(const Path& path, const Affine& toPixels)
    : box_(path.box()), toPixels_(toPixels), middle_{box_.x + box_.w / 2, box_.y + box_.h / 2} {
    const Point middle = toPixels.map(middle_);
    std::vector<Point> points;
    points.reserve(path.elements().size());
    for (const Path::Element& e : path.elements()) points.push_back(wayTo(middle, toPixels.map(e.p)));
    eachEdge(
        path.elements(), points.data(), [&](Point from, Point to) { addLine(from, to); },
        [&](Point a, Point b, Point c, Point d) {
            const Curve curve(a, b, c, d);
            const int lines = curve.lines();
            for (int i = 1; i <= lines; ++i) {
                // The last line ends at d itself, so that the next edge meets it exactly. Four
                // lines end at 0.25, 0.5, 0.75 and d.
                const Point to = i < lines ? curve.at(static_cast<double>(i) / lines) : d;
                addLine(std::exchange(a, to), to);
            }
        });
}

// Only `to` widens the box, which relies on each start being the end of another line.
void PreparedPath::addLine(Point from, Point to) {
    topLeft_ = {std::min(topLeft_.x, to.x), std::min(topLeft_.y, to.y)};
    bottomRight_ = {std::max(bottomRight_.x, to.x), std::max(bottomRight_.y, to.y)};
    if (!ShortLines::isShort(wayTo(from, to))) {
        longLines_.emplace_back(rounded(from), rounded(to));
        return;
    }
    const auto add = [](std::vector<int32_t>& ends, double pixels) {
        ends.push_back(static_cast<int32_t>(std::lround(pixels * (1 << kBits))));
    };
    add(fromX_, from.x);
    add(fromY_, from.y);
    add(toX_, to.x);
    add(toY_, to.y);
}

Point PreparedPath::rounded(Point p) {
    constexpr double kParts = 1 << kBits;
    return {std::round(p.x * kParts) / kParts, std::round(p.y * kParts) / kParts};
}

bool PreparedPath::fits(const Affine& m) const {
    const Point middle = m.map(middle_);
    return m.a == toPixels_.a && m.b == toPixels_.b && m.c == toPixels_.c && m.d == toPixels_.d &&
           std::abs(middle.x) + std::abs(middle.y) < kFarthest;
}

Rect PreparedPath::boxInPixels(const Affine& m) const {
    const Point middle = m.map(middle_);
    return {middle.x + topLeft_.x, middle.y + topLeft_.y, bottomRight_.x - topLeft_.x, bottomRight_.y - topLeft_.y};
}

// `done` must not exceed shortLineCount(), or the unsigned difference wraps. With kMost + 5 lines,
// successive calls return kMost, 5 and 0.
size_t PreparedPath::place(const Affine& m, size_t done, ShortLines& lines) const {
    const size_t count = std::min<size_t>(fromX_.size() - done, ShortLines::kMost);
    const Point middle = m.map(middle_);
    lines.count = static_cast<int>(count);
    move(lines.fromX, fromX_.data() + done, lines.count, middle.x);
    move(lines.fromY, fromY_.data() + done, lines.count, middle.y);
    move(lines.toX, toX_.data() + done, lines.count, middle.x);
    move(lines.toY, toY_.data() + done, lines.count, middle.y);
    return count;
}

}  // namespace platform
