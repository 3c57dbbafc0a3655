#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "svg/areas.h"
#include "svg/lines.h"
#include "svg/paints.h"
#include "svg/parser_class.h"
#include "svg/tiles.h"

namespace {

constexpr int kMaxPatternReferences = 32;         // from pattern to pattern; they could form a circle
constexpr int64_t kMaxPaintedPixels = 1 << 26;    // of masked and blurred shapes; the others stay as they are
constexpr int64_t kLeastPaintedPixels = 1 << 16;  // that an image counts as, since each one becomes a file
constexpr double kLeastSoftness = 0.001;  // in sides of the drawing; shapes that are blurred by less stay shapes

bool IsInReach(const platform::Bounds& box) {  // false also for infinite numbers
    return std::max({-box.left, -box.top, box.right, box.bottom}) < kSvgFarthest &&
           std::isfinite(box.left + box.top + box.right + box.bottom);
}

// True if only the opacity of a mask's content counts, and not its light. Converters from PDF achieve that by a filter.
bool GoesByOpacity(const LSvgDefinitions& definitions, const LXmlNode& mask) {
    bool found = false;
    definitions.VisitProperties(mask, [&](std::string_view name, std::string_view value) {
        if (name == "mask-type") found = value == "alpha";
    });
    for (const LXmlNode& child : mask.children) {
        const LXmlNode* filter = definitions.FindElement(ParseUrlReference(GetXmlAttribute(child, "filter")));
        if (filter && filter->FindChild("feColorMatrix")) found = true;
    }
    return found;
}

// What a mask shows and hides. No path can have half-tones.
enum class Shade { None, White, Black, HalfTone };

// `byOpacity`: the mask shows what lies under any colour.
Shade GetShade(const LSvgStyle& style, const LSvgStyle::Paint& paint, bool byOpacity) {
    constexpr uint8_t light = 0xC0, dark = 0x60;  // design programs write light grey, and icons dark grey
    const double opacity = style.GetOpacity() * paint.opacity;
    if (!paint.on || opacity == 0) return Shade::None;
    const LGuiColorAlpha color = paint.color;
    if (paint.server || color.alpha < 255) return Shade::HalfTone;
    if (byOpacity || std::min({color.red, color.green, color.blue}) >= light) return Shade::White;
    return std::max({color.red, color.green, color.blue}) <= dark ? Shade::Black : Shade::HalfTone;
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

// Line styles give the length of a dash in line widths, including its caps. Drawings give it without caps.
// `unit`: the length of a unit of the dashes.
LLineStyle MakeLineStyle(const LSvgStyle& style, double width, double unit = 1) {
    LLineStyle line = style.line;
    if (style.dashes.empty() || !(width > 0)) return line;
    line.dash = LLineStyle::Custom;
    const double caps = line.cap == LLineStyle::Flat ? 0 : 1;
    for (const double dash : style.dashes) {
        const bool isGap = line.customDash.size() % 2;
        line.customDash.push_back(dash * unit / width + (isGap ? -caps : caps));
    }
    line.dashOffset = style.dashOffset * unit;
    return line;
}

}  // namespace

LPathBuilder IntersectSvgClips(const LPathBuilder& outer, LPathBuilder inner) {
    const auto contains = [](const LPathBuilder& frame, const LPathBuilder& path) {
        const platform::Bounds a = frame.GetBounds(), b = path.GetBounds();
        return IsSvgRectangle(frame) && a.left <= b.left && a.top <= b.top && a.right >= b.right &&
               a.bottom >= b.bottom;
    };
    if (outer.IsEmpty() || contains(inner, outer)) return outer;
    if (contains(outer, inner)) return inner;
    return JoinSvgAreas(platform::intersect, outer, inner).value_or(inner);
}

void FadeSvgShape(LSvgShape& shape, double opacity) {
    Fade(shape.fill, opacity);
    Fade(shape.stroke, opacity);
    if (auto* image = std::get_if<LSvgImage>(&shape.geometry)) image->opacity *= opacity;
}

LResult LSvgParser::ApplyClipReference(const LXmlNode& element, LSvgStyle& style) {
    if (!CanFollow(element)) return LResult::Done;
    references_.push_back(&element);
    LPathBuilder path;
    path.winding = true;
    LPathBuilder* const outer = std::exchange(clip_, &path);
    LSvgStyle own = style;
    own.ResetShape();
    const LSvgStyle inPlace = MakeStyleInPlace(element);
    own.fill = inPlace.fill;
    own.stroke = inPlace.stroke;
    own.lengths[LSvgStyle::StrokeWidth] = inPlace.lengths[LSvgStyle::StrokeWidth];
    const bool isMask = element.name == "mask";
    const Mask outerMask = std::exchange(mask_, {.isRead = isMask});
    mask_.byOpacity = isMask && GoesByOpacity(definitions_, element);
    const bool isInBox = GetXmlAttribute(element, isMask ? "maskContentUnits" : "clipPathUnits") == "objectBoundingBox";
    if (isInBox) own.transformation = {};
    LResult result = Apply(element, own);
    const platform::Affine place = own.transformation;
    if (isInBox) own.transformation = {};
    if (result == LResult::Done) result = WalkChildren(element, own);
    clip_ = outer;
    const Mask mask = std::exchange(mask_, outerMask);
    if (isMask && !mask.isPlain && !clip_ && layers_.size() < kMaxLayers && result == LResult::Done) {
        own.clip = nullptr;
        LSvgSoftMask soft = {.byOpacity = mask.byOpacity, .isInBox = isInBox, .transformation = place};
        std::swap(soft.shapes, document_.shapes);
        const platform::Point farCorner = farCorner_;
        result = WalkChildren(element, own);
        farCorner_ = farCorner;
        std::swap(soft.shapes, document_.shapes);
        layers_.push_back({document_.shapes.size(), std::move(soft)});
    }
    references_.pop_back();
    if (mask.isPlain || !isMask) {
        style.Fade(mask.opacity);
        if (style.clip && !style.isClipInBox && !isInBox) path = IntersectSvgClips(*style.clip, std::move(path));
        style.isClipInBox = isInBox;
        style.clipFromBox = place;
        style.clip = std::make_shared<const LPathBuilder>(std::move(path));  // an empty path hides everything
    }
    return result;
}

void LSvgParser::FinishLayer(const Layer& layer) {
    std::vector<LSvgShape>& shapes = document_.shapes;
    if (layer.first >= shapes.size()) return;
    const auto count = [&](const std::optional<LSvgShape>& painted) {
        if (!painted) return;
        const LImageBuffer& pixels = *std::get<LSvgImage>(painted->geometry).pixels;
        used_.paintedPixels += std::max(int64_t{pixels.GetWidth()} * pixels.GetHeight(), kLeastPaintedPixels);
    };
    const auto first = shapes.begin() + static_cast<std::ptrdiff_t>(layer.first);
    platform::Rect view = document_.viewBox;
    if (view.empty()) view = {0, 0, document_.width, document_.height};
    const bool canPaint = used_.paintedPixels < kMaxPaintedPixels;
    if (const auto* mask = std::get_if<LSvgSoftMask>(&layer.effect)) {
        if (!canPaint) return;
        auto image = PaintSvgMasked({first, shapes.end()}, *mask, view);
        count(image);
        shapes.erase(first, shapes.end());
        if (image) shapes.push_back(std::move(*image));
        return;
    }
    const auto& blur = std::get<LSvgBlur>(layer.effect);
    const auto clip = [&] {
        if (!layer.clip) return;
        for (LSvgShape& shape : std::span(shapes).subspan(layer.first)) {
            shape.clip = shape.clip ? std::make_shared<const LPathBuilder>(IntersectSvgClips(*layer.clip, *shape.clip))
                                    : layer.clip;
        }
    };
    const double softness = blur.sigma * std::sqrt(std::abs(layer.place.determinant()));
    const bool isSharp = !blur.color && softness < kLeastSoftness * std::max(view.w, view.h);
    if (isSharp || !canPaint) return clip();
    auto image = PaintSvgBlurred(task_, {first, shapes.end()}, blur, layer.place, view);
    count(image);
    if (!blur.keepsShapes) shapes.erase(first, shapes.end());
    if (image) shapes.insert(shapes.begin() + static_cast<std::ptrdiff_t>(layer.first), std::move(*image));
    clip();
}

// Each shape of a clip path has its own rule for holes, and shows what it covers whatever the others do.
void LSvgParser::AddToClip(const LPathBuilder& outline) {
    const platform::Bounds a = clip_->GetBounds(), b = outline.GetBounds();
    const bool isApart = a.right <= b.left || a.left >= b.right || a.bottom <= b.top || a.top >= b.bottom;
    std::optional<LPathBuilder> joined;
    if (clip_->IsEmpty()) {
        joined = outline;
    } else if (!pattern_ && (!isApart || clip_->winding != outline.winding)) {
        joined = JoinSvgAreas(platform::unite, *clip_, outline);
    }
    if (joined) {
        *clip_ = std::move(*joined);
    } else {
        clip_->Append(outline);
    }
}

// White parts of a mask show what lies under them, and black ones hide it again.
void LSvgParser::AddToMask(const LSvgGeometry& geometry, const LSvgStyle& style) {
    const auto add = [&](LPathBuilder part, const LSvgStyle::Paint& paint) {
        LPathBuilder& mask = *clip_;
        const Shade shade = GetShade(style, paint, mask_.byOpacity);
        const double opacity = style.GetOpacity() * paint.opacity;
        if (shade == Shade::None || (shade == Shade::Black && mask.IsEmpty())) return;
        if (mask.IsEmpty()) {
            mask_.opacity = opacity;
        } else if (std::min(mask_.opacity, opacity) < 1) {
            mask_.isPlain = false;
        }
        if (shade == Shade::HalfTone) mask_.isPlain = false;
        if (!mask_.isPlain) return;
        part.Transform(style.transformation);
        if (!mask.IsEmpty()) {
            auto joined = JoinSvgAreas(shade == Shade::White ? platform::unite : platform::subtract, mask, part);
            mask_.isPlain = joined.has_value();
            if (joined) part = std::move(*joined);
        }
        mask = std::move(part);
    };
    LPathBuilder outline = MakeSvgOutline(geometry);
    outline.winding = !style.evenOdd;
    const double width = std::max(style.Get(LSvgStyle::StrokeWidth), 0.0);
    if (!std::holds_alternative<LSvgLine>(geometry)) add(outline, style.fill);
    if (width > 0 && style.stroke.on) add(MakeSvgLineArea(outline, MakeLineStyle(style, width), width), style.stroke);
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
        if (style.clipElement && style.clip && !style.isClipInBox && !pattern_)
            outline = IntersectSvgClips(*style.clip, std::move(outline));
        outline.winding = !style.clipEvenOdd || pattern_;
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
    if (shape.clip && style.isClipInBox) {
        LPathBuilder clip = *shape.clip;
        clip.Transform(platform::Affine{box.width(), 0, 0, box.height(), box.left, box.top} * style.clipFromBox *
                       style.transformation);
        shape.clip = std::make_shared<const LPathBuilder>(std::move(clip));
    }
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
    shape.line = MakeLineStyle(style, width, style.dashes.empty() ? 1 : GetDashUnit(element, shape.geometry));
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
    if (style.clip && !style.isClipInBox) clip = IntersectSvgClips(*style.clip, std::move(clip));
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
