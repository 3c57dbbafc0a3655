#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

class LWindow;

// Asks the user to locate missing media files. Returns the new paths by the old ones, without the files that weren't
// found. Nothing if the user cancels.
std::optional<std::map<std::string, std::string>> RunMissingFilesDialog(LWindow* owner,
                                                                        const std::vector<std::string>& missing);
