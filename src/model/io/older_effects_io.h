// The effects of objects as files of earlier versions hold them, in two forms.
#pragma once

#include "model/effect_list.h"
#include "model/io/parameter_io.h"

enum : uint16_t { kOlderClipTexts = 48, kOlderEffects = 133 };

// Replaces all effects of the list.
void ReadOlderEffects(MVModelReader& reader, const LChunk& chunk, MVEffectList& effects);
