/*
 * Paints a parsed drawing shape by shape into a premultiplied BGRA image, scaled to fit and
 * centred on white. PaintDrawing gets its brushes from MakeBrush, which first has Unroll write a
 * repeating gradient out as one long gradient. Clip and transformation are set between save and
 * restore, so one shape's state doesn't reach the next.
 */
#include "tests/svg/paint_drawing.h"

#include <algorithm>
#include <utility>

#include "paint/image_painter.h"

namespace {

constexpr int kRounds = 8;  // repetitions of a gradient beyond its end

// Makes a repeating gradient a longer one, with all stops that are visible.
LSvgPaint Unroll(LSvgPaint paint) {
    if (paint.spread == LSvgPaint::Pad) return paint;
    const std::vector<LGradientStop> once = std::exchange(paint.stops, {});
    for (int round = 0; round < kRounds; ++round) {
        const bool isMirrored = paint.spread == LSvgPaint::Reflect && round % 2;
        for (size_t i = 0; i < once.size(); ++i) {
            const LGradientStop& stop = once[isMirrored ? once.size() - 1 - i : i];
            const double position = isMirrored ? 1 - stop.position : stop.position;
            // Stops stay in ascending order because a mirrored round runs backwards and flips its
            // positions too. In round 3 a reflected stop at 0.25 lands at (3 + 0.75) / 8 =
            // 0.46875.
            paint.stops.push_back({stop.color, (round + position) / kRounds});
        }
    }
    paint.rx *= kRounds;
    paint.ry *= kRounds;
    const double x = paint.to.x - paint.from.x, y = paint.to.y - paint.from.y;
    constexpr int kBefore = kRounds / 2;
    // Half of the rounds lie before the old start: a line from 0 to 10 becomes one from -40 to 40,
    // and round 4, which isn't mirrored, covers 0 to 10 again.
    paint.from = {paint.from.x - kBefore * x, paint.from.y - kBefore * y};
    paint.to = {paint.from.x + kRounds * x, paint.from.y + kRounds * y};
    return paint;
}

LGuiBrush MakeBrush(const LSvgPaint& source) {
    const LSvgPaint paint = Unroll(source);
    if (paint.kind == LSvgPaint::Linear) return LinearGradientBrush(paint.from, paint.to, paint.stops);
    if (paint.kind != LSvgPaint::Radial) return SolidBrush(paint.color);
    std::vector<LGradientStop> stops = paint.stops;
    // The brush gets its stops counted from the rim inwards, so 0.25 becomes 0.75, and the
    // reversal restores ascending order.
    for (LGradientStop& stop : stops) stop.position = 1 - stop.position;
    std::ranges::reverse(stops);
    return RadialGradientBrush(paint.centre, paint.rx, paint.ry, stops);
}

}  // namespace

LImageBuffer PaintDrawing(const LSvgDocument& document, int width, int height) {
    LImageBuffer image(PixelBGRA32, width, height, LAlpha::Premultiplied);
    LImagePainter paint(image);
    paint->Clear({255, 255, 255});
    paint->SetPixelExact(true);
    const platform::Rect view =
        document.viewBox.empty() ? platform::Rect{0, 0, document.width, document.height} : document.viewBox;
    if (view.empty()) return image;
    const double scale = std::min(width / view.w, height / view.h);
    const platform::Affine place = {scale,
                                    0,
                                    0,
                                    scale,
                                    (width - scale * view.w) / 2 - scale * view.x,
                                    (height - scale * view.h) / 2 - scale * view.y};
    for (const LSvgShape& shape : document.shapes) {
        LPathBuilder path = MakeSvgOutline(shape.geometry);
        path.winding = !shape.evenOdd;
        paint->Native().save();
        if (shape.clip) {
            // The clip is in the drawing's units, so it is set under place alone, before the
            // shape's own transformation comes in.
            paint->SetTransform(place);
            paint->Native().clip(shape.clip->GetPath(), shape.clip->winding);
        }
        paint->SetTransform(shape.transformation * place);
        if (const auto* image = std::get_if<LSvgImage>(&shape.geometry)) {
            paint->DrawImageScaled(MakeImage(*image->pixels), image->x, image->y, image->width, image->height);
        }
        if (shape.fill.kind) paint->FillPath(MakeBrush(shape.fill), path);
        if (shape.stroke.kind) paint->StrokePath(MakeBrush(shape.stroke), &shape.line, path, shape.strokeWidth);
        paint->Native().restore();
    }
    paint.Flush();
    return image;
}
