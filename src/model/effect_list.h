// The effects of an object, in the order in which they are applied.
#pragma once

#include <ranges>

#include "model/effect_ids.h"
#include "model/values/parameter.h"

// Its children are the parameters that the timeline shows. Their meaning is defined in effects/.
class MVEffect : public MVModelNode {
public:
    int32_t effectId = 0;
    bool selected = false;
    bool enabled = true;

    explicit MVEffect(int32_t effect = 0, MVPropertyId id = MVPropertyId::None)
        : MVModelNode(MVNodeType::Effect, id), effectId(effect) {}
    // Only an exact copy keeps the selection, so a new copy of a selected effect starts
    // unselected.
    MVEffect(const MVEffect& other, MVCopy copy)
        : MVModelNode(other, copy),
          effectId(other.effectId),
          selected(copy == MVCopy::Exact && other.selected),
          enabled(other.enabled) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override {
        return std::make_unique<MVEffect>(*this, copy);
    }
};

class MVEffectList : public MVModelNode {
public:
    MVEffectList() : MVModelNode(MVNodeType::EffectList, MVPropertyId::EffectList) {}
    MVEffectList(const MVEffectList& other, MVCopy copy) : MVModelNode(other, copy) {}
    std::unique_ptr<MVModelNode> Clone(MVCopy copy = MVCopy::New) const override {
        return std::make_unique<MVEffectList>(*this, copy);
    }

    auto Effects() const {  // for (MVEffect& effect : list.Effects()) ...
        // The cast isn't checked, so nothing but an MVEffect may be a child of this list.
        return std::views::transform(GetChildren(),
                                     [](const auto& child) -> MVEffect& { return static_cast<MVEffect&>(*child); });
    }
    void RemoveVideoEffects() { RemoveEffects(false); }
    void RemoveAudioEffects() { RemoveEffects(true); }

private:
    void RemoveEffects(bool audio) {
        // Runs from the end, so that taking a child doesn't shift those still to be checked. With
        // the effects 1, 1001 and 2, RemoveVideoEffects takes index 2, then index 0, and leaves
        // 1001. The decrement within the condition lets the unsigned index reach 0 and then end
        // the loop.
        for (size_t i = GetChildren().size(); i-- > 0;) {
            if (IsAudioEffectId(Effects()[i].effectId) == audio) TakeChild(Effects()[i]);
        }
    }
};
