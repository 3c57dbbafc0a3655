// Tips for newcomers. Each shows once in a run of the program at most, and in three runs.
#pragma once

#include <string>

// The key names the tip in the settings. Ask with `shows` when you are about to show it: that counts.
bool ShouldShowBubbleTip(const std::string& key, bool shows = true);
