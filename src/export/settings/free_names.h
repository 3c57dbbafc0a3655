// Finds unused names for exported files: "clip", "clip 1", "clip 2".
#pragma once

#include <string>

// Returns the path itself if it is free. A number that was added earlier is counted up.
// `extension` is for example ".mp4".
std::string MakeUniqueFileName(const std::string& path, const std::string& extension = {});
