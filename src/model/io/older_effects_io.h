// Reads the effects of objects in the two formats of earlier versions.
#pragma once

#include "model/effect_list.h"
#include "model/io/parameter_io.h"

enum : uint16_t { kOlderClipTexts = 48, kOlderEffects = 133 };

// Replaces all effects of the list.
void ReadOlderEffects(MVModelReader& reader, const LChunk& chunk, MVEffectList& effects);
