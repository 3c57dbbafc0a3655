// Asks the maker's download server for the latest version of the program. While the settings name no such server
// ("ServiceHosts", "MakerDownloads"), nothing is asked.
#pragma once

#include <string>

class LWindow;

// At the start, and only for programs that are old or have crashed. False: the user gets the new version instead, or
// has called the check off.
bool StartupVersionCheck();

void CheckForUpdatesCommand(LWindow& window);

// The maker's servers count systems and versions in hundredths: 755 is version 7.55.
inline constexpr int kServedSystem = 1300;  // the number that they have for this one
int ParseVersion(const std::string& text);  // 0: it isn't one
