#include "svg/areas.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "paint/image_painter.h"
#include "svg/document.h"

namespace {

// The time depends on how often lines cross each other. Rectangles only cut the lines one by one.
constexpr size_t kMaxElements = 5000, kMaxElementsInRectangle = 10000;
constexpr int kMaxCrossings = 5000;
constexpr double kMaxWork = 5e9, kLeastWork = 3e5;  // of a drawing, and of a single join; in pairs of lines
constexpr int kLeastSide = 10;                      // as a power of 2; smaller curves would be cut coarsely

// Where curves nearly touch, whole parts of a result may be missing. So it is checked in a small picture, and made anew
// in other sizes if it is wrong.
constexpr double kScales[] = {1, 0.37, 2.9, 0.11, 0.013};
constexpr int kCheckedSide = 48;                // in pixels
constexpr int kFewWrong = 2, kMostWrong = 100;  // wrong pixels, and the part of all that may be

thread_local double workLeft = kMaxWork;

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

// How much of each pixel of a small picture of the box the path covers, from 0 to 255.
std::vector<uint8_t> Cover(const LPathBuilder& path, const platform::Bounds& box) {
    LImageBuffer image(PixelBGRA32, kCheckedSide, kCheckedSide, LAlpha::Premultiplied);
    std::vector<uint8_t> cover(size_t{kCheckedSide} * kCheckedSide);
    if (!image.HasPixels() || !(box.width() > 0) || !(box.height() > 0)) return cover;
    image.Erase();
    LImagePainter paint(image);
    paint->SetPixelExact(true);
    const double wide = kCheckedSide / box.width(), high = kCheckedSide / box.height();
    paint->SetTransform({wide, 0, 0, high, -box.left * wide, -box.top * high});
    paint->FillPath(SolidBrush({0, 0, 0}), path);
    paint.Flush();
    for (size_t i = 0; i < cover.size(); ++i)
        cover[i] = image.Row<uint8_t>(static_cast<int>(i) / kCheckedSide)[i % kCheckedSide * 4 + 3];
    return cover;
}

}  // namespace

void RenewSvgJoins() { workLeft = kMaxWork; }

std::optional<LPathBuilder> JoinSvgAreas(platform::Path (*join)(platform::Area, platform::Area), const LPathBuilder& a,
                                         const LPathBuilder& b) {
    const size_t count = a.Elements().size() + b.Elements().size();
    const bool isInRectangle = join == platform::intersect && (IsSvgRectangle(a) || IsSvgRectangle(b));
    if (count > (isInRectangle ? kMaxElementsInRectangle : kMaxElements)) return {};
    if (workLeft < 0) return {};
    workLeft -= kLeastWork + static_cast<double>(count) * static_cast<double>(count);
    if (!isInRectangle && CountCrossings(a, b) > kMaxCrossings) return {};

    const platform::Bounds box = UniteSvgBoxes(a.GetBounds(), b.GetBounds());
    const double side = std::max(box.width(), box.height());
    const double scale = side > 0 ? std::ldexp(1.0, std::max(kLeastSide - std::ilogb(side), 0)) : 1;
    std::optional<LPathBuilder> best;
    int fewest = kCheckedSide * kCheckedSide / kMostWrong;
    const auto inA = Cover(a, box), inB = Cover(b, box);
    for (const double factor : kScales) {
        LPathBuilder largeA = a, largeB = b, joined;
        largeA.Scale(scale * factor, scale * factor);
        largeB.Scale(scale * factor, scale * factor);
        joined.Append(join({largeA.GetPath(), a.winding}, {largeB.GetPath(), b.winding}));
        joined.Scale(1 / (scale * factor), 1 / (scale * factor));
        if (isInRectangle) joined.winding = IsSvgRectangle(a) ? b.winding : a.winding;  // its parts may still overlap

        const auto found = Cover(joined, box);
        int wrong = 0;
        for (size_t i = 0; i < found.size(); ++i) {
            const bool isA = inA[i] == 255, isB = inB[i] == 255;
            if ((!isA && inA[i] > 0) || (!isB && inB[i] > 0)) continue;  // on an edge
            const bool isWanted = join == platform::unite      ? isA || isB
                                  : join == platform::subtract ? isA && !isB
                                                               : isA && isB;
            wrong += isWanted != (found[i] > 127);
        }
        if (wrong >= fewest) continue;
        fewest = wrong;
        best = std::move(joined);
        if (wrong <= kFewWrong) break;
    }
    return best;
}
