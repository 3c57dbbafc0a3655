/*
 * Captures from a device whose clock moves only when the test advances it, which makes the number
 * of waiting frames exact at each step.
 */
#include "audio/record/capture_source.h"

#include <gtest/gtest.h>

#include "tests/audio/sounds.h"

TEST(CaptureSoundSource, GivesWhatTheDeviceHears) {
    constexpr int kRate = 44100;
    platform::setAudioClock({.manual = true});
    const auto voice = MakeCounted<LCaptureSoundSource>(ParseRecordDevice("clock-line", 0), kRate, 2);
    ASSERT_TRUE(voice->IsUsable() && voice->IsGrowing());
    Samples heard;
    for (int i = 0; i < 30; i++) {  // six seconds: one and a half times the ring buffer
        platform::advanceAudio(kRate / 5);
        EXPECT_EQ(voice->GetLength() - voice->GetPosition(), kRate / 5);
        // 8820 frames in blocks of 1000 end with a short block of 820.
        const Samples part = ReadSamples(voice, kRate / 5, 1000);
        heard.insert(heard.end(), part.begin(), part.end());
    }
    EXPECT_NEAR(ToneLevel(heard, 441, kRate, 2, 0), kFullScale / 2, 100);
    EXPECT_NEAR(ToneLevel(heard, 882, kRate, 2, 1), kFullScale / 2, 100);

    // Ten seconds pass, but the distance to the reader stays at the four seconds that the buffer
    // holds.
    platform::advanceAudio(10 * kRate);
    EXPECT_EQ(voice->GetLength() - voice->GetPosition(), 4 * kRate) << "nobody reads";
    voice->Stop();
    EXPECT_FALSE(voice->IsGrowing());
    platform::setAudioClock({.unplugged = true});
    EXPECT_FALSE(MakeCounted<LCaptureSoundSource>(GetDefaultInputDevice(), kRate, 2)->IsUsable());
    // The clock setting outlives the test, so the default is put back.
    platform::setAudioClock({});
}
