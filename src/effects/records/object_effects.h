// Effects as objects have them: nodes whose parameters people see and animate. What applies an effect takes its
// MVEffectParams; here one is made from the other.
#pragma once

#include "effects/records/params.h"
#include "model/effect_list.h"

// With the values of `source`, when it is of this effect; otherwise as usual. Null when objects can't have it.
std::unique_ptr<MVEffect> CloneEffectParams(int effectId, const MVEffectParams* source = nullptr);

// Null when there are none, or when the node lacks a parameter.
std::unique_ptr<MVEffectParams> CreateEffectParameterSet(const MVEffect& effect);

// Of the sound effects that are on, in their order.
std::vector<std::unique_ptr<MVEffectParams>> BuildAudioChain(const MVEffectList& effects);

void RegisterEffects();  // once, at the start of the program: for the model, which reads and pastes effects
