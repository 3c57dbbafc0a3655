// The model's access to the effects, whose parameters are defined in the higher layer effects/. The program sets the
// catalogue at its start.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "model/effect_list.h"

class MVEffectCatalogue {
public:
    virtual ~MVEffectCatalogue() = default;
    // With default values; null for unknown numbers.
    virtual std::unique_ptr<MVEffect> CreateEffect(int32_t effectId) const = 0;
    virtual std::vector<std::unique_ptr<MVEffect>> ReadClipEffects(std::string_view text) const = 0;  // of old files
};

const MVEffectCatalogue* GetEffectCatalogue();  // null in programs without effects
void SetEffectCatalogue(const MVEffectCatalogue* catalogue);
