// Quick random numbers for the grains of an image. Use the frame's time as a seed, so that a frame always looks the
// same.
#pragma once

#include <cstdint>

class LXorShift128 {
public:
    LXorShift128(uint32_t a, uint32_t b, uint32_t c, uint32_t d) : x_(a | b | c | d ? a : 1), y_(b), z_(c), w_(d) {}
    // Seeds that are near each other give different sequences, too.
    explicit LXorShift128(int64_t time, int row = 0)
        : LXorShift128(static_cast<uint32_t>(time) * 0x9E3779B9 + 346544628, static_cast<uint32_t>(row) * 0x85EBCA6B,
                       static_cast<uint32_t>(time >> 32) + 264754636, 433753574) {
        for (int i = 0; i < 8; ++i) Next();
    }

    uint32_t Next() {
        const uint32_t mixed = x_ ^ x_ << 11;
        x_ = y_;
        y_ = z_;
        z_ = w_;
        return w_ ^= w_ >> 19 ^ mixed ^ mixed >> 8;
    }
    uint32_t Below(uint32_t limit) { return Next() % limit; }

private:
    uint32_t x_, y_, z_, w_;
};
