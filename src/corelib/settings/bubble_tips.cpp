#include "corelib/settings/bubble_tips.h"

#include <set>

#include "corelib/settings/settings.h"

namespace {
constexpr int kMostRuns = 3;
}

bool ShouldShowBubbleTip(const std::string& key, bool shows) {
    static std::set<std::string> shown;  // since the program started
    const int runs = ReadSettingInt("Settings", key, 0);
    if (shown.contains(key) || runs >= kMostRuns) return false;
    if (!shows) return true;
    shown.insert(key);
    WriteSetting("Settings", key, std::to_string(runs + 1));
    return true;
}
