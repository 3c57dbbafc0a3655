// The two ways to a palette, behind GeneratePalette. Both are given every pixel, then make `target` colours or fewer.
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "corelib/base/color.h"
#include "corelib/threads/task_context.h"

// Cuts the box around all colours in two again and again: always the longest box, where half of its pixels lie on
// either side. Every box makes one colour. A picture with few colours keeps them exactly; else 6 bits of each channel
// count.
class LMedianCutQuantizer {
public:
    explicit LMedianCutQuantizer(int target) : target_(target) {}

    void AddPixels(uint32_t rgb, int count);
    bool Quantize(LTaskContext& task, std::vector<LGuiColor>& palette) const;  // false when stopped

private:
    size_t target_;
    std::vector<uint64_t> cells_ = std::vector<uint64_t>(1 << 18);  // pixels by the top 6 bits of blue, green and red
    std::unordered_map<uint32_t, uint64_t> exact_;                  // pixels by colour, while there may be few
    bool manyColors_ = false;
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
