/*
 * Turns stroked lines into filled areas, and judges whether a line could be drawn with round ends
 * and corners without a visible change. The area comes from the stroker, plus dots for figures
 * without length. The judgement walks the path, keeps the largest deviation at an end or corner,
 * and compares it in pixels.
 */
#include "svg/lines.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace {

constexpr double kThinLine = 6, kSeen = 2;  // in pixels; thin lines stay lines, so that they can be edited
constexpr double kShortLine = 2;            // in line widths, for example the squares of QR codes

// Takes the first point that differs from `from`, so a curve whose control point lies on its end
// still has a direction. Zero if all coincide.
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
    // Cosine of half the turn. At a right angle it is 0.71, so a miter reaches 0.21 widths beyond
    // a round corner and a bevel stays 0.15 behind. A full reversal gives 0, which never counts as
    // pointed, so nothing is divided by 0.
    const double half = std::sqrt(std::max((1 + before.x * after.x + before.y * after.y) / 2, 0.0));
    const bool isPointed = style.join == LLineStyle::Miter && half * style.miterLimit >= 1;
    return (isPointed ? 1 / half - 1 : 1 - half) / 2;
}

// Lines without a length, which only show their ends.
void AddDots(const LPathBuilder& line, const LLineStyle& style, double width, LPathBuilder& area) {
    using Element = LPathBuilder::Element;
    if (style.cap == LLineStyle::Flat) return;
    const auto& elements = line.Elements();
    for (size_t i = 0; i < elements.size();) {
        const platform::Point at = elements[i].end;
        const size_t start = i++;
        bool isDot = true;
        for (; i < elements.size() && elements[i].kind != Element::Move; ++i) {
            const Element& e = elements[i];
            isDot &= e.kind == Element::Close || (e.end == at && (e.kind == Element::Line || e.control1 == at));
        }
        // A lone Move has nothing to show, so a dot needs a second element.
        if (!isDot || i - start < 2) continue;
        const platform::Rect box = {at.x - width / 2, at.y - width / 2, width, width};
        if (style.cap == LLineStyle::Round) {
            area.AddEllipse(box.x, box.y, width, width);
        } else {
            area.AddRect(box.x, box.y, width, width);
        }
    }
}

}  // namespace

LPathBuilder MakeSvgLineArea(const LPathBuilder& line, const LLineStyle& style, double width, double detail) {
    LPathBuilder large = line, area;
    // Stroked at the enlarged size and scaled back, so that curves are as fine as `detail` asks;
    // it must be above 0.
    large.Scale(detail, detail);
    LLineStyle largeStyle = style;
    largeStyle.dashOffset *= detail;
    area.Append(large.GetPath().stroked(largeStyle.ToStroke(width * detail)));
    area.Scale(1 / detail, 1 / detail);
    AddDots(line, style, width, area);
    area.winding = true;
    return area;
}

bool LooksSvgLineRound(const LPathBuilder& line, const LLineStyle& style, double width, double scale) {
    using Element = LPathBuilder::Element;
    double difference = 0, length = 0;         // the largest one, in line widths, and the length of the figure so far
    bool isFigureOpen = false, isLine = true;  // if isLine is false, hardly more than the ends are seen of a figure
    platform::Point start, from, first, before;
    const auto endFigure = [&](bool isClosed) {
        // A closed figure without length has no corners to join, so it counts as open.
        if (isFigureOpen && (!isClosed || length == 0)) {
            if (style.cap != LLineStyle::Round) difference = std::max(difference, 0.5);
            isLine &= length > 0 && (style.cap == LLineStyle::Round || length >= kShortLine * width);
        }
        isFigureOpen = false;
        length = 0;
        first = before = {};
    };
    for (const Element& e : line.Elements()) {
        if (e.kind == Element::Move) {
            endFigure(false);
            start = from = e.end;
            continue;
        }
        const platform::Point to = e.kind == Element::Close ? start : e.end;
        const bool isCurve = e.kind == Element::Curve;
        const platform::Point after =
            isCurve ? GetDirection(from, {e.control1, e.control2, to}) : GetDirection(from, {to});
        isFigureOpen = true;
        difference = std::max(difference, GetDifference(style, before, after));
        if (first == platform::Point()) first = after;
        // Steps without length keep the previous direction, so the next corner is still measured.
        if (after != platform::Point()) {
            before = isCurve ? GetDirection(to, {e.control2, e.control1, from}) * -1 : after;
            // A curve's length is only estimated, by way of its first control point.
            length += isCurve ? std::hypot(e.control1.x - from.x, e.control1.y - from.y) +
                                    std::hypot(to.x - e.control1.x, to.y - e.control1.y)
                              : std::hypot(to.x - from.x, to.y - from.y);
        }
        from = to;
        if (e.kind != Element::Close) continue;
        // The corner where the figure closes; measured before endFigure clears both directions.
        difference = std::max(difference, GetDifference(style, before, first));
        endFigure(true);
    }
    endFigure(false);
    // With a right-angled miter, 8 pixels of width deviate by 1.7 and stay a line, but 10 deviate
    // by 2.1 and don't.
    return isLine && (width * scale < kThinLine || difference * width * scale < kSeen);
}
