/*
 * Checks MVLoopedSound against a source whose samples are its own frame numbers, so that a sample
 * tells which source frame was played. One test follows a short loop with and without repetition,
 * the other looks at the seams of a repetition of fractional length.
 */
#include "render/looped_sound.h"

#include <cmath>
#include <vector>

#include <gtest/gtest.h>

namespace {

class CountingSound : public LSoundSourceBase {
public:
    CountingSound() : LSoundSourceBase(44100, 1, kUnknownPeak) {}
    void Read(int32_t* samples, int64_t frames) override {
        while (frames-- > 0) *samples++ = static_cast<int32_t>(position_++);
    }
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return 1'000'000; }
    void SetPosition(int64_t frame) override { position_ = frame; }

private:
    int64_t position_ = 0;
};

std::vector<int32_t> Read(MVLoopedSound& sound, int64_t frames) {
    std::vector<int32_t> samples(static_cast<size_t>(frames));
    sound.Read(samples.data(), frames);
    return samples;
}

TEST(LoopedSoundTest, GoesBackAtTheEnd) {
    MVLoopedSound sound(MakeCounted<CountingSound>(), 2, 5);
    EXPECT_EQ(Read(sound, 7), (std::vector{0, 1, 2, 3, 4, 0, 0})) << "once, and then silence";
    sound.SetPosition(1);
    sound.SetLooping(true);
    // Plays from frame 1 up to the end at 5, then 2, 3, 4 over and over. The position counts on to
    // 1 + 9 = 10 instead of going back.
    EXPECT_EQ(Read(sound, 9), (std::vector{1, 2, 3, 4, 2, 3, 4, 2, 3}));
    EXPECT_EQ(sound.GetPosition(), 10);
    sound.SetPosition(6);
    EXPECT_EQ(Read(sound, 3), (std::vector{3, 4, 2}));
    sound.SetLooping(false);
    EXPECT_EQ(Read(sound, 3), (std::vector{3, 4, 0}));
}

// If a repetition isn't a whole number of frames long, the sound must still keep time with the video.
TEST(LoopedSoundTest, KeepsTimeThroughManyRepetitions) {
    const double length = 1470.3;
    MVLoopedSound sound(MakeCounted<CountingSound>(), 0, length);
    sound.SetLooping(true);
    for (const int pass : {1, 7, 9'999, 1'000'000}) {
        // Pass 7 ends at 7 x 1470.3 = 10,292.1, so reading starts at 10,291, one frame before the
        // seam. Repeating 1470 whole frames would be two frames off by then.
        sound.SetPosition(std::llround(pass * length) - 1);
        const std::vector<int32_t> seam = Read(sound, 3);
        EXPECT_GE(seam[0], 1469);
        EXPECT_EQ(seam[1], 0);
        EXPECT_EQ(seam[2], 1);
    }
}

}  // namespace
