#include "effects/nodes/video_nodes.h"

#include <algorithm>

#include "effects/nodes/effect_filter.h"
#include "effects/nodes/image_effects.h"
#include "effects/nodes/view_nodes.h"
#include "effects/particles/particle_node.h"
#include "media/nodes.h"

namespace {

template <class Base>
class ImageEffectFilter : public Base {
public:
    ImageEffectFilter(LMediaSourceRef upstream, LAlpha form, std::unique_ptr<const MVEffectParams> params,
                      LImageEffect* apply)
        : Base(std::move(upstream), form), params_(std::move(params)), apply_(apply) {}

private:
    LResult ChangeFrame(LTaskContext& task, LVideoFrame& frame) override {
        return apply_({task, frame.image, *params_, frame.time});
    }

    const std::unique_ptr<const MVEffectParams> params_;
    LImageEffect* const apply_;
};

// These functions create nodes. Colors gives straight BGRA32 pixels to the effect.
template <LImageEffect apply>
LMediaSourceRef Colors(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params) {
    return MakeCounted<ImageEffectFilter<LVideoEffectFilter32>>(std::move(upstream), LAlpha::Straight,
                                                                std::move(params), apply);
}

// Layers gives premultiplied pixels to the effect, which mixes or moves them without looking at their colours.
template <LImageEffect apply>
LMediaSourceRef Layers(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params) {
    return MakeCounted<ImageEffectFilter<LVideoEffectFilter32>>(std::move(upstream), LAlpha::Premultiplied,
                                                                std::move(params), apply);
}

// AnyRgb gives straight pixels of any packed RGB type to the effect. The image keeps its type.
template <LImageEffect apply>
LMediaSourceRef AnyRgb(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params) {
    if (!IsPackedRgb(upstream->GetFormat().GetType())) upstream = MakePixelFormatNode(std::move(upstream), PixelBGRA32);
    return MakeCounted<ImageEffectFilter<LVideoEffectFilter>>(std::move(upstream), LAlpha::Straight, std::move(params),
                                                              apply);
}

constexpr struct {
    MVEffectId id;
    LMediaSourceRef (*make)(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params);
} kVideoNodes[] = {
    {EffectBlackWhite, Colors<BlackWhiteEffect>},
    {EffectSepia, Colors<SepiaEffect>},
    {EffectNegative, Colors<NegativeEffect>},
    {EffectOldFilm, AnyRgb<OldFilmEffect>},
    {EffectNoise, Colors<NoiseEffect>},
    {EffectColorAdjust, Colors<ColorAdjustEffect>},
    {EffectEdges, Colors<EdgesEffect>},
    {EffectPosterize, Colors<PosterizeEffect>},
    {EffectOilPainting, Colors<OilPaintingEffect>},
    {EffectWaves, Layers<WavesEffect>},
    {EffectRipple, Layers<RippleEffect>},
    {EffectColorStretch, Colors<ColorStretchEffect>},
    {EffectPixelate, Layers<PixelateEffect>},
    {EffectBlurSharpen, Colors<BlurSharpenEffect>},
    {EffectCrop, MakeCropNode},
    {EffectSaturation, Colors<SaturationEffect>},
    {EffectHue, AnyRgb<HueEffect>},
    {EffectTemperature, Colors<TemperatureEffect>},
    {EffectOpacity, Colors<OpacityEffect>},
    {EffectAutoLevels, Colors<AutoLevelsEffect>},
    {EffectGreenScreen, Colors<GreenScreenEffect>},
    {EffectTint, Colors<TintEffect>},
    {EffectRotate, MakeRotateNode},
    {EffectMirror, Layers<MirrorEffect>},
    {EffectTwoTone, Colors<TwoToneEffect>},
    {EffectBorder, AnyRgb<BorderEffect>},
    {EffectVignette, Colors<VignetteEffect>},
    {EffectTiles, Colors<TilesEffect>},
    {EffectCartoon, Colors<CartoonEffect>},
    {EffectColorCurves, Colors<ColorCurvesEffect>},
    {EffectExposure, AnyRgb<ExposureEffect>},
    {EffectShadow, Layers<ShadowEffect>},
    {EffectZoom, MakeZoomNode},
    {EffectFishEye, Layers<FishEyeEffect>},
    {EffectGlow, Layers<GlowEffect>},
    {EffectView360, Layers<View360Effect>},
    {EffectFadeIn, Colors<FadeInEffect>},
    {EffectSpotlight, Colors<SpotlightEffect>},
    {EffectFlip, Layers<FlipEffect>},
    {EffectNoiseReduction, Colors<NoiseReductionEffect>},
    {EffectBalloons, MakeParticleNode},
    {EffectSnowflakes, MakeParticleNode},
    {EffectSnow, MakeParticleNode},
};

}  // namespace

LMediaSourceRef CreateVideoNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params) {
    const auto found = std::ranges::find(kVideoNodes, params->EffectId(), [](const auto& row) { return row.id; });
    return found == std::end(kVideoNodes) ? upstream : found->make(std::move(upstream), std::move(params));
}

double LEffectFrame::Value(std::string_view key) const {
    return params.GetField(key).GetLimitedValueAtTime(static_cast<double>(time));
}

bool LEffectFrame::IsOn(std::string_view key) const {
    return params.GetField(key).GetToggleAtTime(static_cast<double>(time));
}

int LEffectFrame::Setting(std::string_view key) const { return static_cast<int>(Value(key)); }

LGuiColor LEffectFrame::Color(std::string_view red, std::string_view green, std::string_view blue) const {
    const auto channel = [&](std::string_view key) { return static_cast<uint8_t>(Value(key)); };
    return {channel(red), channel(green), channel(blue)};
}
