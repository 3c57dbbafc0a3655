// Reads and writes objects: the common fields, and those of each type. References between them are stored as
// identities, which project_io.h resolves at the end.
#pragma once

#include "model/io/parameter_io.h"
#include "model/object.h"

// The contents of the chunk that the caller has opened, as in parameter_io.h.
void WriteObjectFields(MVModelWriter& writer, const MVObject& object);
void ReadObjectFields(MVModelReader& reader, const LChunk& chunk, MVObject& object);
