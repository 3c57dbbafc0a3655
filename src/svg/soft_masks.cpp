#include "svg/soft_masks.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "svg/painter.h"

namespace {

constexpr double kViewPixels = 1440;  // the longer side of the drawing has as many
constexpr double kLargestSide = 2048;

// The area that the shapes may cover, with their outlines.
platform::Bounds GetBox(std::span<const LSvgShape> shapes) {
    platform::Bounds all = {HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    for (const LSvgShape& shape : shapes) {
        LPathBuilder outline = MakeSvgOutline(shape.geometry);
        outline.Transform(shape.transformation);
        platform::Bounds box = outline.GetBounds();
        const double line =
            shape.stroke.kind ? shape.strokeWidth * std::sqrt(std::abs(shape.transformation.determinant())) : 0;
        box = {box.left - line, box.top - line, box.right + line, box.bottom + line};
        if (shape.clip) {
            const platform::Bounds clip = shape.clip->GetBounds();
            box = {std::max(box.left, clip.left), std::max(box.top, clip.top), std::min(box.right, clip.right),
                   std::min(box.bottom, clip.bottom)};
        }
        if (!(box.width() > 0) || !(box.height() > 0)) continue;
        all = {std::min(all.left, box.left), std::min(all.top, box.top), std::max(all.right, box.right),
               std::max(all.bottom, box.bottom)};
    }
    return all;
}

// Multiplies each pixel by the light or the opacity of the mask.
void ApplyMask(const LImageBuffer& mask, bool byOpacity, LImageBuffer& image) {
    for (int y = 0; y < image.GetHeight(); ++y) {
        const uint8_t* m = mask.Row<uint8_t>(y);
        uint8_t* p = image.Row<uint8_t>(y);
        for (int x = 0; x < image.GetWidth(); ++x, m += 4, p += 4) {
            const int shown = byOpacity ? m[3] : (m[0] * 18 + m[1] * 183 + m[2] * 55) >> 8;
            for (int i = 0; i < 4; ++i) p[i] = static_cast<uint8_t>((p[i] * shown + 127) / 255);
        }
    }
}

}  // namespace

std::optional<LSvgShape> PaintSvgMasked(std::span<const LSvgShape> content, const LSvgSoftMask& mask,
                                        const platform::Rect& view) {
    platform::Bounds area = GetBox(content);
    std::vector<LSvgShape> shapes = mask.shapes;
    if (mask.isInBox) {
        const platform::Affine place =
            mask.transformation * platform::Affine{area.width(), 0, 0, area.height(), area.left, area.top};
        for (LSvgShape& shape : shapes) shape.transformation = shape.transformation * place;
    }
    const platform::Bounds box = GetBox(shapes);
    area = {std::max(area.left, box.left), std::max(area.top, box.top), std::min(area.right, box.right),
            std::min(area.bottom, box.bottom)};
    if (!view.empty()) {
        area = {std::max(area.left, view.x), std::max(area.top, view.y), std::min(area.right, view.right()),
                std::min(area.bottom, view.bottom())};
    }
    const double side = std::max(area.width(), area.height());
    if (!(area.width() > 0) || !(area.height() > 0) || !std::isfinite(side)) return {};

    const double scale = std::min(kViewPixels / (view.empty() ? side : std::max(view.w, view.h)), kLargestSide / side);
    const int width = static_cast<int>(std::ceil(area.width() * scale)),
              height = static_cast<int>(std::ceil(area.height() * scale));
    LImageBuffer image(PixelBGRA32, width, height, LAlpha::Premultiplied),
        light(PixelBGRA32, width, height, LAlpha::Premultiplied);
    if (!image.HasPixels() || !light.HasPixels()) return {};
    image.Erase();
    light.Erase();
    const platform::Affine place = {scale, 0, 0, scale, -area.left * scale, -area.top * scale};
    PaintSvgShapes(content, place, image);
    PaintSvgShapes(shapes, place, light);
    ApplyMask(light, mask.byOpacity, image);
    image.Unpremultiply();
    return LSvgShape{.geometry = LSvgImage{.x = area.left,
                                           .y = area.top,
                                           .width = width / scale,
                                           .height = height / scale,
                                           .pixels = std::make_shared<const LImageBuffer>(std::move(image))}};
}
