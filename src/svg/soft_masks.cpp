#include "svg/soft_masks.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "svg/painter.h"

namespace {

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
    platform::Bounds area = GetSvgBox(content);
    const platform::Bounds box = GetSvgBox(mask.shapes);
    area = {std::max(area.left, box.left), std::max(area.top, box.top), std::min(area.right, box.right),
            std::min(area.bottom, box.bottom)};
    auto canvas = MakeSvgCanvas(area, view);
    if (!canvas) return {};
    auto& [image, place, frame] = *canvas;
    LImageBuffer light(PixelBGRA32, image.GetWidth(), image.GetHeight(), LAlpha::Premultiplied);
    if (!light.HasPixels()) return {};
    light.Erase();
    PaintSvgShapes(content, place, image);
    PaintSvgShapes(mask.shapes, place, light);
    ApplyMask(light, mask.byOpacity, image);
    image.Unpremultiply();
    return MakeSvgImageShape(std::move(image), frame);
}
