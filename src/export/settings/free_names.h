// Names that nobody uses yet, for what an export makes: "clip", "clip 1", "clip 2".
#pragma once

#include <string>

// The path itself when nothing is there. A number at the end of its name gives way to the new one.
std::string MakeUniqueFileName(const std::string& path, const std::string& extension = {});  // extension: ".mp4"
