// Reads and writes project items: compositions with all their objects, and media files.
#pragma once

#include "model/io/parameter_io.h"
#include "model/project_item.h"

// The contents of the chunk that the caller has opened, as in parameter_io.h.
void WriteItemFields(MVModelWriter& writer, const MVProjectItem& item);
void ReadItemFields(MVModelReader& reader, const LChunk& chunk, MVProjectItem& item);
