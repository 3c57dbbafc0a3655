// Media files that a project shows and that are no longer where they were.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "gui/windows/window.h"
#include "model/project.h"

// Tells the user of them and lets them show where the files are now. True when the project has changed.
bool FindMissingMedia(LWindow& window, MVProject& project);

std::vector<std::string> ListMissingMedia(const MVProject& project);  // each path once
// In the folder that has taken the place of the first one's: the new paths by the old ones.
std::map<std::string, std::string> FindMovedMedia(const std::vector<std::string>& missing, const std::string& folder);
// From the old path to the new one, for all objects that show such a file.
void RelinkMedia(MVProject& project, const std::map<std::string, std::string>& newPaths);
