// The two methods of GeneratePalette. Both get every pixel, and then make at most `target` colours.
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "corelib/base/color.h"
#include "corelib/threads/task_context.h"

// Repeatedly cuts a box of colours in two, starting with the one around all colours, and always the box with the
// largest error. Each box then gives a colour. Images with few colours keep them exactly; in others only the upper 6
// bits of each channel distinguish colours.
class LMedianCutQuantizer {
public:
    explicit LMedianCutQuantizer(int target) : target_(target) {}

    void AddPixels(uint32_t rgb, int count);
    bool Quantize(LTaskContext& task, std::vector<LGuiColor>& palette) const;  // false when stopped

private:
    struct Cell {
        uint32_t pixels = 0, red = 0, green = 0, blue = 0;  // channels: sums of their lowest 2 bits
    };

    size_t target_;
    std::vector<Cell> cells_ = std::vector<Cell>(1 << 18);  // by the top 6 bits of blue, green and red
    std::unordered_map<uint32_t, uint64_t> exact_;  // the number of pixels by colour, while there are few colours
    bool hasManyColors_ = false;
};

// Sorts the colours into a tree, by one bit of each channel on each level, and merges the branches with the fewest
// pixels into single colours.
class LOctreeQuantizer {
public:
    explicit LOctreeQuantizer(int target);
    ~LOctreeQuantizer();

    void AddPixels(uint32_t rgb, int count);
    void BuildPalette(std::vector<LGuiColor>& palette);

private:
    struct Node;

    void Reduce();

    int target_;
    int leaves_ = 0;
    std::unique_ptr<Node> root_;
};
