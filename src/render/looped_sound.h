// Repeats a part of a sound without gaps. Positions count on through all repetitions.
#pragma once

#include "audio/core/source.h"

class MVLoopedSound : public LSoundSourceFilter {
public:
    // Plays up to `end`, then again and again from `start` to `end`. The frames may be fractions, so that rounding
    // errors don't add up.
    MVLoopedSound(const LSoundSource& sound, double start, double end);

    void SetEnd(double end);      // call it before reading; without a loop the sound ends there
    void SetLooping(bool loops);  // false: the current repetition is the last one

    void Read(int32_t* samples, int64_t frames) override;
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return length_; }
    void SetPosition(int64_t frame) override;

private:
    int64_t GetEndOf(int64_t pass) const;  // pass 0 is the first one
    int64_t FindPass() const;              // the repetition that contains the position

    const double start_;
    double end_;
    int64_t position_ = 0, length_;
    bool isPlaced_ = false;  // the input is at the matching position
};
