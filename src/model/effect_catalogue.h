// What the model has to ask about effects: their parameters are known to effects/, which stands above it. The program
// sets the catalogue at its start.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "model/effect_list.h"

class MVEffectCatalogue {
public:
    virtual ~MVEffectCatalogue() = default;
    virtual std::unique_ptr<MVEffect> CreateEffect(int32_t effectId) const = 0;  // as usual; null when there is none
    virtual std::vector<std::unique_ptr<MVEffect>> ReadClipEffects(std::string_view text) const = 0;  // of old files
};

const MVEffectCatalogue* GetEffectCatalogue();  // null in programs without effects
void SetEffectCatalogue(const MVEffectCatalogue* catalogue);
