/*
 * Multiplies interleaved samples by a gain that is interpolated between the points of a curve.
 * Apply cuts the block at the points, and each stretch into runs of at most kRampFrames, for which
 * MultiplyRamp computes a table of gains that Multiply applies to the channels.
 */
#include "audio/effects/gain_curve.h"

#include "audio/core/samples.h"
#include "corelib/base/vectorized.h"

namespace {

constexpr int kRampFrames = 256;

// Called with constants for mono and stereo, so that the compiler can use wide registers for the loops.
inline void Multiply(int32_t* samples, const int32_t* gains, int frames, int stride, int width) {
    for (int i = 0; i < frames; i++)
        for (int channel = 0; channel < width; channel++)
            samples[i * stride + channel] = MultiplyGain(samples[i * stride + channel], gains[i]);
}

// Applies a part of a ramp. The gain is `from` at `offset` 0, and changes by `step` for each frame.
L_VECTORIZED void MultiplyRamp(int32_t* samples, int frames, int stride, int width, double from, double step,
                               double offset) {
    int32_t gains[kRampFrames];
    // Each gain is computed from the start of the ramp, so rounding errors don't add up over runs
    // and blocks.
    for (int i = 0; i < frames; i++) gains[i] = int32_t(from + step * (offset + i));
    if (stride == 1)
        Multiply(samples, gains, frames, 1, 1);
    else if (stride == 2 && width == 2)
        Multiply(samples, gains, frames, 2, 2);
    else
        Multiply(samples, gains, frames, stride, width);
}

}  // namespace

void LGainCurve::Apply(int32_t* samples, int64_t frames, int stride, int width, int64_t start) const {
    if (points_.empty()) return;
    // Finds the first point after `start`, so that at a jump the last of the points with equal
    // frames counts. It also keeps `count` and the divisor of `step` above 0.
    auto next = std::ranges::upper_bound(points_, start, {}, &Point::frame);
    while (frames > 0) {
        while (next != points_.end() && next->frame <= start) ++next;
        const Point& from = next == points_.begin() ? *next : next[-1];
        const Point& to = next == points_.end() ? from : *next;
        const int64_t count = next == points_.end() ? frames : std::min(frames, next->frame - start);
        // From gain 0 at frame 0 to gain 1000 at frame 500 the step is 2, so a block starting at
        // frame 100 begins with 200.
        const double step = from.gain == to.gain ? 0 : (double(to.gain) - from.gain) / double(to.frame - from.frame);
        if (step != 0 || from.gain != kUnityGain) {
            for (int64_t i = 0; i < count; i += kRampFrames) {
                MultiplyRamp(samples + i * stride, int(std::min<int64_t>(kRampFrames, count - i)), stride, width,
                             from.gain, step, double(start + i - from.frame));
            }
        }
        samples += count * stride;
        start += count;
        frames -= count;
    }
}

int32_t LGainCurve::Loudest() const {
    int32_t loudest = 0;
    for (const Point& point : points_) loudest = std::max(loudest, point.gain);
    return loudest;
}
