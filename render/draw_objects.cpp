// What each kind of object looks like.
#include <algorithm>
#include <cmath>

#include "model/gradient_brush.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "render/manager_render.h"

namespace {

constexpr double kErasedPixels = 500;  // of a photo, for an eraser of 1
constexpr double kTextUnit = 0.01;     // outlines of texts are laid out in hundredths

const LLineStyle kShapeStroke = {.cap = LLineStyle::Round, .join = LLineStyle::RoundJoin};
const LLineStyle kTextStroke;

// The stroke's own outline, as smooth as it will be seen.
platform::Path strokeOf(const platform::Path& path, const LLineStyle& style, double width, const MVMatrix& place) {
    // The longer of the two mapped unit axes. A place that stretches x by 2 and y by 3 gives 3, so
    // the curves are made for the direction in which they are seen largest.
    const double scale = std::max(std::hypot(place.m00, place.m01), std::hypot(place.m10, place.m11));
    platform::Path pixels, outline;
    // The path grows evenly in both directions, and so may the stroke's width. Turning, skewing
    // and uneven stretching are left to `place`, which the caller applies afterwards.
    pixels.add(path, {scale, 0, 0, scale, 0, 0});
    const auto elements = pixels.elements();
    if (!elements.empty() && elements.front().p == elements.back().p) pixels.close();  // else both ends would be seen
    // Goes back to the path's own units. With a scale of 500, a width of 0.02 is stroked 10 pixels
    // wide and returned as 0.02 again. The scale can't be 0 here, since drawOutline turns away
    // flat matrices.
    outline.add(pixels.stroked(style.ToStroke(width * scale)), {1 / scale, 0, 0, 1 / scale, 0, 0});
    return outline;
}

// Where its film or composition stands, played at the object's speed. Backwards it starts from the end.
double sourceTime(const MVObject& object, double time) {
    // With a duration of 8000 and a speed of -2, time 0 gives 8000 and time 1000 gives 6000. At a
    // speed of 2 the same times give 0 and 2000.
    return object.speed < 0 ? static_cast<double>(object.GetSourceDuration()) + object.speed * time
                            : object.speed * time;
}

// Holds the style by reference, so the style must outlive the call. Both callers pass constants
// from the top of the file.
struct Stroke {
    const LLineStyle& style;
    double width;
    MVColor color;
};

// `makeFill` gives the brush for an alpha, or nothing. What is half transparent shows no stroke through its fill.
template <class MakeFill>
void drawOutline(MVDrawing& drawing, const MVObject& object, const LPathBuilder& outline, const Stroke& stroke,
                 MakeFill makeFill, const MVMatrix& place, double opacity) {
    // A matrix without area would show nothing, and strokeOf would divide by a scale that may be
    // 0.
    if (outline.IsEmpty() || IsNearZero(place.m00 * place.m11 - place.m01 * place.m10)) return;
    const bool isErased = !object.erasedDiscs.empty(), hasStroke = stroke.width > 0;
    // This brush is thrown away: it only tells whether there is a fill. So `makeFill` may be
    // called twice for one object and must have no side effects.
    const bool hasBoth = hasStroke && makeFill(uint8_t{255});
    // With fill and stroke both are painted opaque, and the group fades them together. With one of
    // them alone the colour carries the opacity: 0.4 gives an alpha of 102, and no layer is
    // needed.
    const auto alpha = static_cast<uint8_t>(RoundToInteger(hasBoth ? 255 : opacity * 255));

    auto look = std::make_unique<MVDrawing>(drawing.GetSize());
    if (std::optional<LGuiBrush> fill = makeFill(alpha)) {
        look->AddFill(place, {outline.GetPath(), std::move(*fill), outline.winding});
    }
    // Added after the fill, so that it covers the fill's edge.
    if (hasStroke) {
        look->AddFill(place, {strokeOf(outline.GetPath(), stroke.style, stroke.width, place),
                              SolidBrush(LGuiColorAlpha(stroke.color.ToGuiColor(), alpha)), true});
    }
    // The fills above carry `place` themselves. The group gets it as well because its clip path is
    // in the same coordinates as the outline. A layer costs memory, so it is asked for only where
    // fill and stroke have to fade as one.
    MVDrawing::Group group = {
        .content = std::move(look), .isLayer = hasBoth && opacity < 1, .opacity = hasBoth ? opacity : 1};
    // Cut out of the whole group, so an erased spot goes through fill and stroke alike.
    if (isErased) group.outside = object.BuildErasedPath().GetPath();
    drawing.AddGroup(place, std::move(group));
}

}  // namespace

void MVManagerRender::DrawShapeObject(MVDrawing& drawing, const MVObjectShape& shape, double time,
                                      const View& view) const {
    const Stroke stroke = {kShapeStroke, shape.GetStrokeWidth().GetValueAtTime(time),
                           shape.GetStrokeColor().GetValueAtTime(time)};
    // Captures by reference, which is enough because drawOutline calls it before it returns and
    // doesn't keep it.
    const auto makeFill = [&](uint8_t alpha) -> std::optional<LGuiBrush> {
        switch (shape.fillKind) {
            case MVObjectShape::Solid:
                return SolidBrush(LGuiColorAlpha(shape.GetFillColor().GetValueAtTime(time).ToGuiColor(), alpha));
            case MVObjectShape::Gradient: {
                const MVGradient gradient = shape.GetGradient().GetValueAtTime(time);
                // A gradient that yields no brush is replaced by black of the same alpha, so the
                // shape still counts as filled.
                return CreateGradientBrush(gradient, shape.GetBoundsAtTime(time), alpha)
                    .value_or(SolidBrush(LGuiColorAlpha(0, 0, 0, alpha)));
            }
            // Without a fill only the stroke is drawn, and it takes the opacity into its own
            // colour.
            default: return std::nullopt;
        }
    };
    drawOutline(drawing, shape, shape.GetVertexPath().BuildPathAtTime(time), stroke, makeFill, view.toPixels,
                view.opacity);
}

void MVManagerRender::DrawTextObject(MVDrawing& drawing, const MVObjectText& text, double time,
                                     const View& view) const {
    const Stroke stroke = {kTextStroke, text.GetStrokeWidth().GetValueAtTime(time),
                           text.GetStrokeColor().GetValueAtTime(time)};
    const auto makeFill = [&](uint8_t alpha) -> std::optional<LGuiBrush> {
        // There is a brush in every case, so a text with a stroke and an opacity below 1 goes
        // through a layer.
        return SolidBrush(LGuiColorAlpha(text.GetFillColor().GetValueAtTime(time).ToGuiColor(), alpha));
    };
    // The unit matrix comes first: 100 in the outline becomes 1 composition unit, then pixels. The
    // stroke's width is applied to the outline before that, so it counts in hundredths too.
    drawOutline(drawing, text, text.LayoutAtTime(time), stroke, makeFill,
                MVMatrix{.m00 = kTextUnit, .m11 = kTextUnit} * view.toPixels, view.opacity);
}

void MVManagerRender::DrawImageObject(MVDrawing& drawing, const MVObject& object, double time, const View& view) {
    const auto& source = static_cast<const MVMediaSource&>(*object.GetSource());
    // Only a film depends on the time, rounded to a whole number for the cache. A photo is found
    // by its path alone.
    const auto picture = source.Type() == MVNodeType::VideoItem
                             ? cache_.GetVideoFrame(source.path, RoundToInteger(sourceTime(object, time)))
                             : cache_.GetImageFrame(source.path);
    // The cache gives null for a file it couldn't read; the object is then left out of the
    // picture.
    if (!picture) return;
    MVMatrix toUnits;
    toUnits.SetImageSourceMatrix(source.format.GetSize());
    const MVMatrix place = toUnits * view.toPixels;

    // A file that has changed its size since it was added still takes the same place.
    const LSize size = source.format.GetSize(), pixels = picture->GetSize();
    // For a source noted as 1000 by 500 whose file now has 2000 by 1000 pixels both factors are
    // 0.5. `place` can then go on counting in the noted size.
    const MVMatrix toSize = {.m00 = static_cast<double>(size.width) / pixels.width,
                             .m11 = static_cast<double>(size.height) / pixels.height};
    MVDrawing::Group group = {.content = std::make_unique<MVDrawing>(drawing.GetSize())};
    picture->AddTo(*group.content, toSize * place, view.opacity, object.smoothsPixels || smoothsPictures_);
    for (const MVObject::ErasedDisc& disc : object.erasedDiscs) {
        // The group's clip is in pixels of the source, while the discs are stored in units, so
        // their centres take the way back.
        MVMatrix toPicture = toUnits;
        toPicture.Invert();
        const MVPoint centre = toPicture.Map(disc.centre);
        // A radius of 0.1 is 50 pixels of the source, whatever its size, and so covers a smaller
        // part of a larger photo.
        const double radius = disc.radius * kErasedPixels;
        group.outside.addEllipse({centre.x - radius, centre.y - radius, 2 * radius, 2 * radius});
    }
    drawing.AddGroup(place, std::move(group));
}

void MVManagerRender::DrawNestedComposition(MVDrawing& drawing, const MVObject& object, double time, const View& view) {
    const auto* const composition = static_cast<const MVObjectComposition&>(object).GetSource();
    if (!composition) return;
    // The longer side becomes 1 unit. An aspect of 2 gives a scale of 0.5, so 2 by 1 shrinks to 1
    // by 0.5; an aspect of 0.5 keeps its height of 1.
    const double aspect = composition->GetAspect(), scale = aspect > 1 ? 1 / aspect : 1;
    const MVMatrix place = MVMatrix{.m00 = scale, .m11 = scale} * view.toPixels;
    // Cuts off what the inner objects show beyond the frame of their composition, which lies
    // around the origin, 1 high and `aspect` wide.
    MVDrawing::Group group = {.content = std::make_unique<MVDrawing>(drawing.GetSize()),
                              .inside = {-aspect / 2, -0.5, aspect, 1}};
    // Mixes the whole chain of showing objects into one number; the product may wrap. A
    // composition shown by two objects gives its inner objects two different places, so their
    // effect renders don't replace each other in the cache.
    const uint64_t shownBy = view.shownBy * 0x9E3779B97F4A7C15 + static_cast<uint64_t>(object.Serial());
    DrawObjects(*group.content, *composition, sourceTime(object, time), {place, view.opacity, shownBy});
    drawing.AddGroup(place, std::move(group));
}
