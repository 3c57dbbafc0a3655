// Where things live on this machine. Folders of ours are made when missing, for the user alone (0700).
#pragma once

#include <string>

enum class LUserFolder { Home, Documents, Desktop, Music, Movies, Pictures, Downloads };
std::string GetUserFolder(LUserFolder folder);  // as the desktop has them set up

std::string GetCachesFolder();   // ours alone: everything in it may be deleted at any time
std::string GetAppDataFolder();  // lasting data of the program
std::string MakeAppDataSubfolder(const std::string& name);
bool IsSharedWebFolderReachable();  // of pages that all our programs show
std::string GetSettingsFolder();
std::string GetRuntimeFolder();    // sockets and locks; short, gone after the session
std::string GetRunLockPath();      // of the file that a running program holds locked
std::string GetResourcesFolder();  // what came with the program: images, templates
