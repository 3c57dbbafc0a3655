// Quick random numbers for the grains of an image. Use the frame's time as a seed, so that a frame always looks the
// same.
#pragma once

#include <cstdint>

class LXorShift128 {
public:
    LXorShift128(uint32_t a, uint32_t b, uint32_t c, uint32_t d) : x_(a | b | c | d ? a : 1), y_(b), z_(c), w_(d) {}
    // Seeds that are near each other give unrelated sequences, too. Otherwise the grains of neighbors would draw cloth.
    explicit LXorShift128(int64_t time, int row = 0) {
        const uint64_t first = Mix(Mix(static_cast<uint64_t>(time)) + static_cast<uint32_t>(row)), second = Mix(first);
        x_ = static_cast<uint32_t>(first) | 1;  // never only zeros
        y_ = static_cast<uint32_t>(first >> 32);
        z_ = static_cast<uint32_t>(second);
        w_ = static_cast<uint32_t>(second >> 32);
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
    // Each bit of the result follows from all bits of the value.
    static constexpr uint64_t Mix(uint64_t value) {
        value += 0x9E3779B97F4A7C15;
        value = (value ^ value >> 30) * 0xBF58476D1CE4E5B9;
        value = (value ^ value >> 27) * 0x94D049BB133111EB;
        return value ^ value >> 31;
    }

    uint32_t x_, y_, z_, w_;
};
