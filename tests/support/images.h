// Has ImageMagick write image files and read ours. Starting it takes longer than its work, so each call handles many
// files in one run.
#pragma once

#include <string>
#include <utility>
#include <vector>

// Writes one colourful image, "37x23", into several files of a folder, each with its own arguments: {"-depth 16",
// "a.png"}. Names may choose a variant of the format, "bmp3:a.bmp". Files whose names begin with "alpha" get a
// transparent image.
void WriteImages(const std::string& size, const std::string& folder,
                 const std::vector<std::pair<std::string, std::string>>& files);

// Returns the pixels of several files, one after another, as rows of B, G, R, A. A file's name may be followed by
// arguments.
std::string ReadImages(const std::vector<std::string>& files);

// The largest difference of a channel. The colours of nearly transparent pixels are ignored.
int LargestDifference(const std::string& a, const std::string& b);
