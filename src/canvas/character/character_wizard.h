// The command that opens the character wizard, in which the user chooses a figure, its face, its body and its colours.
#pragma once

#include "editor/command_table.h"

class LWindow;

std::vector<MVCommand> ListCharacterCommands(LWindow& window);
