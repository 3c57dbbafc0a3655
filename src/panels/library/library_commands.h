// The commands that open the libraries of clipart and sounds, and add the chosen files to the project.
#pragma once

#include "editor/session.h"

class LWindow;

std::vector<MVCommand> ListLibraryCommands(LWindow& window);
