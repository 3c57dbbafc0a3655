/*
 * Checks the sources that are built from other sources: a sequence with gaps, a stereo sound made
 * of two sides, and a crossfade. Small inputs give sample values that can be worked out by hand,
 * and the last test reads long noise in different ways to compare the results.
 */
#include "audio/core/combine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/audio/sounds.h"

namespace {

using testing::Each;
using testing::ElementsAre;

TEST(SoundSequence, SoundsAndGapsInARow) {
    const std::vector<LSoundSequenceEntry> entries = {
        {MakeSound(Samples(1000, 1))}, {{}, 500}, {MakeSound(Samples(48000, 2), 48000)}, {MakeSound({3, 3}, 44100, 2)}};
    const LSoundSource sequence = MakeSoundSequence(entries, 44100, 1);
    // The gap is in milliseconds: 500 of them are 22050 frames. The third sound lasts one second
    // and so becomes 44100 frames, and the two samples of the last one are a single stereo frame.
    EXPECT_EQ(sequence->GetLength(), 1000 + 22050 + 44100 + 1);
    EXPECT_THAT(ReadSamples(sequence, 1000, 300), Each(1));
    EXPECT_THAT(ReadSamples(sequence, 22050), Each(0));
    sequence->SetPosition(1000 + 22050 + 44100);
    EXPECT_THAT(ReadSamples(sequence, 3), ElementsAre(6, 0, 0));
    // Positions before the start are allowed and read as silence.
    sequence->SetPosition(-2);
    EXPECT_THAT(ReadSamples(sequence, 4), ElementsAre(0, 0, 1, 1));
}

TEST(StereoSound, IsAsLongAsTheLongerSide) {
    const LSoundSource stereo = MakeStereoSound(MakeSound({1, 2}, 44100, 2), MakeSound({5, 6, 7}));
    EXPECT_EQ(stereo->GetLength(), 3);
    // The left side is mixed to mono, 1 + 2 = 3, and filled up with zeros once it has ended.
    EXPECT_THAT(ReadSamples(stereo, 4), ElementsAre(3, 5, 0, 6, 0, 7, 0, 0));

    const LSoundSource right = MakeStereoSound({}, MakeSound({5, 6}, 48000));
    EXPECT_EQ(right->GetSampleRate(), 48000);
    EXPECT_THAT(ReadSamples(right, 2), ElementsAre(0, 5, 0, 6));
    EXPECT_FALSE(MakeStereoSound({}, {})->IsUsable());
}

TEST(Crossfade, FadesInFromTheOtherSoundAndOutIntoItsEnd) {
    const LSoundCrossfadeEffect effect(MakeSound({100, 200, 300, 400, 500, 600}), 4);
    const LSoundSource faded = effect.Apply(MakeSound(Samples(20, 1000)));
    // The weight of the sound grows by a quarter per frame: 0.25 * 1000 + 0.75 * 200 = 400. The
    // fade-out uses the last four samples of the other sound, so the final frame is 0.25 * 1000 +
    // 0.75 * 600 = 700.
    EXPECT_THAT(ReadSamples(faded, 6), ElementsAre(100, 400, 650, 850, 1000, 1000));
    EXPECT_THAT(ReadSamples(faded, 12),
                ElementsAre(1000, 1000, 1000, 1000, 1000, 1000, 1000, 1000, 1000, 1000, 1000, 850));
    EXPECT_THAT(ReadSamples(faded, 4), ElementsAre(750, 700, 0, 0));
}

TEST(CombinedSounds, NeitherBlocksNorSeeksChangeTheSamples) {
    // Different seeds make the parts distinguishable, so a sample taken from the wrong one shows.
    const auto noise = [](int seed, int64_t frames) { return MakeSound(Noise(frames, 2, 200000, seed), 44100, 2); };
    ExpectSteadySource([&] { return MakeSoundSequence({{noise(1, 9000)}, {{}, 20}, {noise(2, 13000)}}, 44100, 2); });
    ExpectSteadySource([&] { return MakeStereoSound(noise(1, 25000), noise(2, 25000)); });
    ExpectSteadySource([&] { return LSoundCrossfadeEffect(noise(1, 25000), 9000).Apply(noise(2, 25000)); });
}

}  // namespace
