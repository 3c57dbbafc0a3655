// Asks the maker's download server for the latest version of the program. Nothing is sent if the settings don't name
// that server ("ServiceHosts", "MakerDownloads").
#pragma once

#include <string>

class LTaskContext;
class LWindow;

// Tells of a new version if one is known. It never waits for the server: if this version is old or has crashed,
// `asksServer` becomes true, and the answer is told at the next start. False if the program has to end, since the user
// wants to get the new version.
bool StartupVersionCheck(bool& asksServer);
void LookForNewVersion(LTaskContext& task);  // asks the server; can run on any thread

void CheckForUpdatesCommand(LWindow& window);

// The maker's servers multiply the numbers of systems and versions by 100: 755 is version 7.55.
inline constexpr int kServedSystem = 1300;  // the number of this system
int ParseVersion(const std::string& text);  // 0 if the text isn't a version
