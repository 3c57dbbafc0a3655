// Commands that need no more than a window to ask in, and those that open a page on the web.
#pragma once

#include "editor/session.h"

class LWindow;

std::vector<MVCommand> ListWindowCommands(LWindow& window);
std::vector<MVCommand> ListPageCommands();

// Tells that `tool` needs a project, and offers ways to begin one.
void OfferProject(MVEditorSession& session, LWindow& window, const std::string& tool);
