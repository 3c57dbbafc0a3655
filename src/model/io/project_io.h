// The document as a record of a project file; around it stands the file itself (project/).
#pragma once

#include "model/io/parameter_io.h"
#include "model/project.h"

// The contents of the project's record, whose chunk the caller has opened. False: something can't be stored, and the
// file isn't good.
bool WriteProjectRecord(MVModelWriter& writer, const MVProject& project);

// Into an empty project, which then takes the place of the open one (MVProject::ReplaceWith). What refers to each other
// is linked; a link to nowhere, or one that closes a circle, is dropped.
void ReadProjectRecord(MVModelReader& reader, const LChunk& chunk, MVProject& project);
