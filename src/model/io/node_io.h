// Reads and writes nodes of the composition.
#pragma once

#include "model/effect_list.h"
#include "model/io/parameter_io.h"
#include "model/mask.h"

// Writes a node with its type, as an element of a list.
void WriteNodeRecord(MVModelWriter& writer, uint16_t tag, const MVModelNode& node);
// Null if its type is unknown or not accepted.
std::unique_ptr<MVModelNode> ReadObject(MVModelReader& reader, const LChunk& chunk, bool (*accepts)(MVNodeType));

// The contents of the chunk that the caller has opened, as in parameter_io.h.
void WriteEffect(MVModelWriter& writer, const MVEffect& effect);
void ReadEffect(MVModelReader& reader, const LChunk& chunk, MVEffect& effect);
void WriteMask(MVModelWriter& writer, const MVMask& mask);
void ReadMask(MVModelReader& reader, const LChunk& chunk, MVMask& mask);

// Lists of effects and masks. Reading replaces the whole list.
void WriteEffectList(MVModelWriter& writer, const MVEffectList& effects);
void ReadEffectList(MVModelReader& reader, const LChunk& chunk, MVEffectList& effects);
void WriteMaskList(MVModelWriter& writer, const MVMaskList& masks);
void ReadMaskList(MVModelReader& reader, const LChunk& chunk, MVMaskList& masks);
