/*
 * Runs the enabled effects of an object over its rendered image, then cuts the result with its
 * enabled masks. The other functions tell a renderer beforehand whether the object can look
 * different over time, which bounds and scale its effects go by, and how far they reach beyond it.
 * Copy gathers the lists, matrix, time and view that Apply works from later; SetMiniature changes
 * that view, so it has to come first. Within Apply, the image travels through a chain of media
 * nodes like a video with a single frame, and the masks are summed into one image that is blended
 * over it as a stencil.
 */
#include "render/object_effects.h"

#include <algorithm>
#include <cmath>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "effects/nodes/scaled.h"
#include "effects/records/effect_types.h"
#include "imaging/kernels/blend.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "render/drawing.h"

namespace {

constexpr double kFullFeather = 2048;  // pixels at a pixel scale of 1
constexpr double kGrains = 432;        // in the height of a frame

const auto isOn = [](const auto& node) { return node.enabled; };

// True if particles move or noise flickers.
bool HasLiveEffects(const MVObject& object) {
    return std::ranges::any_of(object.GetEffects().Effects(), [](const MVEffect& effect) {
        return effect.enabled && HasEffectTrait(effect.effectId, MVEffectType::ChangesByItself);
    });
}

// True if an object shows a composition, and lasts longer.
bool OutlastsComposition(const MVObject& object) {
    // With an inPoint of 2000, a duration of 5000 and a full duration of 6000, the object ends at
    // 7000 and outlasts its composition. A negative inPoint begins before the composition does.
    return object.Type() == MVNodeType::CompositionObject &&
           (object.inPoint < 0 || object.inPoint + object.duration > object.GetFullDuration());
}

// True if an object appears, disappears or fades without keys.
bool Changes(const MVSourceComposition& composition) {
    return std::ranges::any_of(composition.GetVisibleObjects(), [&](const MVObject* object) {
        // An object that spans exactly 0 to the duration of the composition is there throughout,
        // so it doesn't count as a change.
        return object->GetStart() > 0 || object->GetEnd() < composition.duration ||
               object->GetTransform().GetOpacity().HasKeys() || HasLiveEffects(*object) || OutlastsComposition(*object);
    });
}

// Adds with saturation.
L_VECTORIZED void AddRow(uint8_t* to, const uint8_t* from, int bytes) {
    // The sum is an int, so 200 + 100 is cut to 255 instead of wrapping around to 44.
    for (int i = 0; i < bytes; ++i) to[i] = static_cast<uint8_t>(std::min(to[i] + from[i], 255));
}

// On all cores. A feathered mask can't be divided, and uses all cores itself.
bool RenderMask(LTaskContext& task, const MVMask& mask, LImageBuffer& image, const MVMatrix& matrix, double time,
                double pixelScale) {
    if (mask.GetFeather().GetValueAtTime(time) > 0) return mask.Render(task, image, matrix, time, pixelScale);
    // Bands only ever set this to false, so it doesn't matter in which order they finish.
    std::atomic<bool> done = true;
    ParallelRows(image.GetHeight(), [&](int first, int last) {
        LPlainTaskContext band;
        LImageBuffer rows = image.Part({0, first, image.GetWidth(), last});
        // The matrix is shifted up by the start of the band: in a band that begins at row 100,
        // what belongs in row 130 of the image is drawn in row 30.
        if (!mask.Render(band, rows, matrix * MVMatrix{.ty = -1.0 * first}, time, pixelScale)) done = false;
    });
    // The bands have contexts of their own, so a request to stop the task is noticed only here.
    return done && !task.ShouldStop();
}

// Shows one image at any time. It gives the pixels away with the first frame, which saves copying them.
class MVStillImageSource : public LMediaSource {
public:
    explicit MVStillImageSource(LImageBuffer image) : image_(std::move(image)) {
        format_ = LMediaVideoFormat(image_.GetFormat());
    }
    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        // The move has to leave image_ without pixels: IsAtEnd and the failure of a second read
        // depend on it.
        frame = {std::move(image_), time_};
        return frame.image.HasPixels();
    }
    bool Seek(int64_t milliseconds) override {
        time_ = milliseconds;
        return true;
    }
    bool IsAtEnd() const override { return !image_.HasPixels(); }

private:
    LImageBuffer image_;
    int64_t time_ = 0;
};

}  // namespace

bool LooksAlwaysTheSame(const MVObject& object) {
    if (object.IsAnimated() || HasLiveEffects(object)) return false;
    if (object.Type() != MVNodeType::CompositionObject) return true;
    if (OutlastsComposition(object)) return false;
    const auto* const shown = static_cast<const MVObjectComposition&>(object).GetSource();
    // A composition object without a source has nothing in it that could change.
    return !shown || std::ranges::none_of(shown->CollectCompositions(),
                                          [](const auto* composition) { return Changes(*composition); });
}

MVRectangle GetEffectBounds(const MVObject& object, double time) {
    const auto* const text = As<MVObjectText>(&object);
    // Depends on the order of the enum: Typewriter and the modes after it take the bounds of a
    // finished copy.
    if (!text || text->animationMode < MVTextAnimation::Typewriter) return object.GetBoundsAtTime(time);
    MVObjectText finished(*text, MVCopy::Exact);
    finished.animationMode = MVTextAnimation::None;
    return finished.GetBoundsAtTime(time);
}

MVEffectView GetEffectView(const MVRectangle& bounds, const MVMatrix& matrix, double unit) {
    // Offsets ignore the translation, and their lengths survive a rotation. Bounds of 400 x 300
    // turned by 90 degrees still give a width of 400 and a height of 300, thus a pixelScale of 700
    // / 20000 = 0.035. A unit of 1080 gives a grain of 1080 / 432 = 2.5, and the default unit of 0
    // gives 1.
    const MVPoint across = matrix.mapOffset({bounds.width(), 0}), down = matrix.mapOffset({0, bounds.height()});
    const double width = std::hypot(across.x, across.y), height = std::hypot(down.x, down.y);
    return {.pixelScale = (width + height) / 20000,
            .whole = TouchedPixels(matrix, {bounds.left, bounds.top, bounds.width(), bounds.height()}),
            .shorterSide = std::min(width, height),
            .grain = std::max(1.0, unit / kGrains)};
}

int GetEffectMargin(const MVObject& object, double time, double pixelScale, int most) {
    double sigma = GetLargestBlur(object.GetEffects(), time, pixelScale);
    for (const MVMask& mask : object.GetMasks().Masks()) {
        const MVNumberParameter& feather = mask.GetFeather();
        // A maximum of 0 would make the division below meaningless.
        if (!mask.enabled || !(feather.range.maximum > 0)) continue;
        sigma = std::max(sigma, feather.GetValueAtTime(time) / feather.range.maximum * pixelScale * kFullFeather);
    }
    // Only the largest blur counts, not their sum. A feather at half its maximum and a pixelScale
    // of 0.035 give a sigma of 35.84, and so a margin of 72 pixels. The limit is applied before
    // the cast, since a huge double wouldn't fit into an int.
    return sigma > 0 ? static_cast<int>(std::min<double>(most, std::ceil(std::sqrt(4 * sigma * sigma + 1)))) : 0;
}

bool MVObjectEffects::AreOn(const MVObject& object) {
    return std::ranges::any_of(object.GetEffects().Effects(), isOn) ||
           std::ranges::any_of(object.GetMasks().Masks(), isOn);
}

std::shared_ptr<MVObjectEffects> MVObjectEffects::Copy(const MVObject& object, double time, const MVMatrix& matrix,
                                                       const MVEffectView& view) {
    auto copy = std::make_shared<MVObjectEffects>();
    copy->effects_ = CloneNode(object.GetEffects(), MVCopy::Exact);
    copy->masks_ = CloneNode(object.GetMasks(), MVCopy::Exact);
    copy->matrix_ = matrix;
    copy->time_ = time;
    copy->view_ = view;
    return copy;
}

bool MVObjectEffects::NeedMiniature(const MVObject& object) {
    return std::ranges::any_of(object.GetEffects().Effects(), [](const MVEffect& effect) {
        return effect.enabled && effect.effectId == EffectTwoTone;
    });
}

void MVObjectEffects::SetMiniature(LImageBuffer image, double scale) {
    view_.miniature = MakeStillImageSource(std::move(image));
    view_.miniatureScale = scale;
}

bool MVObjectEffects::ApplyEffects(LTaskContext& task, LImageBuffer& image) const {
    // The image is moved into the source, so after a failure the caller no longer has its pixels.
    const LMediaSourceRef chain = MakeEffectChain(MakeCounted<MVStillImageSource>(std::move(image)), *effects_, view_);
    LVideoFrame frame;
    if (!chain->Seek(RoundToInteger(time_)) || !chain->ReadFrame(task, frame)) return false;
    image = std::move(frame.image);
    image.Premultiply();
    return true;
}

bool MVObjectEffects::RenderMasks(LTaskContext& task, LImageBuffer& masks) const {
    LQuietTaskContext quiet(task);
    LImageBuffer next;
    for (const MVMask& mask : masks_->Masks()) {
        if (!mask.enabled) continue;
        // The first enabled mask is drawn straight into the result, and later ones into a second
        // buffer that is then added. This requires that masks comes in with a format but without
        // pixels.
        const bool isFirst = !masks.HasPixels();
        LImageBuffer& image = isFirst ? masks : next;
        if (!image.Create(masks.GetFormat()) || !RenderMask(quiet, mask, image, matrix_, time_, view_.pixelScale))
            return false;
        if (isFirst) continue;
        ParallelRows(masks.GetHeight(), [&](int first, int last) {
            for (int y = first; y < last; ++y) AddRow(masks.Row(y), next.Row(y), masks.GetWidth() * 4);
        });
    }
    return true;
}

bool MVObjectEffects::Apply(LTaskContext& task, LImageBuffer& image) const {
    if (std::ranges::any_of(effects_->Effects(), isOn) && !ApplyEffects(task, image)) return false;
    // Without this return, no mask would create any pixels, and the blend would get an empty
    // stencil.
    if (std::ranges::none_of(masks_->Masks(), isOn)) return true;
    LImageBuffer masks;
    // The size is read after the effects have run, so that the stencil matches the image they
    // returned.
    masks.Reformat(LImageFormat(PixelBGRA32, image.GetWidth(), image.GetHeight(), LAlpha::Premultiplied));
    return RenderMasks(task, masks) && BlendImages(LBlendMode::StencilLuma, image, masks) == LResult::Done;
}
