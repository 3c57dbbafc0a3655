#include "effects/nodes/chain.h"

#include <algorithm>

#include "effects/nodes/effect_filter.h"
#include "imaging/kernels/box_blur.h"
#include "imaging/kernels/gaussian.h"
#include "model/parameter.h"

namespace {

constexpr int32_t kBlurEffect = 16;
constexpr auto kBlurAmount = static_cast<MVPropertyId>(40);  // below 0 it sharpens
constexpr double kFullBlur = 2048;                           // pixels at a pixel scale of 1
constexpr double kLeastBlur = 0.5;

// A parameter of an effect, as the part of its maximum, and the size at which the object is seen.
class ScaledAmount {
public:
    ScaledAmount(const MVEffect& effect, MVPropertyId id, double pixelScale) : pixelScale_(pixelScale) {
        const MVModelNode* const parameter = effect.FindById(id);
        if (!parameter || parameter->Type() != MVNodeType::Number) return;
        amount_ = static_cast<const MVNumberParameter&>(*parameter);
        maximum_ = static_cast<const MVNumberParameter&>(*parameter).range.maximum;
    }
    bool IsKnown() const { return maximum_ > 0; }
    double At(double time) const { return amount_.GetValueAtTime(time) / maximum_ * pixelScale_; }

private:
    MVKeyedValue<double> amount_;
    double maximum_ = 0;
    double pixelScale_;
};

class MVBlurSharpenFilter : public LVideoEffectFilter32 {
public:
    MVBlurSharpenFilter(LMediaSourceRef upstream, const ScaledAmount& amount)
        : LVideoEffectFilter32(std::move(upstream)), amount_(amount) {}

private:
    void ChangeFrame(LTaskContext& task, LVideoFrame& frame) override {
        const double radius = amount_.At(static_cast<double>(frame.time)) * kFullBlur;
        if (radius >= kLeastBlur) {
            BoxBlur(task, frame.image, radius);
        } else if (radius < 0) {
            LImageBuffer sharp;
            if (FilterGaussian32(task, sharp, frame.image, LGaussianKernel(-radius)) == LResult::Done) {
                frame.image = std::move(sharp);
            }
        }
    }

    const ScaledAmount amount_;
};

}  // namespace

LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList& effects, double pixelScale) {
    LMediaSourceRef chain = std::move(source);
    for (const MVEffect& effect : effects.Effects()) {
        if (!effect.enabled) continue;
        switch (effect.effectId) {
            case kBlurEffect: {
                const ScaledAmount amount(effect, kBlurAmount, pixelScale);
                if (amount.IsKnown()) chain = MakeCounted<MVBlurSharpenFilter>(chain, amount);
                break;
            }
            default: break;
        }
    }
    return chain;
}

double GetLargestBlur(const MVEffectList& effects, double time, double pixelScale) {
    double largest = 0;
    for (const MVEffect& effect : effects.Effects()) {
        if (!effect.enabled || effect.effectId != kBlurEffect) continue;
        const ScaledAmount amount(effect, kBlurAmount, pixelScale);
        if (amount.IsKnown()) largest = std::max(largest, amount.At(time) * kFullBlur);
    }
    return largest;
}
