// Reads and writes the document within a project file. The rest of the file is in project/.
#pragma once

#include "model/io/parameter_io.h"
#include "model/project.h"

// Fills the chunk that the caller has opened. False: something couldn't be written, so the file must not be used.
bool WriteProjectRecord(MVModelWriter& writer, const MVProject& project);

// Reads into an empty project, which then replaces the open one (MVProject::ReplaceWith). References are resolved;
// broken and circular ones are dropped.
void ReadProjectRecord(MVModelReader& reader, const LChunk& chunk, MVProject& project);
