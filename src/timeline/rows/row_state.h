// Which rows of the timeline are folded, as projects store it: for the objects in their order, and below each one for
// its effects and masks.
#pragma once

#include "corelib/files/chunk_file.h"
#include "timeline/rows/lines.h"

void WriteRowState(LChunkFile& file, const MVSourceComposition& composition, const MVUnfoldedRows& unfolded);

// What is left out stays folded; rows that are gone count for nothing. Objects in `except` keep the state that they
// have.
void ReadRowState(const LChunk& rows, const MVSourceComposition& composition, const std::set<MVSerial>& except,
                  MVUnfoldedRows& unfolded);
