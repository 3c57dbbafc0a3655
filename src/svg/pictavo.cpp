/*
 * Recognises drawings by a namespace on their root element, and turns an element with the
 * program's own attributes into a pencil stroke. ReadPencilStroke first checks the width and the
 * points, and then replaces the fill, line and width in the style, so that the stroke is drawn as
 * a line.
 */
#include "svg/pictavo.h"

#include <algorithm>
#include <string_view>

#include "corelib/text/numbers.h"
#include "paint/path_data.h"
#include "svg/colors.h"

namespace {

struct Tool {
    std::string_view stamp;
    const char* name;
};
constexpr Tool kTools[] = {{"pencil", "Карандаш"},  {"spray", "Спрей"},   {"brush", "Кисть"},
                           {"crayon", "Фломастер"}, {"marker", "Маркер"}, {"pen", "Ручка"}};

// Reads the first point, and then three points for each curve.
LPathBuilder ReadPencilPoints(std::string_view text) {
    std::vector<platform::Point> points;
    for (platform::Point p; ScanPathNumber(text, p.x) && ScanPathNumber(text, p.y);) points.push_back(p);
    LPathBuilder line;
    if (points.size() < 2) return line;
    line.MoveTo(points[0]);
    size_t i = 1;
    // Points left over after the last complete curve become straight lines: of 6 points, the first
    // is the start, the next three are a curve and the last two are lines. Fewer than 2 points
    // give an empty line.
    for (; i + 2 < points.size(); i += 3) line.CurveTo(points[i], points[i + 1], points[i + 2]);
    for (; i < points.size(); ++i) line.LineTo(points[i]);
    return line;
}

}  // namespace

bool IsPictavoDrawing(const LXmlNode& document) {
    const LXmlNode* svg = document.FindChild("svg");
    return svg && !GetXmlAttribute(*svg, "xmlns:tessaly").empty();
}

std::optional<LSvgPencil> ReadPencilStroke(const LXmlNode& element, LSvgStyle& style) {
    const auto get = [&](std::string_view name) { return GetXmlAttribute(element, name); };
    if (ParseInt(get("tessaly:path-opacity")) == 0) return std::nullopt;
    std::string_view widthText = get("tessaly:stampwidth");
    if (widthText.empty()) widthText = get("stroke-width");
    const auto width = ReadSvgLength(widthText, style.fontSize);
    if (!width || !(width->value > 0)) return std::nullopt;

    LSvgPencil pencil = {.line = ReadPencilPoints(get("tessaly:path")), .tool = "Pencil"};
    if (pencil.line.IsEmpty()) return std::nullopt;
    const std::string_view stamp = get("tessaly:stamp");
    const auto* tool = std::ranges::find(kTools, stamp, &Tool::stamp);
    if (tool != std::end(kTools)) pencil.tool = tool->name;
    if (stamp == "pen") ParseColor(get("tessaly:penfill"), pencil.inside);

    // Wider strokes are areas, which have the colour of the stroke as their fill.
    LGuiColorAlpha color = {0, 0, 0};
    // Only a width of exactly 1 takes the colour from "stroke".
    ParseColor(get(width->value == 1 ? "stroke" : "fill"), color);
    // No return without a result may come after this, since the style has to stay unchanged then.
    style.fill = {};
    style.stroke = {.on = true, .color = color};
    style.line = {.cap = LLineStyle::Round, .join = LLineStyle::RoundJoin};
    style.lengths[LSvgStyle::StrokeWidth] = *width;
    return pencil;
}
