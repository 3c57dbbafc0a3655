// Asks the maker's download server for the latest version of the program. Nothing is sent if the settings don't name
// that server ("ServiceHosts", "MakerDownloads").
#pragma once

#include <string>

class LWindow;

// Call it at the start; it only asks the server if this version is old or has crashed. False if the program has to end:
// the user wants to get the new version, or has cancelled the check.
bool StartupVersionCheck();

void CheckForUpdatesCommand(LWindow& window);

// The maker's servers multiply the numbers of systems and versions by 100: 755 is version 7.55.
inline constexpr int kServedSystem = 1300;  // the number of this system
int ParseVersion(const std::string& text);  // 0 if the text isn't a version
