// Leads the user from the choice of a man or a woman over face, body and colours to a figure that can be animated.
#pragma once

#include "editor/command_table.h"

class LWindow;

std::vector<MVCommand> ListCharacterCommands(LWindow& window);
