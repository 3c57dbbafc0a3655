// Objects as records of project files: what all of them have, and what each kind adds. Links between them are stored as
// identities, which project_io.h resolves once everything was read.
#pragma once

#include "model/io/parameter_io.h"
#include "model/object.h"

// The contents of the chunk that the caller has opened, as in parameter_io.h.
void WriteObjectFields(MVModelWriter& writer, const MVObject& object);
void ReadObjectFields(MVModelReader& reader, const LChunk& chunk, MVObject& object);
