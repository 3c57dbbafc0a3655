// The content of a drawing file, as plain data that can be painted or turned into objects: its shapes, the hindmost
// first, with all styles, units and references resolved.
#pragma once

#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "corelib/base/color.h"
#include "imaging/core/image_buffer.h"
#include "imaging/kernels/blend.h"
#include "paint/brush.h"
#include "paint/line_style.h"
#include "paint/path_builder.h"
#include "platform/geometry.h"
#include "platform/text.h"

struct LSvgGradientField;
struct LSvgPaint {
    enum Kind { None, Solid, Linear, Radial };

    Kind kind = None;
    LGuiColorAlpha color;  // of Solid

    // Of gradients, in the shape's coordinates. Radial ones go from their centre, `from`, to an ellipse. Seen from the
    // centre, `to` and `side` would be at right angles if the ellipse was still a circle.
    std::vector<LGradientStop> stops;  // at least two
    platform::Point from, to, side;
    std::shared_ptr<const LSvgGradientField> field;  // of gradients that are only similar to this one; null for others
};

// The kinds of shapes. All coordinates are the shape's own, before its transformation.
struct LSvgCircle {
    double cx = 0, cy = 0, r = 0;
};
struct LSvgEllipse {
    double cx = 0, cy = 0, rx = 0, ry = 0;
};
struct LSvgLine {
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};
struct LSvgPolygon {
    std::vector<platform::Point> points;
};
struct LSvgPolyline {
    std::vector<platform::Point> points;
};
struct LSvgRect {
    double x = 0, y = 0, width = 0, height = 0;
    double rx = 0, ry = 0;  // as in the file: one may be missing, or too large
};
struct LSvgPath {
    LPathBuilder outline;
};
struct LSvgImage {
    double x = 0, y = 0, width = 0, height = 0;  // the area in which it is shown
    std::shared_ptr<const LImageBuffer> pixels;  // never null, and never without pixels
    double opacity = 1;
};
struct LSvgTextChunk {
    std::string text;       // one line
    platform::Point place;  // the left end of its baseline
    double rotation = 0;    // around `place`, in degrees
    double stretch = 1;     // of its letters' width
};
struct LSvgText {
    platform::FontSpec font;            // its size is in the drawing's units
    std::vector<LSvgTextChunk> chunks;  // one for each letter that stands on its own
    platform::Bounds box = {};          // of the whole text, for its gradients
    bool hasOverline = false;
};
// A stroke drawn by hand.
struct LSvgPencil {
    LPathBuilder line;  // the way of the pen
    std::string tool;
    LGuiColorAlpha inside = {0, 0, 0};  // the fill colour, in case the line is filled later
};
using LSvgGeometry = std::variant<LSvgCircle, LSvgEllipse, LSvgLine, LSvgPolygon, LSvgPolyline, LSvgRect, LSvgPath,
                                  LSvgImage, LSvgText, LSvgPencil>;

struct LSvgShape {
    std::string id;
    LSvgGeometry geometry;
    platform::Affine transformation;  // from the shape's coordinates to the document's

    LSvgPaint fill, stroke;
    bool isLineClear = false;  // the fill is seen through the stroke
    bool evenOdd = false;
    double strokeWidth = 1;
    LLineStyle line;

    std::shared_ptr<const LPathBuilder> clip;  // in the document's coordinates; null: not clipped
    LBlendMode blend = LBlendMode::Normal;
};

struct LSvgLayer {
    std::string name;
    size_t firstShape = 0;  // the layer contains the shapes from this one up to the first one of the next layer
};

struct LSvgDocument {
    std::string title;
    double width = 0, height = 0;
    platform::Rect viewBox;  // the visible part of the coordinates; empty: from the origin to `width` and `height`
    std::vector<LSvgShape> shapes;
    std::vector<LSvgLayer> layers;  // none in most drawings

    platform::Rect GetView() const { return viewBox.empty() ? platform::Rect{0, 0, width, height} : viewBox; }
};

// The outline of a shape in its own coordinates: for images their frame, for texts their letters.
LPathBuilder MakeSvgOutline(const LSvgGeometry& geometry);
bool IsSvgRectangle(const LPathBuilder& path);  // true if it is a single one with level and upright sides
