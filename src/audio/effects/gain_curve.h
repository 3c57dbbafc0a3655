// Gains that change over time: the volume of a clip, keyed amplification and panning.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

// A gain that changes linearly from point to point, and is constant before the first and after the last one.
class LGainCurve {
public:
    struct Point {
        int64_t frame;
        int32_t gain;  // in Q24
    };
    // `points` must be sorted by frame. Two points at the same frame make a jump.
    explicit LGainCurve(std::vector<Point> points) : points_(std::move(points)) {}

    // Changes a block of interleaved samples that starts at frame `start`.
    void Apply(int32_t* samples, int64_t frames, int channels, int64_t start) const {
        Apply(samples, frames, channels, channels, start);
    }
    void ApplyToChannel(int channel, int32_t* samples, int64_t frames, int channels, int64_t start) const {
        Apply(samples + channel, frames, channels, 1, start);
    }

    int32_t Loudest() const;  // the highest gain; 0 without points

private:
    // Changes the first `width` of every `stride` samples.
    void Apply(int32_t* samples, int64_t frames, int stride, int width, int64_t start) const;

    std::vector<Point> points_;
};

// Sorts points by time. Points with equal times keep their order.
template <class Point>
void SortEnvelopePoints(std::vector<Point>& points) {
    std::ranges::stable_sort(points, {}, &Point::time);
}
