// Effects that cover the edges of the image.
#include "effects/nodes/image_effects.h"
#include "imaging/kernels/border.h"

LResult BorderEffect(const LEffectFrame& frame) {
    // IsActive() is asked of the settings as a whole and not for the frame's time, unlike IsOn().
    // Done without a change passes the image on as it is.
    if (!frame.params.IsActive()) return LResult::Done;
    return LBorderMask{.color = frame.Color(), .width = frame.Value("w")}.Apply(frame.task, frame.image);
}

LResult VignetteEffect(const LEffectFrame& frame) {
    if (!frame.params.IsActive()) return LResult::Done;
    return VignetteImage(frame.task, frame.image, {frame.Color(), frame.Value("w"), frame.Value("s")});
}

// There is no switch here: the light is applied to each image, and its result decides whether
// there is one.
LResult SpotlightEffect(const LEffectFrame& frame) {
    const LSpotlight light = {
        .color = frame.Color(),
        .x = frame.Value("x"),
        .y = frame.Value("y"),
        .radius = frame.Value("ra"),
        .wide = frame.Value("rx"),
        .high = frame.Value("ry"),
        .strength = frame.Value("s"),
        .opacity = frame.Value("o"),
    };
    return light.Apply(frame.task, frame.image);
}
