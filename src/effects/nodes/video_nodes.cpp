/*
 * Turns the parameters of an effect into the node that applies it to video frames. CreateVideoNode
 * looks up the effect's id in kVideoNodes, and the function in that row wraps the upstream node,
 * which also settles the pixel form the effect receives. For most rows the result is an
 * ImageEffectFilter, which holds the parameters, the view and a pointer to the effect function.
 * For each frame it bundles them with the image and the time into an LEffectFrame, and the effect
 * reads its parameters at that time through the methods at the end. An id without a row gets its
 * upstream node back.
 */
#include "effects/nodes/video_nodes.h"

#include <algorithm>
#include <cmath>

#include "effects/nodes/effect_filter.h"
#include "effects/nodes/image_effects.h"
#include "effects/nodes/view_nodes.h"
#include "effects/particles/particle_node.h"
#include "media/nodes.h"

namespace {

using Params = std::unique_ptr<const MVEffectParams>;

// The base class decides which pixel types reach the effect, so one template serves both the
// 32-bit filter and the one for other RGB types.
template <class Base>
class ImageEffectFilter : public Base {
public:
    ImageEffectFilter(LMediaSourceRef upstream, LAlpha form, Params params, const MVEffectView& view,
                      LImageEffect* apply)
        : Base(std::move(upstream), form), params_(std::move(params)), view_(view), apply_(apply) {}

private:
    LResult ChangeFrame(LTaskContext& task, LVideoFrame& frame) override {
        // The effect gets the frame's own image and changes it in place; its result becomes the
        // filter's.
        return apply_({task, frame.image, *params_, frame.time, view_});
    }

    const Params params_;
    // A copy, not a reference: CreateVideoNode has a default argument for the view, a temporary
    // that is gone before the first frame is rendered.
    const MVEffectView view_;
    LImageEffect* const apply_;
};

// These functions create nodes. Colors gives straight BGRA32 pixels to the effect.
template <LImageEffect apply>
LMediaSourceRef Colors(LMediaSourceRef upstream, Params params, const MVEffectView& view) {
    // `apply` is a template argument, so that an effect yields a plain function with the signature
    // that the table needs.
    return MakeCounted<ImageEffectFilter<LVideoEffectFilter32>>(std::move(upstream), LAlpha::Straight,
                                                                std::move(params), view, apply);
}

// Layers gives premultiplied pixels to the effect, which mixes or moves them without looking at their colours.
template <LImageEffect apply>
LMediaSourceRef Layers(LMediaSourceRef upstream, Params params, const MVEffectView& view) {
    // Mixing in premultiplied form keeps hidden colours out: equal parts of opaque red and a
    // transparent pixel give red at half opacity, whatever colour the transparent one had.
    return MakeCounted<ImageEffectFilter<LVideoEffectFilter32>>(std::move(upstream), LAlpha::Premultiplied,
                                                                std::move(params), view, apply);
}

// AnyRgb gives straight pixels of any packed RGB type to the effect. The image keeps its type.
template <LImageEffect apply>
LMediaSourceRef AnyRgb(LMediaSourceRef upstream, Params params, const MVEffectView& view) {
    // The conversion is put in front only where it is needed, so packed RGB sources skip that
    // work.
    if (!IsPackedRgb(upstream->GetFormat().GetType())) upstream = MakePixelFormatNode(std::move(upstream), PixelBGRA32);
    return MakeCounted<ImageEffectFilter<LVideoEffectFilter>>(std::move(upstream), LAlpha::Straight, std::move(params),
                                                              view, apply);
}

// Any creates nodes that don't depend on how the object is seen.
template <LMediaSourceRef make(LMediaSourceRef, Params)>
LMediaSourceRef Any(LMediaSourceRef upstream, Params params, const MVEffectView&) {
    return make(std::move(upstream), std::move(params));
}

LMediaSourceRef Particles(LMediaSourceRef upstream, Params params, const MVEffectView& view) {
    return MakeParticleNode(std::move(upstream), std::move(params), view.whole);
}

// The first row with a matching id wins, so the order is free as long as an id has one row. The
// wrapper must fit the effect's code: ShadowEffect, for one, needs Layers because PaintSilhouette
// writes premultiplied pixels.
constexpr struct {
    MVEffectId id;
    LMediaSourceRef (*make)(LMediaSourceRef upstream, Params params, const MVEffectView& view);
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
    {EffectCrop, Any<MakeCropNode>},
    {EffectSaturation, Colors<SaturationEffect>},
    {EffectHue, AnyRgb<HueEffect>},
    {EffectTemperature, Colors<TemperatureEffect>},
    {EffectOpacity, Colors<OpacityEffect>},
    {EffectAutoLevels, Colors<AutoLevelsEffect>},
    {EffectGreenScreen, Colors<GreenScreenEffect>},
    {EffectTint, Colors<TintEffect>},
    {EffectRotate, Any<MakeRotateNode>},
    {EffectMirror, Layers<MirrorEffect>},
    {EffectTwoTone, Colors<TwoToneEffect>},
    {EffectBorder, AnyRgb<BorderEffect>},
    {EffectVignette, Colors<VignetteEffect>},
    {EffectTiles, Colors<TilesEffect>},
    {EffectCartoon, Colors<CartoonEffect>},
    {EffectColorCurves, Colors<ColorCurvesEffect>},
    {EffectExposure, AnyRgb<ExposureEffect>},
    {EffectShadow, Layers<ShadowEffect>},
    {EffectZoom, Any<MakeZoomNode>},
    {EffectFishEye, Layers<FishEyeEffect>},
    {EffectGlow, Layers<GlowEffect>},
    {EffectView360, Layers<View360Effect>},
    {EffectFadeIn, Colors<FadeInEffect>},
    {EffectSpotlight, Colors<SpotlightEffect>},
    {EffectFlip, Layers<FlipEffect>},
    {EffectNoiseReduction, Colors<NoiseReductionEffect>},
    {EffectBalloons, Particles},
    {EffectSnowflakes, Particles},
    {EffectSnow, Particles},
};

}  // namespace

LMediaSourceRef CreateVideoNode(LMediaSourceRef upstream, Params params, const MVEffectView& view) {
    // The id is read before `params` is moved into the node, and `params` must not be null.
    const auto found = std::ranges::find(kVideoNodes, params->EffectId(), [](const auto& row) { return row.id; });
    return found == std::end(kVideoNodes) ? upstream : found->make(std::move(upstream), std::move(params), view);
}

double LEffectFrame::Value(std::string_view key) const {
    return params.GetField(key).GetLimitedValueAtTime(static_cast<double>(time));
}

bool LEffectFrame::IsOn(std::string_view key) const {
    return params.GetField(key).GetToggleAtTime(static_cast<double>(time));
}

// Truncates towards 0, so an animated setting switches at whole numbers: 1.9 is still 1.
int LEffectFrame::Setting(std::string_view key) const { return static_cast<int>(Value(key)); }

LGuiColor LEffectFrame::Color(std::string_view red, std::string_view green, std::string_view blue) const {
    // Rounds to the nearest, so 127.5 becomes 128. Values have to lie between 0 and 255, since the
    // byte would wrap around.
    const auto channel = [&](std::string_view key) { return static_cast<uint8_t>(std::lround(Value(key))); };
    return {channel(red), channel(green), channel(blue)};
}
