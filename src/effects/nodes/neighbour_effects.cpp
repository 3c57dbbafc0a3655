// Effects that depend on the pixels around each one, or on the whole image.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "effects/nodes/image_effects.h"
#include "imaging/core/alpha.h"
#include "imaging/kernels/cartoon.h"
#include "imaging/kernels/denoise.h"
#include "imaging/kernels/gaussian.h"
#include "imaging/kernels/glow.h"
#include "imaging/kernels/mix.h"
#include "imaging/kernels/neighbours.h"
#include "imaging/kernels/rows.h"
#include "imaging/kernels/tile_relief.h"
#include "imaging/ops/copy_rect.h"

namespace {

constexpr double kRadiansPerDegree = std::numbers::pi / 180;

// Gives all pixels one colour, with their own alpha. The image is premultiplied.
LResult PaintSilhouette(LTaskContext& task, LImageBuffer& image, LGuiColor color, double opacity) {
    // In a silhouette the new pixel depends on the old alpha alone, so 256 results are worked out
    // once and then looked up. With an opacity of 0.5, an alpha of 200 becomes 100, and the colour
    // is premultiplied with that 100. The opacity has to lie between 0 and 1, or the product
    // doesn't fit into the byte.
    uint32_t paints[256];
    for (uint32_t alpha = 0; alpha < 256; ++alpha) {
        const auto dimmed = static_cast<uint8_t>(alpha * opacity);
        paints[alpha] = PremultiplyColor(LGuiColorAlpha(color, dimmed).ToArgb());
    }
    return ForRows(task, image.GetHeight(), [&](LRowBand& rows) {
        for (int y; rows.Next(y);) {
            auto* const row = image.Row<uint32_t>(y);
            for (int x = 0; x < image.GetWidth(); ++x) row[x] = paints[row[x] >> 24];
        }
    });
}

}  // namespace

LResult EdgesEffect(const LEffectFrame& frame) {
    LImageBuffer edges;
    // The edges go to a buffer of their own because the mix still needs the untouched picture.
    if (DetectEdges(edges, frame.image, std::max(1.0, frame.view.grain))) {
        MixImages(frame.image, frame.image, edges, frame.Part());
    }
    return LResult::Done;  // tiny images have no edges
}

LResult OilPaintingEffect(const LEffectFrame& frame) {
    return OilPaintImage(frame.task, frame.image, static_cast<int>(frame.Value()));
}

LResult PixelateEffect(const LEffectFrame& frame) {
    // The block is a fraction of the shorter side: 1920 x 1080 pixels and a Part() of 0.1 give
    // blocks of 108. Near 0 the product truncates to 0, so it is raised to 1.
    const int side = std::min(frame.image.GetWidth(), frame.image.GetHeight());
    return Pixelate(frame.image, frame.image, std::max(1, static_cast<int>(side * frame.Part()))) ? LResult::Done
                                                                                                  : LResult::Failed;
}

// Values below 0 sharpen.
LResult BlurSharpenEffect(const LEffectFrame& frame) {
    // The kernel takes the opposite sign: there, a number below 0 blurs.
    return FilterGaussian32(frame.task, frame.image, frame.image, LGaussianKernel(-frame.Value()));
}

LResult TilesEffect(const LEffectFrame& frame) {
    if (!frame.params.IsActive()) return LResult::Done;
    // The comparison turns the setting into 0 or 1, so a value other than 1 selects layout 0.
    return RenderTileRelief(frame.task, frame.image,
                            {.count = frame.Value("c"),
                             .relief = frame.Value("p"),
                             .layout = static_cast<LTileLayout>(frame.Setting("s") == 1)});
}

LResult CartoonEffect(const LEffectFrame& frame) {
    const LCartoon cartoon = {static_cast<int>(frame.Value("cc")), static_cast<int>(frame.Value("et")),
                              frame.Value("br")};
    return cartoon.Apply(frame.task, frame.image);
}

LResult ShadowEffect(const LEffectFrame& frame) {
    LImageBuffer& image = frame.image;
    const int width = image.GetWidth(), height = image.GetHeight();
    // The distance is a fraction of the longer side. At 800 x 600 pixels, a distance of 0.1 and an
    // angle of 0 give a length of 80 and a shift of (80, 0).
    const double angle = frame.Value("angle") * kRadiansPerDegree,
                 length = frame.Value("distance") * std::max(width, height);
    const int dx = static_cast<int>(length * std::cos(angle)), dy = static_cast<int>(length * std::sin(angle));
    if (std::abs(dx) >= width || std::abs(dy) >= height) return LResult::Done;  // the shadow falls outside of the image

    const LRectangle all = {0, 0, width, height};
    LImageBuffer shadow(image.GetFormat()), soft;
    if (!shadow.HasPixels()) return LResult::NoMemory;
    // The shifted copy leaves a strip uncovered, which must be transparent before PaintSilhouette
    // turns alpha into colour.
    shadow.Erase();
    BlitImageRect(image, all, shadow, {dx, dy});
    LResult result = PaintSilhouette(frame.task, shadow, frame.Color(), frame.Value("opacity"));
    if (result == LResult::Done)
        result = FilterGaussian32(frame.task, soft, shadow, LGaussianKernel(-frame.Value("blurriness")));
    if (result != LResult::Done) return result;
    // `image` has not been changed up to here, so a failure above leaves the frame as it was, and
    // the sharp original can now go onto the blurred shadow.
    CopyImageRectAnyFormat(image, all, soft, {});
    image = std::move(soft);
    return LResult::Done;
}

LResult GlowEffect(const LEffectFrame& frame) { return GlowImage(frame.task, frame.image, frame.Part()); }

LResult NoiseReductionEffect(const LEffectFrame& frame) {
    if (!frame.params.IsActive()) return LResult::Done;
    return DenoiseNonLocalMeans(
        frame.task, frame.image,
        {static_cast<float>(frame.Value("strength")), static_cast<float>(frame.Value("smoothing"))});
}
