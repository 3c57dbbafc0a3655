// Files and folders for the time of one operation. They lie in the caches folder, unless said otherwise, and whoever
// makes them deletes them.
#pragma once

#include <string>
#include <string_view>

#include "corelib/os/folders.h"

// Both create it at once, for this user alone, and return its path; "" when that fails.
std::string MakeTemporaryFile(std::string_view extension = {}, const std::string& folder = GetCachesFolder());
std::string MakeTemporaryFolder(const std::string& folder = GetCachesFolder());
