// Creates the menus of a DVD: converts their images to clips, and writes the actions of the buttons into the encoded
// files.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "disc/dvd/title_set.h"

// Call it before encoding. Draws the menu with its buttons, and makes the image its only clip. The encoder's profile
// determines the size. Does nothing if the menu has no background or no buttons.
LResult RenderMenu(LTaskContext& task, LDvdMenuPgc& menu, const std::string& profile);

// Call it after encoding. Writes the positions and the actions of all buttons in the set's menus.
LResult UpdateMenuVobHighlights(LTaskContext& task, const std::string& folder, const LDvdVtsWriter& set);
