// Reads and writes bookmarks.
#pragma once

#include "corelib/files/chunk_file.h"
#include "model/composition.h"

void WriteBookmarks(LChunkFile& file, const std::vector<LTimeLineBookmark>& bookmarks);
void ReadBookmark(const LChunk& field, std::vector<LTimeLineBookmark>& bookmarks);  // adds it; ignores other fields
