#include "svg/painter.h"

#include <algorithm>

#include "paint/image_painter.h"

namespace {

LGuiBrush MakeBrush(const LSvgPaint& paint) {
    if (paint.kind == LSvgPaint::Linear) return LinearGradientBrush(paint.from, paint.to, paint.stops);
    if (paint.kind != LSvgPaint::Radial) return SolidBrush(paint.color);
    std::vector<LGradientStop> stops = paint.stops;
    for (LGradientStop& stop : stops) stop.position = 1 - stop.position;
    std::ranges::reverse(stops);
    LGuiBrush brush = RadialGradientBrush({}, 1, 1, stops);
    const platform::Point to = paint.to - paint.from, side = paint.side - paint.from;
    brush.place = {to.x, to.y, side.x, side.y, paint.from.x, paint.from.y};
    return brush;
}

}  // namespace

void PaintSvgShapes(std::span<const LSvgShape> shapes, const platform::Affine& place, LImageBuffer& image) {
    LImagePainter paint(image);
    paint->SetPixelExact(true);
    for (const LSvgShape& shape : shapes) {
        LPathBuilder path = MakeSvgOutline(shape.geometry);
        path.winding = !shape.evenOdd;
        paint->Native().save();
        if (shape.clip) {
            paint->SetTransform(place);
            paint->Native().clip(shape.clip->GetPath(), shape.clip->winding);
        }
        paint->SetTransform(shape.transformation * place);
        if (const auto* photo = std::get_if<LSvgImage>(&shape.geometry)) {
            paint->DrawImageScaled(MakeImage(*photo->pixels), photo->x, photo->y, photo->width, photo->height,
                                   photo->opacity);
        }
        if (shape.fill.kind) paint->FillPath(MakeBrush(shape.fill), path);
        if (shape.stroke.kind) paint->StrokePath(MakeBrush(shape.stroke), &shape.line, path, shape.strokeWidth);
        paint->Native().restore();
    }
    paint.Flush();
}

LImageBuffer PaintSvgDrawing(const LSvgDocument& document, int width, int height) {
    LImageBuffer image(PixelBGRA32, width, height, LAlpha::Premultiplied);
    image.Fill(0xFFFFFFFF);
    const platform::Rect view =
        document.viewBox.empty() ? platform::Rect{0, 0, document.width, document.height} : document.viewBox;
    if (view.empty()) return image;
    const double scale = std::min(width / view.w, height / view.h);
    PaintSvgShapes(document.shapes,
                   {scale, 0, 0, scale, (width - scale * view.w) / 2 - scale * view.x,
                    (height - scale * view.h) / 2 - scale * view.y},
                   image);
    return image;
}
