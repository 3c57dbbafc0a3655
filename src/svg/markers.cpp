/*
 * Finds the points of a line at which markers can stand, and computes how a marker's content gets
 * to such a point. The outline is walked once, and each corner gets a unit vector for arriving and
 * one for leaving, or zero where there is no line on that side. To place a marker, these two
 * vectors are added for its angle, and fit, shift, turn and move are joined into one
 * transformation. Nothing is kept between calls.
 */
#include "svg/markers.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <ranges>

#include "svg/definitions.h"
#include "svg/shapes.h"
#include "svg/values.h"

namespace {

constexpr double kDefaultSide = 3;

platform::Point GetDirection(platform::Point from, platform::Point to) {
    const platform::Point way = to - from;
    const double length = std::hypot(way.x, way.y);
    return length > 0 ? way * (1 / length) : platform::Point();
}

// Towards the first of the points that differs from `from`.
platform::Point GetDirection(platform::Point from, std::initializer_list<platform::Point> points) {
    for (const platform::Point to : points) {
        if (to != from) return GetDirection(from, to);
    }
    return {};
}

}  // namespace

std::vector<LSvgCorner> FindSvgCorners(const LXmlNode& element, const LSvgGeometry& geometry) {
    using Element = LPathBuilder::Element;
    std::vector<LSvgCorner> corners;
    if (!std::holds_alternative<LSvgPath>(geometry) && !std::holds_alternative<LSvgLine>(geometry) &&
        !std::holds_alternative<LSvgPolyline>(geometry) && !std::holds_alternative<LSvgPolygon>(geometry)) {
        return corners;
    }
    // The path data is parsed again because this call also reports the elements within arcs. Their
    // indices must ascend for binary_search.
    std::vector<size_t> arcParts;
    const LPathBuilder line = std::holds_alternative<LSvgPath>(geometry)
                                  ? ParsePathData(GetXmlAttribute(element, "d"), &arcParts)
                                  : MakeSvgOutline(geometry);
    std::vector<size_t> unseen;
    size_t start = 0;
    for (const Element& e : line.Elements()) {
        if (e.kind == Element::Move || corners.empty()) {
            start = corners.size();
            corners.push_back({.at = e.end});
            continue;
        }
        const auto index = static_cast<size_t>(&e - line.Elements().data());
        if (std::ranges::binary_search(arcParts, index)) unseen.push_back(corners.size());
        const platform::Point from = corners.back().at, to = e.kind == Element::Close ? corners[start].at : e.end;
        if (e.kind == Element::Close) {  // both ends turn as one corner
            // A closed triangle (0,0), (10,0), (10,10) gets a fourth corner at (0,0). This one and
            // the first then share both directions: they arrive from (10,10) and leave towards
            // (10,0).
            if (from != to) {
                corners.back().after = GetDirection(from, to);
                corners.push_back({.at = to, .before = corners.back().after});
            }
            corners.back().after = corners[start].after;
            corners[start].before = corners.back().before;
            continue;
        }
        LSvgCorner corner = {.at = to};
        if (e.kind == Element::Curve) {
            // A control point that lies on its own end of the curve gives no direction, so the
            // next one counts. The arrival is searched backwards from the end, hence the -1.
            corners.back().after = GetDirection(from, {e.control1, e.control2, to});
            corner.before = GetDirection(to, {e.control2, e.control1, from}) * -1;
        } else {
            corners.back().after = corner.before = GetDirection(from, to);
        }
        corners.push_back(corner);
    }
    // Going from the last index to the first keeps the others valid. The loop itself still needs
    // these corners, for `start` and for the directions of their neighbours.
    for (const size_t i : unseen | std::views::reverse) corners.erase(corners.begin() + static_cast<std::ptrdiff_t>(i));
    return corners;
}

LSvgMarkerPlace PlaceSvgMarker(const LXmlNode& marker, const LSvgCorner& corner, const LSvgStyle& line, bool isFirst) {
    const auto get = [&](std::string_view name, double whole, double otherwise) {
        const auto length = ParseSvgLength(GetXmlAttribute(marker, name), line.fontSize);
        return length ? length->value * (length->percent ? whole : 1) : otherwise;
    };
    const auto [w, h] = line.viewport;
    const platform::Rect view = ReadSvgViewBox(GetXmlAttribute(marker, "viewBox")),
                         area = {0, 0, get("markerWidth", w, kDefaultSide), get("markerHeight", h, kDefaultSide)};
    platform::Affine place;
    if (!view.empty() && !area.empty())
        place = ReadSvgFit(GetXmlAttribute(marker, "preserveAspectRatio")).Place(view, area);
    const platform::Point middle = place.map({get("refX", w, 0), get("refY", h, 0)});

    const std::string_view orient = GetXmlAttribute(marker, "orient");
    double angle = ReadSvgAngle(orient) * std::numbers::pi / 180;
    if (orient.starts_with("auto")) {
        // The sum of both unit vectors halves the turn: arriving by (1,0) and leaving by (0,1)
        // gives (1,1), thus 45°. At an open end one of them is zero and the other decides alone.
        const platform::Point along = corner.before + corner.after;
        angle = std::atan2(along.y, along.x);
        if (isFirst && orient == "auto-start-reverse") angle += std::numbers::pi;
    }
    // By default markers grow with the line: a view box of 10 by 10 is fitted into 3 by 3, and a
    // stroke width of 2 makes that 6 by 6.
    const double scale =
        GetXmlAttribute(marker, "markerUnits") == "userSpaceOnUse" ? 1 : line.Get(LSvgStyle::StrokeWidth);
    const double cosine = scale * std::cos(angle), sine = scale * std::sin(angle);
    const platform::Point from = place.inverse().map({}), to = place.inverse().map({area.w, area.h});
    return {place * platform::Affine{1, 0, 0, 1, -middle.x, -middle.y} *
                platform::Affine{cosine, sine, -sine, cosine, corner.at.x, corner.at.y},
            {from.x, from.y, to.x - from.x, to.y - from.y}};
}
