#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "svg/lines.h"
#include "svg/paints.h"
#include "svg/parser_class.h"
#include "svg/tiles.h"

namespace {

constexpr int kMaxPatternReferences = 32;  // from pattern to pattern; they could form a circle

bool IsInReach(const platform::Bounds& box) {  // false also for infinite numbers
    return std::max({-box.left, -box.top, box.right, box.bottom}) < kSvgFarthest &&
           std::isfinite(box.left + box.top + box.right + box.bottom);
}

void Fade(LSvgPaint& paint, double opacity) {
    const auto fade = [&](LGuiColorAlpha& color) { color.alpha = static_cast<uint8_t>(color.alpha * opacity); };
    fade(paint.color);
    for (LGradientStop& stop : paint.stops) fade(stop.color);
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

}  // namespace

void FadeSvgShape(LSvgShape& shape, double opacity) {
    Fade(shape.fill, opacity);
    Fade(shape.stroke, opacity);
    if (auto* image = std::get_if<LSvgImage>(&shape.geometry)) image->opacity *= opacity;
}

void LSvgParser::AddShape(const LXmlNode& element, LSvgGeometry geometry, const LSvgStyle& style) {
    LPathBuilder outline = MakeSvgOutline(geometry);
    if (style.keepsLineWidth && !clip_ && !style.fill.server && !style.stroke.server) {
        LSvgStyle own = style;
        own.keepsLineWidth = false;
        own.transformation = {};
        const double pixel = document_.viewBox.empty() ? 1 : document_.viewBox.w / std::max(document_.width, 1.0);
        own.lengths[LSvgStyle::StrokeWidth] = {style.Get(LSvgStyle::StrokeWidth) * pixel};
        outline.Transform(style.transformation);
        return AddShape(element, LSvgPath{std::move(outline)}, own);
    }
    // Texts of the model have plain colours and no letters that stand on their own, so such a text becomes a shape.
    if (const auto* text = std::get_if<LSvgText>(&geometry); text && !clip_) {
        const bool hasServer = (style.fill.on && style.fill.server) || (style.stroke.on && style.stroke.server);
        const platform::Affine& m = style.transformation;
        const double across = m.a * m.a + m.b * m.b, down = m.c * m.c + m.d * m.d, all = across + down;
        const bool isDistorted = std::abs(m.a * m.c + m.b * m.d) > 1e-3 * all || std::abs(across - down) > 1e-2 * all;
        if (hasServer || isDistorted || text->chunks.size() > 1 || text->chunks[0].stretch != 1)
            geometry = LSvgPath{outline};
    }
    const platform::Bounds box = outline.GetBounds();
    const double width = std::max(style.Get(LSvgStyle::StrokeWidth), 0.0);
    outline.Transform(style.transformation);
    const platform::Bounds placed = outline.GetPointBounds();
    if (!IsInReach(placed) || !(width < kSvgFarthest)) return;

    if (clip_) {
        if (mask_.isRead && !pattern_) return AddToMask(geometry, style);
        if (!pattern_ && !style.IsVisible()) return;
        outline.winding = !style.clipEvenOdd || pattern_;
        if (style.clip && !pattern_) outline = IntersectSvgClips(*style.clip, std::move(outline));
        AddToClip(outline);
        const LSvgStyle::Paint& paint = style.fill.on ? style.fill : style.stroke;
        if (pattern_ && paint.on) pattern_->Add(paint.color, 1 + placed.width() * placed.height());
        return;
    }
    const double around = width / 2 * std::sqrt(std::abs(style.transformation.determinant()));
    farCorner_ = {std::max(farCorner_.x, placed.right + around), std::max(farCorner_.y, placed.bottom + around)};

    const bool isText = std::holds_alternative<LSvgText>(geometry),
               isImage = std::holds_alternative<LSvgImage>(geometry);
    const bool hasPattern = !isText && !isImage && AddPatternFill(style, outline, box);
    LSvgShape& shape = document_.shapes.emplace_back();
    shape.id = GetXmlAttribute(element, "id");
    shape.geometry = std::move(geometry);
    shape.transformation = style.transformation;
    shape.clip = style.clip;
    shape.blend = style.blend;
    if (auto* image = std::get_if<LSvgImage>(&shape.geometry)) {
        image->opacity = style.GetOpacity();
        return;
    }

    shape.evenOdd = style.evenOdd && !isText;
    if (!std::holds_alternative<LSvgLine>(shape.geometry) && !hasPattern)
        shape.fill = MakePaint(style, style.fill, box);

    shape.strokeWidth = width;
    // In front, the glow around a text would cover its letters.
    const bool isGlow = isText && style.isStrokeBehind && shape.fill.kind;
    if (width > 0 && !isGlow) shape.stroke = MakePaint(style, style.stroke, box);
    shape.line = style.MakeLine(width, style.dashes.empty() ? 1 : GetDashUnit(element, shape.geometry));
}

LSvgPaint LSvgParser::MakePaint(const LSvgStyle& style, const LSvgStyle::Paint& paint, const platform::Bounds& box) {
    LSvgPaint made;
    if (paint.on && paint.server && paint.server->name == "pattern") {
        made = GetPattern(*paint.server, style.viewport).paint;
    } else {
        made = MakeSvgPaint(definitions_, gradients_, style, paint, box);
    }
    Fade(made, style.GetOpacity() * paint.opacity);
    return made;
}

// Adds what the pattern shows inside of the outline. Returns false if it can't, so that its mean colour has to do.
bool LSvgParser::AddPatternFill(const LSvgStyle& style, const LPathBuilder& outline, const platform::Bounds& box) {
    if (!style.fill.on || !style.fill.server || style.fill.server->name != "pattern") return false;
    const Pattern& pattern = GetPattern(*style.fill.server, style.viewport);
    const auto tile = PlaceSvgTile(definitions_, *style.fill.server, style, box);
    if (!tile) return true;  // it has no size, so it shows nothing
    if (!pattern.photo && pattern.shapes.empty()) return false;
    LPathBuilder clip = outline;
    clip.winding = !style.evenOdd;
    if (style.clip) clip = IntersectSvgClips(*style.clip, std::move(clip));
    LPathBuilder seen = clip;
    seen.Transform(style.transformation.inverse());
    std::vector<LSvgShape> shapes;
    if (!pattern.photo) {
        shapes = RepeatSvgTile(pattern.shapes, *tile, seen.GetBounds(), used_.tileElementsLeft);
    } else if (tile->Contains(seen.GetBounds())) {  // design programs fill shapes with photos like that
        shapes.push_back(
            {.geometry = pattern.photo->image, .transformation = pattern.photo->place * tile->content * tile->place});
    }

    const auto area = std::make_shared<const LPathBuilder>(std::move(clip));
    const double opacity = style.GetOpacity() * style.fill.opacity;
    for (LSvgShape& shape : shapes) {
        shape.transformation = shape.transformation * style.transformation;
        LPathBuilder frame = MakeSvgOutline(shape.geometry);
        frame.Transform(shape.transformation);
        if (!IsInReach(frame.GetPointBounds())) return false;
        shape.clip = area;
        FadeSvgShape(shape, opacity);
    }
    std::ranges::move(shapes, std::back_inserter(document_.shapes));
    return !shapes.empty();
}

const LSvgParser::Pattern& LSvgParser::GetPattern(const LXmlNode& element, platform::Size viewport) {
    const auto [entry, isNew] = patterns_.try_emplace(&element);
    if (isNew) entry->second = ReadPattern(element, viewport);
    return entry->second;
}

LSvgParser::Pattern LSvgParser::ReadPattern(const LXmlNode& element, platform::Size viewport) {
    const LXmlNode* source = &element;
    for (int i = 0; i < kMaxPatternReferences && source && source->children.empty(); ++i) {
        source = definitions_.FindElement(GetSvgReference(*source));
    }
    if (!source) return {};
    LSvgStyle style = MakeStyleInPlace(*source);
    style.viewport = viewport;
    LSvgPatternContent content;
    LPathBuilder outlines;
    LPathBuilder* const outerClip = std::exchange(clip_, &outlines);
    pattern_ = &content;
    references_.push_back(source);
    LResult result = WalkChildren(*source, style);
    pattern_ = nullptr;
    clip_ = nullptr;
    std::vector<LSvgShape> shapes;
    if (result == LResult::Done && !content.photo) {  // once more, now with all details
        shapes = std::exchange(document_.shapes, {});
        const platform::Point farCorner = farCorner_;
        result = WalkChildren(*source, style);
        farCorner_ = farCorner;
        std::swap(shapes, document_.shapes);
    }
    references_.pop_back();
    clip_ = outerClip;
    if (result != LResult::Done) return {};
    if (content.photo) return {MakeSvgPattern(content.photo->image.pixels), content.photo, {}};
    return {content.area > 0 ? MakeSvgPattern(outlines, content.MixColors()) : LSvgPaint(), {}, std::move(shapes)};
}

// The style for the content of an element that is drawn elsewhere, such as a marker. It inherits from where it stands
// in the file.
LSvgStyle LSvgParser::MakeStyleInPlace(const LXmlNode& element) const {
    LSvgStyle style;
    for (const LXmlNode* parent : definitions_.ListParents(element)) style.ApplyAttributes(definitions_, *parent);
    style.ApplyAttributes(definitions_, element);
    style.ResetOpacity();
    style.ResetLengths();
    style.transformation = {};
    style.markers = {};
    return style;
}
