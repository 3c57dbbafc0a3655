#include "svg/markers.h"

#include <cmath>
#include <numbers>

#include "svg/definitions.h"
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

std::vector<LSvgCorner> FindSvgCorners(const LSvgGeometry& geometry) {
    using Element = LPathBuilder::Element;
    std::vector<LSvgCorner> corners;
    if (!std::holds_alternative<LSvgPath>(geometry) && !std::holds_alternative<LSvgLine>(geometry) &&
        !std::holds_alternative<LSvgPolyline>(geometry) && !std::holds_alternative<LSvgPolygon>(geometry)) {
        return corners;
    }
    const LPathBuilder line = MakeSvgOutline(geometry);
    platform::Point start;
    for (const Element& e : line.Elements()) {
        if (e.kind == Element::Move || corners.empty()) {
            start = e.end;
            corners.push_back({.at = e.end});
            continue;
        }
        const platform::Point from = corners.back().at, to = e.kind == Element::Close ? start : e.end;
        if (e.kind == Element::Close && from == to) continue;
        LSvgCorner corner = {.at = to};
        if (e.kind == Element::Curve) {
            corners.back().after = GetDirection(from, {e.control1, e.control2, to});
            corner.before = GetDirection(to, {e.control2, e.control1, from}) * -1;
        } else {
            corners.back().after = corner.before = GetDirection(from, to);
        }
        corners.push_back(corner);
    }
    return corners;
}

platform::Affine PlaceSvgMarker(const LXmlNode& marker, const LSvgCorner& corner, double strokeWidth, bool isFirst) {
    const auto get = [&](std::string_view name, double otherwise) {
        const auto length = ParseSvgLength(GetXmlAttribute(marker, name), 0);
        return length ? length->value : otherwise;
    };
    const platform::Rect view = ReadSvgViewBox(GetXmlAttribute(marker, "viewBox")),
                         area = {0, 0, get("markerWidth", kDefaultSide), get("markerHeight", kDefaultSide)};
    platform::Affine place;
    if (!view.empty() && !area.empty())
        place = ReadSvgFit(GetXmlAttribute(marker, "preserveAspectRatio")).Place(view, area);
    const platform::Point middle = place.map({get("refX", 0), get("refY", 0)});

    const std::string_view orient = GetXmlAttribute(marker, "orient");
    double angle = get("orient", 0) * std::numbers::pi / 180;
    if (orient.starts_with("auto")) {
        const platform::Point along = corner.before + corner.after;
        angle = std::atan2(along.y, along.x);
        if (isFirst && orient == "auto-start-reverse") angle += std::numbers::pi;
    }
    const double scale = GetXmlAttribute(marker, "markerUnits") == "userSpaceOnUse" ? 1 : strokeWidth;
    const double cosine = scale * std::cos(angle), sine = scale * std::sin(angle);
    return place * platform::Affine{1, 0, 0, 1, -middle.x, -middle.y} *
           platform::Affine{cosine, sine, -sine, cosine, corner.at.x, corner.at.y};
}
