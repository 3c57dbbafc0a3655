// Shows the maker's other programs by what people do with them, and starts the one that the user chooses.
#pragma once

#include <string>

class LWindow;

void ShowSuiteLauncher(LWindow* owner, const std::string& category = {});  // none: the one that was open last
