/*
 * Builds the filters for blur, sharpening, blocks and tiles with sizes in pixels of the shown
 * object, and estimates how far such effects spread. MakeScaledEffect reads the parameters of an
 * effect into an Amount, which maps the parameter's maximum to a fixed number of pixels times the
 * pixel scale. The filter asks its Amount again for each frame, so animated sizes work although
 * the node is made once. GetLargestBlur and GetReach compute the same pixel sizes without making
 * nodes, so a change to a full size or to a filter's spread has to be matched there.
 */
#include "effects/nodes/scaled.h"

#include <algorithm>

#include "effects/nodes/effect_filter.h"
#include "imaging/core/pixels.h"
#include "imaging/kernels/box_blur.h"
#include "imaging/kernels/color_key.h"
#include "imaging/kernels/gaussian.h"
#include "imaging/kernels/mix.h"
#include "imaging/kernels/rows.h"
#include "imaging/kernels/tile_relief.h"
#include "model/values/parameter.h"

namespace {

enum Parameter {
    BlockSize = 38,
    BlurAmount = 40,
    TileSize = 54,
    TileRelief = 55,
    KeySoftness = 109
};  // values of MVPropertyId

// In pixels, at a pixel scale of 1.
constexpr double kFullBlur = 2048, kFullBlock = 10000;
constexpr double kLeastBlur = 0.5;

// Gives null both for a missing parameter and for one of another type; the type check is what
// makes the cast valid.
const MVNumberParameter* FindNumber(const MVEffect& effect, Parameter id) {
    const MVModelNode* const found = effect.FindById(static_cast<MVPropertyId>(id));
    return found && found->Type() == MVNodeType::Number ? static_cast<const MVNumberParameter*>(found) : nullptr;
}

// The value of a parameter in pixels. The parameter's maximum stands for `pixels`.
class Amount {
public:
    // With a maximum of 100 and 2048 pixels, pixels_ is 20.48, and a value of 25 becomes 512
    // pixels. The negated comparison also turns away NaN. An unknown amount keeps pixels_ at 0, so
    // GetLargest gets nothing from it and need not ask IsKnown().
    Amount(const MVEffect& effect, Parameter id, double pixels) {
        const MVNumberParameter* const parameter = FindNumber(effect, id);
        if (!parameter || !(parameter->range.maximum > 0)) return;
        value_ = *parameter;
        pixels_ = pixels / parameter->range.maximum;
        isKnown_ = true;
    }
    bool IsKnown() const { return isKnown_; }
    double At(double time) const { return value_.GetValueAtTime(time) * pixels_; }
    double At(const LVideoFrame& frame) const { return At(static_cast<double>(frame.time)); }

private:
    MVKeyedValue<double> value_;
    double pixels_ = 0;
    bool isKnown_ = false;
};

class MVPixelateFilter : public LVideoEffectFilter32 {
public:
    MVPixelateFilter(LMediaSourceRef upstream, Amount size, LPoint origin)
        : LVideoEffectFilter32(std::move(upstream), LAlpha::Premultiplied), size_(std::move(size)), origin_(origin) {}

private:
    LResult ChangeFrame(LTaskContext&, LVideoFrame& frame) override {
        return Pixelate(frame.image, frame.image, size_.At(frame), origin_) ? LResult::Done : LResult::NoMemory;
    }

    const Amount size_;
    const LPoint origin_;
};

// Only the colors get sharper, from a premultiplied image to a straight one. If its alpha did, soft outlines would get
// hard and bright.
LResult Sharpen(LTaskContext& task, LImageBuffer& image, double radius) {
    // The radius is above 0 here, and the kernel blurs for numbers below 0. The blur runs on
    // premultiplied pixels, so that transparent ones add no colour; then both images become
    // straight, because the differences are taken between unweighted colours.
    LImageBuffer means;
    const LResult result = FilterGaussian32(task, means, image, LGaussianKernel(-radius));
    if (result != LResult::Done) return result;
    means.Unpremultiply();
    image.Unpremultiply();
    return ChangePixels(task, image, [&](uint32_t* pixels, int count, int x, int y) {
        const uint32_t* const mean = means.Row<uint32_t>(y) + x;
        for (int i = 0; i < count; ++i) {
            const auto sharpen = [&](int shift) {
                const int old = static_cast<int>(pixels[i] >> shift & 255);
                // A value moves away from the mean by its distance to it: 120 over a mean of 100
                // becomes 139. The 1 that is taken off makes up for the fraction the mean has
                // lost; without it, a value just one above its rounded mean would get brighter.
                const int more = old - static_cast<int>(mean[i] >> shift & 255);
                return static_cast<uint32_t>(std::clamp(old + more - (more > 0), 0, 255));  // means are rounded down
            };
            pixels[i] = MakeArgb(pixels[i] >> 24, sharpen(16), sharpen(8), sharpen(0));
        }
    });
}

// Amounts below 0 sharpen.
class MVBlurSharpenFilter : public LVideoEffectFilter32 {
public:
    MVBlurSharpenFilter(LMediaSourceRef upstream, Amount radius)
        : LVideoEffectFilter32(std::move(upstream), LAlpha::Premultiplied), radius_(std::move(radius)) {}

private:
    LResult ChangeFrame(LTaskContext& task, LVideoFrame& frame) override {
        const double radius = radius_.At(frame);
        // From 0 up to half a pixel, the frame passes unchanged.
        if (radius >= kLeastBlur) return BoxBlur(task, frame.image, radius);
        return radius < 0 ? Sharpen(task, frame.image, -radius) : LResult::Done;
    }

    const Amount radius_;
};

class MVTilesFilter : public LVideoEffectFilter32 {
public:
    MVTilesFilter(LMediaSourceRef upstream, Amount size, const MVKeyedValue<double>& relief, LPoint origin)
        : LVideoEffectFilter32(std::move(upstream)), size_(std::move(size)), relief_(relief), origin_(origin) {}

private:
    LResult ChangeFrame(LTaskContext& task, LVideoFrame& frame) override {
        const double size = size_.At(frame);
        // This also stops NaN and keeps the division below from dividing by 0. The count is the
        // number of tiles over the height: 1080 pixels and a size of 54 give 20.
        if (!(size > 0)) return LResult::Done;
        const LResult result = RenderTileRelief(task, frame.image,
                                                {.count = frame.image.GetHeight() / size,
                                                 .relief = relief_.GetValueAtTime(static_cast<double>(frame.time)),
                                                 .origin = origin_});
        return result == LResult::Failed ? LResult::Done : result;  // the tiles are far larger than the image
    }

    const Amount size_;
    const MVKeyedValue<double> relief_;
    const LPoint origin_;
};

// The largest value that any enabled effect of this kind has.
double GetLargest(const MVEffectList& effects, MVEffectId id, Parameter parameter, double time, double pixels) {
    // Starting from 0 means that negative results drop out. Callers choose which sign of the
    // parameter counts through the sign of `pixels`.
    double largest = 0;
    for (const MVEffect& effect : effects.Effects()) {
        if (effect.enabled && effect.effectId == id)
            largest = std::max(largest, Amount(effect, parameter, pixels).At(time));
    }
    return largest;
}

}  // namespace

LMediaSourceRef MakeScaledEffect(const LMediaSourceRef& upstream, const MVEffect& effect, const MVEffectView& view) {
    // Blocks and tiles keep their places on the object, no matter which part of it is shown.
    const LPoint origin = {view.whole.left, view.whole.top};
    const double pixelScale = view.pixelScale;
    switch (effect.effectId) {
        case EffectPixelate: {
            Amount size(effect, BlockSize, kFullBlock * pixelScale);
            return size.IsKnown() ? MakeCounted<MVPixelateFilter>(upstream, std::move(size), origin) : upstream;
        }
        case EffectBlurSharpen: {
            Amount radius(effect, BlurAmount, kFullBlur * pixelScale);
            return radius.IsKnown() ? MakeCounted<MVBlurSharpenFilter>(upstream, std::move(radius)) : upstream;
        }
        case EffectTiles: {
            Amount size(effect, TileSize, kFullBlock * pixelScale);
            // Tiles need both parameters. The relief keeps its own keyframes and is not converted
            // to pixels.
            const MVNumberParameter* const relief = FindNumber(effect, TileRelief);
            return size.IsKnown() && relief ? MakeCounted<MVTilesFilter>(upstream, std::move(size), *relief, origin)
                                            : upstream;
        }
        default: return upstream;
    }
}

double GetLargestBlur(const MVEffectList& effects, double time, double pixelScale) {
    return GetLargest(effects, EffectBlurSharpen, BlurAmount, time, kFullBlur * pixelScale);
}

double GetReach(const MVEffectList& effects, double time, const MVEffectView& view) {
    const double pixels = kFullBlock * view.pixelScale;
    const bool findsEdges = std::ranges::any_of(
        effects.Effects(), [](const MVEffect& effect) { return effect.enabled && effect.effectId == EffectEdges; });
    // The negative scale makes sharpening count and blurring drop out: with a maximum of 100 and a
    // pixel scale of 1, an amount of -50 becomes 1024, while 50 becomes -1024 and loses against 0.
    const double radius = -kFullBlur * view.pixelScale;  // amounts below 0 sharpen
    return std::max({GetLargest(effects, EffectBlurSharpen, BlurAmount, time, radius),
                     GetLargest(effects, EffectPixelate, BlockSize, time, pixels),
                     2 * GetLargest(effects, EffectTiles, TileSize, time, pixels),  // bricks are twice as wide as high
                     GetLargest(effects, EffectGreenScreen, KeySoftness, time, kSoftestKey * view.shorterSide),
                     findsEdges ? view.grain + 1 : 0});
}
