// The two ways to a palette, behind GeneratePalette. Both are given every pixel, then make `target` colours or fewer.
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "corelib/base/color.h"
#include "corelib/threads/task_context.h"

// Cuts the box around all colours in two again and again: always the one in which a single colour would be farthest off
// for the most pixels. Every box makes one colour. An image with few colours keeps them exactly; else 6 bits of each
// channel tell colours apart.
class LMedianCutQuantizer {
public:
    explicit LMedianCutQuantizer(int target) : target_(target) {}

    void AddPixels(uint32_t rgb, int count);
    bool Quantize(LTaskContext& task, std::vector<LGuiColor>& palette) const;  // false when stopped

private:
    struct Cell {
        uint32_t pixels = 0, red = 0, green = 0, blue = 0;  // of the channels: sums of their lowest 2 bits
    };

    size_t target_;
    std::vector<Cell> cells_ = std::vector<Cell>(1 << 18);  // by the top 6 bits of blue, green and red
    std::unordered_map<uint32_t, uint64_t> exact_;          // pixels by colour, while there may be few
    bool hasManyColors_ = false;
};

// Sorts the colours into a tree, by one bit of each channel a level, and folds its emptiest branches into one colour
// each.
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
