// Shows the maker's other programs by task, and starts the one that the user chooses.
#pragma once

#include <string>

class LWindow;

// Shows the category of the last time if none is given.
void ShowSuiteLauncher(LWindow* owner, const std::string& category = {});
