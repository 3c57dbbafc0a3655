// Commands that only need a window for their dialogs, and commands that open web pages.
#pragma once

#include "editor/session.h"

class LWindow;

std::vector<MVCommand> ListWindowCommands(LWindow& window);
std::vector<MVCommand> ListPageCommands();

// Tells the user that `tool` needs a project, and offers to create or open one.
void ShowToolNeedsProject(MVEditorSession& session, LWindow& window, const std::string& tool);
