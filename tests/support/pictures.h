// Picture files by ImageMagick and what it reads in ours. Each call is one run of it: starting it costs more than its
// work.
#pragma once

#include <string>
#include <utility>
#include <vector>

// Writes one colourful picture, "37x23", into files of a folder, each by its own arguments: {"-depth 16", "a.png"}.
// Names can ask for a variant of their format, "bmp3:a.bmp"; those that begin with "alpha" get a transparent one.
void WritePictures(const std::string& size, const std::string& folder,
                   const std::vector<std::pair<std::string, std::string>>& files);

// The pixels of several files, one after the other, as rows of B, G, R, A. Arguments may follow a file's name.
std::string ReadPictures(const std::vector<std::string>& files);

// Of a channel. What is nearly transparent may differ in colour.
int LargestDifference(const std::string& a, const std::string& b);
