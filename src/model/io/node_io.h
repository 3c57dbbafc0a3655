// Nodes as records of project files.
#pragma once

#include "model/effect_list.h"
#include "model/io/parameter_io.h"
#include "model/mask.h"

// A node that tells its own type, as an element of a list.
void WriteNodeRecord(MVModelWriter& writer, uint16_t tag, const MVModelNode& node);
// Null when nothing is in it that is known and of a type asked for.
std::unique_ptr<MVModelNode> ReadObject(MVModelReader& reader, const LChunk& chunk, bool (*accepts)(MVNodeType));

// The contents of the chunk that the caller has opened, as in parameter_io.h.
void WriteEffect(MVModelWriter& writer, const MVEffect& effect);
void ReadEffect(MVModelReader& reader, const LChunk& chunk, MVEffect& effect);
void WriteMask(MVModelWriter& writer, const MVMask& mask);
void ReadMask(MVModelReader& reader, const LChunk& chunk, MVMask& mask);

// One element for each effect or mask; reading replaces them all.
void WriteEffectList(MVModelWriter& writer, const MVEffectList& effects);
void ReadEffectList(MVModelReader& reader, const LChunk& chunk, MVEffectList& effects);
void WriteMaskList(MVModelWriter& writer, const MVMaskList& masks);
void ReadMaskList(MVModelReader& reader, const LChunk& chunk, MVMaskList& masks);
