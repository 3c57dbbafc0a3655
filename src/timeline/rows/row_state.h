// Stores in projects which rows of the timeline are unfolded: for each object in its order, and for its effects and
// masks.
#pragma once

#include "corelib/files/chunk_file.h"
#include "timeline/rows/lines.h"

void WriteRowState(LChunkFile& file, const MVSourceComposition& composition, const MVUnfoldedRows& unfolded);

// Rows that aren't stored are folded, and stored rows that no longer exist are ignored. Objects in `except` keep their
// current state; that of their effects and masks is read, since undo makes them anew.
void ReadRowState(const LChunk& rows, const MVSourceComposition& composition, const std::set<MVSerial>& except,
                  MVUnfoldedRows& unfolded);
