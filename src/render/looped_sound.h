// A part of a sound again and again, without a gap. Its frames are counted on, as if the repetitions were written one
// behind the other.
#pragma once

#include "audio/core/source.h"

class MVLoopedSound : public LSoundSourceFilter {
public:
    // Everything up to `end`, then from `start` to `end`. In frames, which needn't be whole: no rounding adds up.
    MVLoopedSound(const LSoundSource& sound, double start, double end);

    void SetEnd(double end);      // before it is read; it doesn't loop then
    void SetLooping(bool loops);  // false: it ends with the repetition that is being read

    void Read(int32_t* samples, int64_t frames) override;
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return length_; }
    void SetPosition(int64_t frame) override;

private:
    int64_t GetEndOf(int64_t pass) const;  // pass 0 is the first one
    int64_t FindPass() const;              // that the position lies in

    const double start_;
    double end_;
    int64_t position_ = 0, length_;
    bool isPlaced_ = false;  // the input stands where the position is
};
