/*
 * Builds one ImageMagick command line for a whole batch of files and runs it with RunTool(), which
 * also returns the pixels that LargestDifference() compares.
 */
#include "tests/support/images.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "tests/support/scratch.h"

void WriteImages(const std::string& size, const std::string& folder,
                 const std::vector<std::pair<std::string, std::string>>& files) {
    std::string command = "convert -respect-parenthesis '(' -seed 1 -size " + size +
                          " plasma:red-blue -depth 8 -write mpr:photo '(' -size " + size +
                          " gradient: ')' -alpha off -compose CopyOpacity -composite -write mpr:alpha ')'";
    for (const auto& [arguments, name] : files) {
        // Without a colon, find() returns npos and adding 1 wraps to 0, so the prefix is empty.
        // "bmp3:a.bmp" gives 5, and the folder goes in after "bmp3:".
        const size_t start = name.find(':') + 1;
        const bool alpha = name.compare(start, 5, "alpha") == 0;
        command += (alpha ? " '(' mpr:alpha " : " '(' mpr:photo ") + arguments + " -write " + name.substr(0, start) +
                   folder + "/" + name.substr(start) + " ')'";
    }
    RunTool(command + " null:");
}

std::string ReadImages(const std::vector<std::string>& files) {
    std::string command = "convert -respect-parenthesis";
    for (const std::string& file : files) command += " '(' " + file + " ')'";
    return RunTool(command + " -auto-orient -colorspace sRGB -depth 8 bgra:-");
}

int LargestDifference(const std::string& a, const std::string& b) {
    // 999 exceeds any real difference, so missing or mismatched pixels can't pass as similar.
    if (a.size() != b.size() || a.empty()) return 999;
    int largest = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        const int difference = std::abs(static_cast<uint8_t>(a[i]) - static_cast<uint8_t>(b[i]));
        // Colours are weighted by the alpha in a, at index i | 3: a difference of 10 at alpha 51
        // counts as 2. Alpha itself counts in full.
        largest = std::max(largest, i % 4 == 3 ? difference : difference * static_cast<uint8_t>(a[i | 3]) / 255);
    }
    return largest;
}
