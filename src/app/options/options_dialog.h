// The program's options, which are its settings. True: the user has accepted them, and whoever keeps one is to read it
// again.
#pragma once

#include <functional>

class LWindow;

bool ShowOptionsDialog(LWindow& owner, const std::function<int()>& clearCache);  // of media files: what nobody uses
