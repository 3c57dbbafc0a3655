// Makes the menus of a DVD work: their images become clips to encode, and what viewers can choose there goes into the
// encoded files.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "disc/dvd/title_set.h"

// Before encoding: draws the menu, whose image and buttons become its clip. The size comes from the encoder's
// profile. Nothing happens to a menu without a background or without buttons.
LResult RenderMenu(LTaskContext& task, LDvdMenuPgc& menu, const std::string& profile);

// After encoding: tells players where the buttons of the set's menus are, and what each one does.
LResult UpdateMenuVobHighlights(LTaskContext& task, const std::string& folder, const LDvdVtsWriter& set);
