/*
 * Paints shapes into an image in their order, and makes images for parts of a drawing. Each
 * shape's outline is built in its own coordinates, then its transformation leads to the document
 * and `place` to the pixels, while clips are already in the document's coordinates. A shape with a
 * blend mode is painted into a layer of its own by the same function and then mixed with what lies
 * below. The boxes that are measured here limit the size of such layers and can serve as the area
 * of a canvas.
 */
#include "svg/painter.h"

#include <algorithm>
#include <utility>

#include "paint/image_painter.h"
#include "svg/areas.h"

namespace {

constexpr double kViewWidth = 1920, kViewHeight = 1440;  // the whole drawing fits into as many pixels
constexpr double kLargestSide = 2048;

LGuiBrush MakeBrush(const LSvgPaint& paint) {
    if (paint.kind == LSvgPaint::Linear) return LinearGradientBrush(paint.from, paint.to, paint.stops);
    if (paint.kind != LSvgPaint::Radial) return SolidBrush(paint.color);
    std::vector<LGradientStop> stops = paint.stops;
    // The brush counts from the rim to the centre, the paint from the centre outwards. A stop at
    // 0.2 becomes 0.8, and the reversal keeps the positions ascending.
    for (LGradientStop& stop : stops) stop.position = 1 - stop.position;
    std::ranges::reverse(stops);
    LGuiBrush brush = RadialGradientBrush({}, 1, 1, stops);
    const platform::Point to = paint.to - paint.from, side = paint.side - paint.from;
    // Maps a unit circle to the gradient: (1,0) goes to `to` and (0,1) to `side`. If these have
    // different distances from the centre, or no right angle between them, the circles become
    // ellipses.
    brush.place = {to.x, to.y, side.x, side.y, paint.from.x, paint.from.y};
    return brush;
}

// Needs only the shape's own part of the image, since a drawing may blend thousands of small shapes.
void BlendShape(LSvgShape shape, const platform::Affine& place, LImageBuffer& image) {
    // The copy must lose its mode, or PaintSvgShapes would call this function again without end.
    const LBlendMode mode = std::exchange(shape.blend, LBlendMode::Normal);
    const platform::Bounds box = GetSvgBox({&shape, 1});
    if (!(box.width() > 0)) return;
    LPathBuilder frame;
    frame.AddRect(box.left, box.top, box.width(), box.height());
    frame.Transform(place);
    const platform::Bounds area = frame.GetBounds();
    // Limits before the cast, since converting a double that is too large for an int is undefined.
    const auto limit = [](double pixel, int side) { return static_cast<int>(std::clamp<double>(pixel, 0, side)); };
    const LRectangle part = {
        limit(std::floor(area.left), image.GetWidth()), limit(std::floor(area.top), image.GetHeight()),
        limit(std::ceil(area.right), image.GetWidth()), limit(std::ceil(area.bottom), image.GetHeight())};
    if (part.IsEmpty()) return;
    LImageBuffer layer(PixelBGRA32, part.Width(), part.Height(), LAlpha::Premultiplied), target = image.Part(part);
    if (!layer.HasPixels()) return;
    layer.Erase();
    // The added shift puts the layer's first pixel at the corner of `part`. BlendImages gets its
    // place in the image apart from that, and its result arrives through `target`, as nothing is
    // copied back.
    PaintSvgShapes(
        {&shape, 1},
        place * platform::Affine{1, 0, 0, 1, -static_cast<double>(part.left), -static_cast<double>(part.top)}, layer);
    (void)BlendImages(mode, target, layer, {part.left, part.top});
}

}  // namespace

double GetSvgOpacity(const LSvgPaint& paint) {
    // With stops, the plain colour doesn't count. A paint of no kind yields 0.
    uint8_t most = paint.kind && paint.stops.empty() ? paint.color.alpha : 0;
    for (const LGradientStop& stop : paint.stops) most = std::max(most, stop.color.alpha);
    return most / 255.0;
}

void FadeSvgPaint(LSvgPaint& paint, double opacity) {
    const auto fade = [&](LGuiColorAlpha& color) {
        // An opacity above 1 makes the paint stronger, as PaintSvgShapes needs it; the limit keeps
        // the value within a byte.
        color.alpha = static_cast<uint8_t>(std::min(color.alpha * opacity, 255.0));
    };
    fade(paint.color);
    for (LGradientStop& stop : paint.stops) fade(stop.color);
}

void PaintSvgShapes(std::span<const LSvgShape> shapes, const platform::Affine& place, LImageBuffer& image) {
    LImagePainter paint(image);
    paint->SetPixelExact(true);
    for (const LSvgShape& shape : shapes) {
        if (shape.blend != LBlendMode::Normal) {
            // BlendShape reads and writes the pixels directly, so whatever was painted before must
            // have arrived there.
            paint.Flush();
            BlendShape(shape, place, image);
            continue;
        }
        LPathBuilder path = MakeSvgOutline(shape.geometry);
        path.winding = !shape.evenOdd;
        paint->Native().save();
        if (shape.clip) {
            // The clip is set while only `place` applies, because its path is in the document's
            // coordinates. The shape's own transformation must come after it.
            paint->SetTransform(place);
            paint->Native().clip(shape.clip->GetPath(), shape.clip->winding);
        }
        paint->SetTransform(shape.transformation * place);
        if (const auto* photo = std::get_if<LSvgImage>(&shape.geometry)) {
            paint->DrawImageScaled(MakeImage(*photo->pixels), photo->x, photo->y, photo->width, photo->height,
                                   photo->opacity);
        }
        LSvgPaint fill = shape.fill, stroke = shape.stroke;
        const double opacity = GetSvgOpacity(stroke);
        const bool isTogether = fill.kind && !shape.isLineClear && opacity > 0 && opacity < 1;
        // For a line of opacity 0.5 and a fill of 0.25, the layer holds 1 and 0.5. The line thus
        // hides the fill beneath it, and endLayer brings both back to 0.5 and 0.25.
        if (isTogether) {  // the fill doesn't show through the line
            FadeSvgPaint(fill, 1 / opacity);
            FadeSvgPaint(stroke, 1 / opacity);
            paint->Native().beginLayer();
        }
        if (fill.kind) paint->FillPath(MakeBrush(fill), path);
        if (stroke.kind) paint->StrokePath(MakeBrush(stroke), &shape.line, path, shape.strokeWidth);
        if (isTogether) paint->Native().endLayer(opacity);
        paint->Native().restore();
    }
    paint.Flush();
}

LImageBuffer PaintSvgDrawing(const LSvgDocument& document, int width, int height) {
    LImageBuffer image(PixelBGRA32, width, height, LAlpha::Premultiplied);
    image.Fill(0xFFFFFFFF);
    const platform::Rect view = document.GetView();
    if (view.empty()) return image;
    // The smaller ratio lets the whole view fit, and the rest is shared by both sides: a view of
    // 100 by 50 in 200 by 200 pixels is doubled and begins 50 pixels from the top.
    const double scale = std::min(width / view.w, height / view.h);
    PaintSvgShapes(document.shapes,
                   {scale, 0, 0, scale, (width - scale * view.w) / 2 - scale * view.x,
                    (height - scale * view.h) / 2 - scale * view.y},
                   image);
    return image;
}

platform::Bounds GetSvgBox(std::span<const LSvgShape> shapes) {
    platform::Bounds all = kNoSvgBox;
    for (const LSvgShape& shape : shapes) {
        LPathBuilder outline = MakeSvgOutline(shape.geometry);
        outline.Transform(shape.transformation);
        platform::Bounds box = outline.GetBounds();
        // The root of the determinant is the mean scale: stretching by 2 and 8 counts as 4. The
        // whole width is added on each side although a line covers half of it there, which leaves
        // room for pointed corners.
        const double line =
            shape.stroke.kind ? shape.strokeWidth * std::sqrt(std::abs(shape.transformation.determinant())) : 0;
        box = {box.left - line, box.top - line, box.right + line, box.bottom + line};
        if (shape.clip) box = IntersectSvgBoxes(box, shape.clip->GetBounds());
        if (!box.empty()) all = UniteSvgBoxes(all, box);
    }
    return all;
}

std::optional<LSvgCanvas> MakeSvgCanvas(const platform::Bounds& area, const platform::Rect& view, double sharpest) {
    const platform::Bounds box =
        view.empty() ? area : IntersectSvgBoxes(area, {view.x, view.y, view.right(), view.bottom()});
    if (box.empty()) return {};
    const double side = std::max(box.width(), box.height());
    const platform::Size whole = view.empty() ? platform::Size{side, side} : platform::Size{view.w, view.h};
    // With a view of 960 by 720 and a box of 100 by 50, the limits are 2, 2 and 20.48, so the
    // canvas gets 200 by 100 pixels. Without a view, the longer side of the box stands for both
    // sides of the drawing.
    const double scale = std::min({kViewWidth / whole.w, kViewHeight / whole.h, kLargestSide / side, sharpest});
    // An endless side gives a scale of 0 and a product that isn't a number; it must not reach the
    // casts below.
    if (!std::isfinite(side * scale)) return {};
    const int width = static_cast<int>(std::ceil(box.width() * scale)),
              height = static_cast<int>(std::ceil(box.height() * scale));
    // Sizes are rounded up to whole pixels, and the frame grows with them so that the image isn't
    // squeezed later: 10.3 units at a scale of 2 become 21 pixels and a frame of 10.5.
    LSvgCanvas canvas = {.image = LImageBuffer(PixelBGRA32, width, height, LAlpha::Premultiplied),
                         .place = {scale, 0, 0, scale, -box.left * scale, -box.top * scale},
                         .frame = {box.left, box.top, width / scale, height / scale}};
    if (!canvas.image.HasPixels()) return {};
    canvas.image.Erase();
    return canvas;
}

LSvgShape MakeSvgImageShape(LImageBuffer image, const platform::Rect& frame) {
    return {.geometry = LSvgImage{.x = frame.x,
                                  .y = frame.y,
                                  .width = frame.w,
                                  .height = frame.h,
                                  .pixels = std::make_shared<const LImageBuffer>(std::move(image))}};
}
