// The libraries of clipart and of sounds: what the user takes there is added to the project.
#pragma once

#include "editor/session.h"

class LWindow;

std::vector<MVCommand> ListLibraryCommands(LWindow& window);
