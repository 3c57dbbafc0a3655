// Tips for new users. Each tip is shown at most once while the program runs, and during at most three runs.
#pragma once

#include <string>

// `key` identifies the tip in the settings. Set `shows` if you are about to show the tip, so that it is counted.
bool ShouldShowBubbleTip(const std::string& key, bool shows = true);
