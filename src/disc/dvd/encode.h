// Encodes the videos of a DVD: the clips of a title and of its menus become VOB files. The results are stored in the
// title set and its menus, from which the IFO files are written afterwards.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "disc/dvd/title_set.h"

// The title becomes "VTS_01_1.VOB" and so on. All its menus are in "VTS_01_0.VOB", or in "VIDEO_TS.VOB" if the number
// of the set is 0. Each menu gets its own units and size; the sectors of the units count from the start of that file.
// The profile contains the encoder's settings. After a failure, `error` contains a message for the user if the reason
// is known.
LResult EncodeTitleSet(LTaskContext& task, LDvdVtsWriter& set, const std::string& folder, const std::string& profile,
                       std::string& error);

// These return the size of the existing files in bytes.
uint64_t GetTitleVobSize(const std::string& folder, int number);
uint64_t GetMenuVobSize(const std::string& folder, int number);
