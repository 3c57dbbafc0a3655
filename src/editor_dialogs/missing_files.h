#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

class LWindow;

// Media files that aren't where they were: the user shows where they are now. The answer has the new paths by the old
// ones, without files that the user hasn't found.
std::optional<std::map<std::string, std::string>> RunMissingFilesDialog(LWindow* owner,
                                                                        const std::vector<std::string>& missing);
