// What a drawing file holds: its shapes in painter's order, with styles, units and references resolved. Plain data, to
// be painted or to become objects.
#pragma once

#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "corelib/base/color.h"
#include "imaging/core/image_buffer.h"
#include "paint/brush.h"
#include "paint/line_style.h"
#include "paint/path_builder.h"
#include "platform/geometry.h"
#include "platform/text.h"

struct LSvgPaint {
    enum Kind { None, Solid, Linear, Radial, Pattern };

    Kind kind = None;
    LGuiColorAlpha color;                      // of a solid one; of a pattern on the whole
    std::shared_ptr<const LImageBuffer> tile;  // of a pattern; null: smaller than a unit

    // Of a gradient, in the shape's coordinates. Linear: from position 0 to 1. Radial: from the centre to the rim.
    std::vector<LGradientStop> stops;  // two or more
    LPathPoint from, to;               // linear
    LPathPoint centre;                 // radial
    double rx = 0, ry = 0;             // radial
    enum Spread { Pad, Reflect, Repeat } spread = Pad;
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
    std::vector<LPathPoint> points;
};
struct LSvgPolyline {
    std::vector<LPathPoint> points;
};
struct LSvgRect {
    double x = 0, y = 0, width = 0, height = 0;
    double rx = 0, ry = 0;  // as the file gives them: one may be missing, or too large
};
struct LSvgPath {
    LPathBuilder outline;
};
struct LSvgImage {
    double x = 0, y = 0, width = 0, height = 0;  // where it is shown
    std::shared_ptr<const LImageBuffer> pixels;  // never empty
    double opacity = 1;
};
struct LSvgTextChunk {
    std::string text;     // one line
    LPathPoint place;     // the left end of its baseline
    double rotation = 0;  // around that; degrees
};
struct LSvgText {
    platform::FontSpec font;            // its size in the drawing's units
    std::vector<LSvgTextChunk> chunks;  // one; on a path each letter has its own
};
struct LSvgPencil {     // a stroke by hand
    LPathBuilder line;  // that the pen went along
    std::string tool;
    LGuiColor inside = {0, 0, 0};  // should the line ever be filled
};
using LSvgGeometry = std::variant<LSvgCircle, LSvgEllipse, LSvgLine, LSvgPolygon, LSvgPolyline, LSvgRect, LSvgPath,
                                  LSvgImage, LSvgText, LSvgPencil>;

struct LSvgShape {
    std::string id;
    LSvgGeometry geometry;
    platform::Affine transformation;  // from the shape's coordinates to the document's

    LSvgPaint fill, stroke;
    bool evenOdd = false;
    double strokeWidth = 1;
    LLineStyle line;

    std::shared_ptr<const LPathBuilder> clip;  // in the document's coordinates; null: none
};

struct LSvgLayer {
    std::string name;
    size_t firstShape = 0;  // it has all shapes from this one to the next layer's
};

struct LSvgDocument {
    std::string title;
    double width = 0, height = 0;
    platform::Rect viewBox;  // what the file shows of its coordinates; empty: all from the origin to the size
    std::vector<LSvgShape> shapes;
    std::vector<LSvgLayer> layers;  // none in most drawings
};

// The shape as a path, in its own coordinates: of an image its frame, of a text its letters.
LPathBuilder MakeSvgOutline(const LSvgGeometry& geometry);
