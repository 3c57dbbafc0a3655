/*
 * Turns the geometry and style of one element into shapes of the document, or into a part of the
 * clip or mask being read. AddShape places and checks the geometry; AddPaintedShape decides which
 * shapes are needed and in which order they cover each other. For gradients and patterns, MakeFill
 * first tries to make separate shapes or images, and where it returns false, MakePaint gives the
 * shape an ordinary paint. GetPattern reads the content of patterns with the same walk as the
 * drawing, so it sets the parser's state aside meanwhile.
 */
#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "svg/fills.h"
#include "svg/lines.h"
#include "svg/painter.h"
#include "svg/paints.h"
#include "svg/parser_class.h"
#include "svg/tiles.h"

namespace {

constexpr int kSameAlpha = 8;              // differences of opacity that are hardly seen
constexpr int kMaxPatternReferences = 32;  // from pattern to pattern; they could form a circle
constexpr double kSharpest = 2000;         // pixels along the longer side of a drawing

// The sum catches what the comparison misses: a right side of minus infinity is never the largest
// of the four, but makes the sum infinite or NaN.
bool IsInReach(const platform::Bounds& box) {  // false also for infinite numbers
    return std::max({-box.left, -box.top, box.right, box.bottom}) < kSvgFarthest &&
           std::isfinite(box.left + box.top + box.right + box.bottom);
}

double MeasureLine(const LPathBuilder& line) {
    using Element = LPathBuilder::Element;
    constexpr int kSteps = 32;  // along a curve
    double length = 0;
    platform::Point start, at;
    const auto walk = [&](platform::Point to) {
        length += std::hypot(to.x - at.x, to.y - at.y);
        at = to;
    };
    for (const Element& e : line.Elements()) {
        if (e.kind == Element::Move) start = at = e.end;
        const platform::Point from = at;
        // Gives the 31 points inside the curve; the walk below adds its end. `from` is a copy,
        // since each walk moves `at` while the formula needs the curve's start throughout.
        for (int i = 1; i < kSteps && e.kind == Element::Curve; ++i) {
            const double t = static_cast<double>(i) / kSteps, u = 1 - t;
            walk(from * (u * u * u) + e.control1 * (3 * u * u * t) + e.control2 * (3 * u * t * t) +
                 e.end * (t * t * t));
        }
        walk(e.kind == Element::Close ? start : e.end);
    }
    return length;
}

// Charts write dashes as parts of a line: its "pathLength" is 100, for example. Returns the length of such a unit.
double GetDashUnit(const LXmlNode& element, const LSvgGeometry& geometry) {
    const auto parts = ParseSvgLength(GetXmlAttribute(element, "pathLength"), 0);
    return parts && parts->value > 0 ? MeasureLine(MakeSvgOutline(geometry)) / parts->value : 1;
}

// The mean colour of a pattern, by the areas of its shapes.
LSvgPaint MixColors(const std::vector<LSvgShape>& shapes) {
    // Areas are those of the boxes around the shapes, and a gradient counts as its middle stop. A
    // red of 255 on an area of 3 and of 0 on an area of 1 gives 765 / 4, cut to 191.
    double red = 0, green = 0, blue = 0, area = 0;
    for (const LSvgShape& shape : shapes) {
        const LSvgPaint& paint = shape.fill.kind ? shape.fill : shape.stroke;
        const LGuiColor color = paint.stops.empty() ? paint.color : paint.stops[paint.stops.size() / 2].color;
        const platform::Bounds box = GetSvgBox({&shape, 1});
        const double own = box.width() > 0 && box.height() > 0 ? box.width() * box.height() : 0;
        red += color.red * own;
        green += color.green * own;
        blue += color.blue * own;
        area += own;
    }
    if (!(area > 0)) return {};
    const auto mean = [&](double sum) { return static_cast<uint8_t>(sum / area); };
    return {.kind = LSvgPaint::Solid, .color = {mean(red), mean(green), mean(blue)}};
}

// Texts of the model have plain colours and no letters that stand on their own. Any other text becomes a shape.
bool IsPlainText(const LSvgText& text, const LSvgStyle& style) {
    const bool hasServer = (style.fill.on && style.fill.server) || (style.stroke.on && style.stroke.server);
    const platform::Affine& m = style.transformation;
    // The squares of the scales along both axes. Turning and even scaling keep the axes at right
    // angles and equally long, so such texts stay texts. Scales of 1 and 1.02 give 1 and 1.0404:
    // the difference is more than 1% of the sum, so that text becomes a shape.
    const double across = m.a * m.a + m.b * m.b, down = m.c * m.c + m.d * m.d, all = across + down;
    const bool isDistorted = std::abs(m.a * m.c + m.b * m.d) > 1e-3 * all || std::abs(across - down) > 1e-2 * all;
    return !hasServer && !isDistorted && !text.hasOverline && text.chunks.size() == 1 && text.chunks[0].stretch == 1;
}

}  // namespace

void FadeSvgShape(LSvgShape& shape, double opacity) {
    FadeSvgPaint(shape.fill, opacity);
    FadeSvgPaint(shape.stroke, opacity);
    if (auto* image = std::get_if<LSvgImage>(&shape.geometry)) image->opacity *= opacity;
}

void LSvgParser::AddShape(const LXmlNode& element, LSvgGeometry geometry, const LSvgStyle& style) {
    LPathBuilder outline = MakeSvgOutline(geometry);
    // The line's width mustn't follow the transformation, so the points are transformed here and
    // the shape starts again without one. The copy has to clear `keepsLineWidth`, or the call
    // would repeat forever. Gradients and patterns are left out, as they depend on the shape's own
    // box and transformation.
    if (style.keepsLineWidth && !clip_ && !style.fill.server && !style.stroke.server) {
        LSvgStyle own = style;
        own.keepsLineWidth = false;
        own.transformation = {};
        // The width of a pixel in units: a view box 200 wide in a document 400 wide gives 0.5, so
        // a line of 2 becomes 1 unit wide.
        const double pixel = document_.viewBox.empty() ? 1 : document_.viewBox.w / std::max(document_.width, 1.0);
        own.lengths[LSvgStyle::StrokeWidth] = {style.Get(LSvgStyle::StrokeWidth) * pixel};
        outline.Transform(style.transformation);
        return AddShape(element, LSvgPath{std::move(outline)}, own);
    }
    platform::Bounds box = outline.GetBounds();
    if (const auto* text = std::get_if<LSvgText>(&geometry); text && !clip_) {
        if (!text->box.empty()) box = text->box;
        if (!IsPlainText(*text, style)) geometry = LSvgPath{outline};
    }
    const double width = std::max(style.Get(LSvgStyle::StrokeWidth), 0.0);
    outline.Transform(style.transformation);
    const platform::Bounds placed = outline.GetPointBounds();
    // Written with "not less" so that a width of NaN is refused too.
    if (!IsInReach(placed) || !(width < kSvgFarthest)) return;

    if (clip_) {
        // A mask takes the geometry with its style, while a clip takes just the outline, with its
        // own rule for holes and cut by the clip around it. Neither adds a shape to the document
        // here.
        if (mask_.isRead) return AddToMask(geometry, style);
        if (!style.IsVisible()) return;
        outline.winding = !style.clipEvenOdd;
        if (style.clip) outline = IntersectSvgClips(*style.clip, std::move(outline));
        AddToClip(outline);
        return;
    }
    const double around = width / 2 * std::sqrt(std::abs(style.transformation.determinant()));
    farCorner_ = {std::max(farCorner_.x, placed.right + around), std::max(farCorner_.y, placed.bottom + around)};
    AddToBoxes(box, style.transformation);

    LSvgShape shape = {.id = std::string(GetXmlAttribute(element, "id")),
                       .geometry = std::move(geometry),
                       .transformation = style.transformation,
                       .strokeWidth = width,
                       .clip = style.clip,
                       .blend = style.blend};
    if (auto* image = std::get_if<LSvgImage>(&shape.geometry)) {
        image->opacity = style.GetOpacity();
        document_.shapes.push_back(std::move(shape));
        return;
    }
    shape.evenOdd = style.evenOdd && !std::holds_alternative<LSvgText>(shape.geometry);
    // Has to use `shape.geometry`, because `geometry` was moved into the shape above.
    shape.line = style.MakeLine(width, style.dashes.empty() ? 1 : GetDashUnit(element, shape.geometry));
    outline.winding = !shape.evenOdd;
    AddPaintedShape(std::move(shape), outline, style, box);
}

// `area`: the outline in the document's coordinates; `box`: that of the shape, to which gradients may be relative.
void LSvgParser::AddPaintedShape(LSvgShape shape, const LPathBuilder& area, const LSvgStyle& style,
                                 const platform::Bounds& box) {
    std::vector<LSvgShape> inside, edge;  // what a paint can't show
    const bool hasArea = !std::holds_alternative<LSvgLine>(shape.geometry);
    // If MakeFill returns true, `inside` stands for the whole fill and the shape's own fill stays
    // empty.
    if (hasArea && !MakeFill(style, style.fill, area, box, inside)) shape.fill = MakePaint(style, style.fill, box);
    if (shape.strokeWidth > 0 && style.stroke.on) PaintLine(style, shape, edge);

    std::vector<LSvgShape>& shapes = document_.shapes;
    const bool isText = std::holds_alternative<LSvgText>(shape.geometry),
               isStrokeBehind = style.isStrokeBehind && (shape.fill.kind || !inside.empty()),
               isOtherOpacity = isText && shape.fill.kind &&
                                std::abs(shape.fill.color.alpha - shape.stroke.color.alpha) > kSameAlpha;
    if (shape.stroke.kind && (isStrokeBehind || isOtherOpacity)) {  // such as the glow around a text
        // The copy keeps the line and loses the fill, and the original loses its line, so that the
        // two can be ordered and faded apart.
        LSvgShape& line = edge.emplace_back(shape);
        line.fill = shape.stroke = {};
        if (isText) line.geometry = LSvgPath{MakeSvgOutline(shape.geometry)};
    }
    // A line behind comes before the fill and the shape, any other after them. A shape without any
    // paint is still added if no other piece stands for it, so the element isn't lost.
    if (isStrokeBehind) std::ranges::move(edge, std::back_inserter(shapes));
    std::ranges::move(inside, std::back_inserter(shapes));
    if (shape.fill.kind || shape.stroke.kind || (inside.empty() && edge.empty())) shapes.push_back(std::move(shape));
    if (!isStrokeBehind) std::ranges::move(edge, std::back_inserter(shapes));
}

// `edge` gets what a paint can't show.
void LSvgParser::PaintLine(const LSvgStyle& style, LSvgShape& shape, std::vector<LSvgShape>& edge) {
    LPathBuilder line;
    platform::Bounds box;  // of texts, that of their letters
    if (style.stroke.server) {
        const LPathBuilder outline = MakeSvgOutline(shape.geometry);
        box = outline.GetBounds();
        const platform::Rect view = document_.GetView();
        // Pixels per unit of the shape: a view 1000 wide gives 2, and a shape scaled by 3 then
        // gets 6. The 1.0 prevents a division by zero for an empty view.
        const double detail =
            kSharpest / std::max({view.w, view.h, 1.0}) * std::sqrt(std::abs(style.transformation.determinant()));
        line = MakeSvgLineArea(outline, shape.line, shape.strokeWidth, detail);
        line.Transform(style.transformation);
    }
    if (!MakeFill(style, style.stroke, line, box, edge)) shape.stroke = MakePaint(style, style.stroke, box);
    const auto isClear = [](const LGradientStop& stop) { return stop.color.alpha < 255; };
    shape.isLineClear =
        style.stroke.opacity < 1 ||
        (style.stroke.server ? std::ranges::any_of(shape.stroke.stops, isClear) : style.stroke.color.alpha < 255);
}

// Used where MakeFill returned false. A pattern gets here without a paint, so it takes the colour
// given after its reference, if there is one. Fading comes last so that this colour fades as well.
LSvgPaint LSvgParser::MakePaint(const LSvgStyle& style, const LSvgStyle::Paint& paint, const platform::Bounds& box) {
    LSvgPaint made;
    const bool isPattern = paint.server && paint.server->name == "pattern";
    if (!isPattern) made = MakeSvgPaint(definitions_, gradients_, style, paint, box);
    if (paint.on && paint.server && paint.hasOther && !made.kind)
        made = {.kind = LSvgPaint::Solid, .color = paint.color};
    FadeSvgPaint(made, style.GetOpacity() * paint.opacity);
    return made;
}

// True means that `shapes` replaces the paint, even if no image came out and it is empty. `area`
// is in the document's coordinates, `box` in those of the shape.
bool LSvgParser::MakeFill(const LSvgStyle& style, const LSvgStyle::Paint& paint, const LPathBuilder& area,
                          const platform::Bounds& box, std::vector<LSvgShape>& shapes) {
    if (!paint.on || !paint.server || !(style.GetOpacity() * paint.opacity > 0)) return false;
    auto clip = std::make_shared<const LPathBuilder>(style.clip ? IntersectSvgClips(*style.clip, area) : area);
    if (paint.server->name == "pattern") {
        if (!MakePatternFill(style, *paint.server, *clip, box, shapes)) return false;
    } else {
        const LSvgPaint made = MakeSvgPaint(definitions_, gradients_, style, paint, box);
        if (!made.field || !CanPaint()) return false;
        auto image = PaintSvgGradient(*made.field, style.transformation, clip->GetBounds(), document_.GetView());
        CountPixels(image);
        if (image) shapes.push_back(std::move(*image));
    }
    for (LSvgShape& shape : shapes) {
        shape.clip = clip;
        shape.blend = style.blend;
        FadeSvgShape(shape, style.GetOpacity() * paint.opacity);
    }
    return true;
}

// Tries to keep a single image or copies of plain shapes, and otherwise paints the tiles as one
// image. If CanPaint refuses that, the area gets the pattern's mean colour. It returns false only
// without a tile or content, and then the colour after the reference can apply.
bool LSvgParser::MakePatternFill(const LSvgStyle& style, const LXmlNode& element, const LPathBuilder& clip,
                                 const platform::Bounds& box, std::vector<LSvgShape>& shapes) {
    const std::vector<LSvgShape>& pattern = GetPattern(element, style.viewport);
    const auto tile = PlaceSvgTile(definitions_, element, style, box);
    if (!tile || pattern.empty()) return false;
    // Back to the shape's own coordinates, in which the tile is placed; the loop below applies the
    // style's transformation to the result.
    LPathBuilder seen = clip;
    seen.Transform(style.transformation.inverse());
    const auto isPlain = [](const LSvgShape& shape) {
        return !std::holds_alternative<LSvgImage>(shape.geometry) && shape.fill.stops.empty() &&
               shape.stroke.stops.empty() && shape.blend == LBlendMode::Normal;
    };
    if (pattern.size() == 1 && std::holds_alternative<LSvgImage>(pattern[0].geometry) &&
        tile->Contains(seen.GetBounds())) {  // design programs fill shapes with photos like that
        shapes = pattern;
        shapes[0].transformation = shapes[0].transformation * tile->content * tile->place;
    } else if (std::ranges::all_of(pattern, isPlain) && (pattern.size() == 1 || style.GetOpacity() == 1)) {
        // MakeFill fades the copies one by one, and two that overlap at 0.5 would cover 0.75
        // together. So a pattern of several shapes isn't repeated if the style is faded.
        shapes = RepeatSvgTile(pattern, *tile, seen.GetBounds(), used_.tileElementsLeft);
    }
    for (LSvgShape& shape : shapes) {
        shape.transformation = shape.transformation * style.transformation;
        LPathBuilder frame = MakeSvgOutline(shape.geometry);
        frame.Transform(shape.transformation);
        if (IsInReach(frame.GetPointBounds())) continue;
        // One copy out of reach drops them all, and the code below fills the whole area in another
        // way.
        shapes.clear();
        break;
    }
    if (!shapes.empty()) return true;
    if (!CanPaint()) {
        shapes.push_back({.geometry = LSvgPath{clip}, .fill = MixColors(pattern), .evenOdd = !clip.winding});
        return true;
    }
    auto image = PaintSvgTiles(pattern, *tile, style.transformation, clip.GetBounds(), document_.GetView());
    CountPixels(image);
    if (image) shapes.push_back(std::move(*image));
    return true;
}

// Reads the content once and keeps it by element, so the viewport of the first use decides. The
// entry is made before reading: a pattern that uses itself finds it there, still empty, and the
// recursion ends. It also stays empty if reading fails.
const std::vector<LSvgShape>& LSvgParser::GetPattern(const LXmlNode& element, platform::Size viewport) {
    const auto [entry, isNew] = patterns_.try_emplace(&element);
    const LXmlNode* source = &element;
    for (int i = 0; i < kMaxPatternReferences && source && source->children.empty(); ++i) {
        source = definitions_.FindElement(GetSvgReference(*source));
    }
    if (!isNew || !source || !CanFollow(*source)) return entry->second;
    LSvgStyle style = MakeStyleInPlace(*source);
    style.viewport = viewport;
    const platform::Rect view = document_.viewBox;  // decides how sharp the images are that the content contains
    const auto get = [&](std::string_view name) {
        const std::string_view own = GetXmlAttribute(element, name);
        return own.empty() ? GetXmlAttribute(*source, name) : own;
    };
    // With these units, coordinates run from 0 to 1 across a box, so the view gets about that
    // size. A view box of the pattern itself takes precedence.
    if (get("patternContentUnits") == "objectBoundingBox") document_.viewBox = {-0.5, -0.5, 2, 2};
    if (const platform::Rect own = ReadSvgViewBox(get("viewBox")); !own.empty()) document_.viewBox = own;
    // The walk writes to the same members as the drawing does. With the outer clip or mask in
    // place, the content would become a part of it, and `farCorner_` would keep places where the
    // pattern isn't drawn. Nothing may return before all of them are restored.
    LPathBuilder* const outerClip = std::exchange(clip_, nullptr);
    const Mask outerMask = std::exchange(mask_, {});
    std::vector<LSvgShape> shapes = std::exchange(document_.shapes, {});
    const platform::Point farCorner = farCorner_;
    const size_t firstLayer = std::exchange(firstLayer_, layers_.size());
    references_.push_back(source);
    const LResult result = WalkChildren(*source, style);
    references_.pop_back();
    firstLayer_ = firstLayer;
    farCorner_ = farCorner;
    std::swap(shapes, document_.shapes);
    document_.viewBox = view;
    clip_ = outerClip;
    mask_ = outerMask;
    if (result == LResult::Done) entry->second = std::move(shapes);
    return entry->second;
}

// The style for the content of an element that is drawn elsewhere, such as a marker. It inherits from where it stands
// in the file.
LSvgStyle LSvgParser::MakeStyleInPlace(const LXmlNode& element) const {
    LSvgStyle style;
    style.sheet = sheet_;
    // Each call builds on the style of the parent, so the element itself comes last.
    for (const LXmlNode* parent : definitions_.ListParents(element)) style.ApplyAttributes(definitions_, *parent);
    style.ApplyAttributes(definitions_, element);
    // Opacity, positions, sizes, transformation and markers of the surroundings mustn't affect
    // content that is drawn elsewhere. Inherited properties such as colours and fonts stay.
    style.ResetOpacity();
    style.ResetLengths();
    style.transformation = {};
    style.markers = {};
    return style;
}
