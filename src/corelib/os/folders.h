// The folders of the program and of the user. Folders of the program are created if they are missing, with access only
// for the user (0700).
#pragma once

#include <string>

enum class LUserFolder { Home, Documents, Desktop, Music, Movies, Pictures, Downloads };
std::string GetUserFolder(LUserFolder folder);  // as configured in the desktop

std::string GetCachesFolder();   // only for the program; all files in it may be deleted at any time
std::string GetAppDataFolder();  // permanent data of the program
std::string MakeAppDataSubfolder(const std::string& name);
bool IsSharedWebFolderReachable();  // true if the folder with the web pages of all our programs can be opened
std::string GetSettingsFolder();
std::string GetRuntimeFolder();    // for sockets and locks; has a short path, and is deleted after the session
std::string GetRunLockPath();      // the path of a file that the running program keeps locked
std::string GetResourcesFolder();  // files that come with the program, such as images and templates
