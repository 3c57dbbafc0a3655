// Encodes the videos of a DVD: the clips of a title and those of its menus become VOB files. The IFO files that
// describe them are written afterwards, from what is left here in the title set and in its menus.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "disc/dvd/title_set.h"

// The title becomes "VTS_01_1.VOB" and so on. Its menus lie one after the other in "VTS_01_0.VOB", or in "VIDEO_TS.VOB"
// when the set's number is 0; each one gets its own units, whose sectors count from the start of that file, and its own
// bytes. The encoder's settings come from the profile. `error` tells the user why it has failed, if more is known.
LResult EncodeTitleSet(LTaskContext& task, LDvdVtsWriter& set, const std::string& folder, const std::string& profile,
                       std::string& error);

// Bytes of the files that are there.
uint64_t GetTitleVobSize(const std::string& folder, int number);
uint64_t GetMenuVobSize(const std::string& folder, int number);
