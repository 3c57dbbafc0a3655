// Commands that need no more than a window to ask in, and those that open a page on the web.
#pragma once

#include "editor/session.h"

class LWindow;

std::vector<MVCommand> ListWindowCommands(LWindow& window);
std::vector<MVCommand> ListPageCommands();

// For a tool that can't work without a project: it may be created, or opened, at once.
void OfferProject(MVEditorSession& session, LWindow& window, const std::string& tool);
