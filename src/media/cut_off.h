// Recognises files that lack their end, as after a broken download. Their headers still tell the whole length.
#pragma once

#include <string>
#include <string_view>

// `container` is FFmpeg's name. False for containers whose headers don't tell the length.
bool IsCutOff(const std::string& path, std::string_view container);
