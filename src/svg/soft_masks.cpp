/*
 * Paints the content and the mask on two images of the same size and place, multiplies the first
 * by what the second lets through, and returns the result as an image shape.
 */
#include "svg/soft_masks.h"

#include <array>
#include <cmath>
#include <utility>

#include "svg/areas.h"
#include "svg/painter.h"

namespace {

// Colours of screens have less light than their numbers say.
std::array<uint8_t, 256> MakeLights(bool isLinear) {
    std::array<uint8_t, 256> lights;
    for (size_t i = 0; i < lights.size(); ++i) {
        const double value = static_cast<double>(i) / 255,
                     light = value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
        // In linear light, a grey of 128 becomes 55; otherwise the number stays.
        lights[i] = static_cast<uint8_t>((isLinear ? light : value) * 255 + 0.5);
    }
    return lights;
}

// Multiplies each pixel by the light or the opacity of the mask.
void ApplyMask(LImageBuffer& mask, const LSvgSoftMask& how, LImageBuffer& image) {
    const std::array<uint8_t, 256> lights = MakeLights(how.isLinear);
    mask.Unpremultiply();
    for (int y = 0; y < image.GetHeight(); ++y) {
        const uint8_t* m = mask.Row<uint8_t>(y);
        uint8_t* p = image.Row<uint8_t>(y);
        for (int x = 0; x < image.GetWidth(); ++x, m += 4, p += 4) {
            // The weights are for blue, green and red and add up to 256, so white stays 255. The
            // mask's colours must not be premultiplied here, or its opacity would count twice.
            const int light = (lights[m[0]] * 18 + lights[m[1]] * 183 + lights[m[2]] * 55) >> 8,
                      shown = how.byOpacity ? m[3] : (light * m[3] + 127) / 255;
            for (int i = 0; i < 4; ++i) p[i] = static_cast<uint8_t>((p[i] * shown + 127) / 255);
        }
    }
}

}  // namespace

std::optional<LSvgShape> PaintSvgMasked(std::span<const LSvgShape> content, const LSvgSoftMask& mask,
                                        const platform::Rect& view) {
    // Nothing can show outside of either box. `isInBox` isn't looked at, so the mask's shapes need
    // the drawing's coordinates already.
    auto canvas = MakeSvgCanvas(IntersectSvgBoxes(GetSvgBox(content), GetSvgBox(mask.shapes)), view);
    if (!canvas) return {};
    auto& [image, place, frame] = *canvas;
    LImageBuffer light(PixelBGRA32, image.GetWidth(), image.GetHeight(), LAlpha::Premultiplied);
    if (!light.HasPixels()) return {};
    light.Erase();
    PaintSvgShapes(content, place, image);
    PaintSvgShapes(mask.shapes, place, light);
    ApplyMask(light, mask, image);
    image.Unpremultiply();
    return MakeSvgImageShape(std::move(image), frame);
}
