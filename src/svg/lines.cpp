#include "svg/lines.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace {

constexpr double kThinLine = 6, kSeen = 2;  // in pixels; thin lines stay lines, so that they can be edited
constexpr double kShortLine = 2;            // in line widths, for example the squares of QR codes

platform::Point GetDirection(platform::Point from, std::initializer_list<platform::Point> points) {
    for (const platform::Point to : points) {
        const platform::Point way = to - from;
        const double length = std::hypot(way.x, way.y);
        if (length > 0) return way * (1 / length);
    }
    return {};
}

// How far a corner reaches beyond a round one, or stays behind it, in line widths.
double GetDifference(const LLineStyle& style, platform::Point before, platform::Point after) {
    if (style.join == LLineStyle::RoundJoin || before == platform::Point() || after == platform::Point()) return 0;
    const double half = std::sqrt(std::max((1 + before.x * after.x + before.y * after.y) / 2, 0.0));
    const bool isPointed = style.join == LLineStyle::Miter && half * style.miterLimit >= 1;
    return (isPointed ? 1 / half - 1 : 1 - half) / 2;
}

}  // namespace

LPathBuilder MakeSvgLineArea(const LPathBuilder& line, const LLineStyle& style, double width, double detail) {
    LPathBuilder large = line, area;
    large.Scale(detail, detail);
    LLineStyle largeStyle = style;
    largeStyle.dashOffset *= detail;
    area.Append(large.GetPath().stroked(largeStyle.ToStroke(width * detail)));
    area.Scale(1 / detail, 1 / detail);
    area.winding = true;
    return area;
}

bool LooksSvgLineRound(const LPathBuilder& line, const LLineStyle& style, double width, double scale) {
    using Element = LPathBuilder::Element;
    double difference = 0;  // the largest one, in line widths
    double length = 0;      // of the present figure, up to a few line widths
    bool isShort = false;
    platform::Point start, from, first, before;
    const auto endFigure = [&] {
        if (length > 0 && style.cap != LLineStyle::Round) {
            difference = std::max(difference, 0.5);
            isShort |= length < kShortLine * width;
        }
        length = 0;
        first = before = {};
    };
    for (const Element& e : line.Elements()) {
        if (e.kind == Element::Move) {
            endFigure();
            start = from = e.end;
            continue;
        }
        const platform::Point to = e.kind == Element::Close ? start : e.end;
        const bool isCurve = e.kind == Element::Curve;
        const platform::Point after =
            isCurve ? GetDirection(from, {e.control1, e.control2, to}) : GetDirection(from, {to});
        difference = std::max(difference, GetDifference(style, before, after));
        if (first == platform::Point()) first = after;
        if (after != platform::Point()) {
            before = isCurve ? GetDirection(to, {e.control2, e.control1, from}) * -1 : after;
            length += std::hypot(to.x - from.x, to.y - from.y);
        }
        from = to;
        if (e.kind != Element::Close) continue;
        difference = std::max(difference, GetDifference(style, before, first));
        length = 0;
        endFigure();
    }
    endFigure();
    return !isShort && (width * scale < kThinLine || difference * width * scale < kSeen);
}
