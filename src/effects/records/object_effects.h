// Objects have their effects as nodes (MVEffect), whose parameters users see and animate. Code that applies an effect
// needs its MVEffectParams. These functions convert between the two.
#pragma once

#include "effects/records/params.h"
#include "model/effect_list.h"

// Creates a new effect for an object, with the values of `source` if that is of the same kind, else with the initial
// ones. Null if objects can't have it.
std::unique_ptr<MVEffect> CloneEffectParams(int effectId, const MVEffectParams* source = nullptr);

// Null for effects without fields, and if the node lacks a parameter.
std::unique_ptr<MVEffectParams> CreateEffectParameterSet(const MVEffect& effect);

// The sound effects that are switched on, in their order.
std::vector<std::unique_ptr<MVEffectParams>> BuildAudioChain(const MVEffectList& effects);

void RegisterEffects();  // at the start of the program; the model needs it to read and paste effects
