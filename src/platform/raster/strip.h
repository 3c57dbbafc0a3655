// The steps of some rows of pixels. The step of a pixel tells by how much its covered area differs from that of its
// left neighbour, so the sum of all steps from the start of a row to a pixel is the pixel's covered area.
#pragma once

#include <cstdint>

#include "corelib/base/geometry.h"

namespace platform {

struct Strip {
    static constexpr int kBlock = 8;  // the number of steps in a block
    // The ends of edges are rounded to 1/kUnit of a pixel.
    static constexpr int kUnitBits = 8, kUnit = 1 << kUnitBits;
    // A whole pixel has the area 2^kWholeBits: twice kUnit x kUnit, so that triangles have whole numbers.
    static constexpr int kWholeBits = 2 * kUnitBits + 1;

    LRectangle area;  // in pixels
    bool isWhole;     // true if the outline doesn't leave the area
    int width;        // the number of steps in a row: a multiple of kBlock, and at least two more than pixels
    uint32_t* steps;
    uint8_t* touched;  // for each block: 1 if one of its steps, or the first one of the next block, may differ from 0

    // An edge changes the step of its pixel and that of the next one.
    void add(uint32_t at, uint32_t own, uint32_t next) const {
        steps[at] += own;
        steps[at + 1] += next;
        touched[at / kBlock] = 1;
    }
};

}  // namespace platform
