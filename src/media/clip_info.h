// What players of Blu-ray discs want to know of a stream before they read it: what is in it, and where they can start.
#pragma once

#include <string>

// Writes the ".clpi" file of a stream that was exported for a disc, with one video and one sound. False when the
// stream can't be read, or has no picture to start at.
[[nodiscard]] bool WriteClipInformation(const std::string& stream, double frameRate, const std::string& path);
