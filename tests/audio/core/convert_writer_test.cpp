/*
 * Sends short sounds through a converting writer and looks at what reaches the target.
 * ConvertSoundWriter() replaces the reference it is given, so the tests keep a second one to the
 * MemoryWriter that collects the samples. Frames are counted at the caller's rate, while the
 * samples in memory are at the target's rate.
 */
#include "audio/core/convert_writer.h"

#include <cmath>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/audio/sounds.h"

namespace {

using testing::ElementsAre;

class MemoryWriter : public LSoundWriter {
public:
    using LSoundWriter::LSoundWriter;

    void Write(const int32_t* from, int64_t frames) override {
        samples.insert(samples.end(), from, from + frames * GetChannels());
        framesWritten_ += frames;
    }
    void Truncate(int64_t frames) override {
        framesWritten_ = frames;
        samples.resize(frames * GetChannels());
    }

    Samples samples;
};

Samples WriteThrough(const Samples& samples, int32_t rate, int channels, int32_t toRate, int toChannels) {
    const auto memory = MakeCounted<MemoryWriter>(toRate, toChannels);
    LSoundWriterRef writer = memory;
    ConvertSoundWriter(rate, channels, writer);
    const int64_t frames = int64_t(samples.size()) / channels;
    // Pieces of 999 frames carry the sound across several calls, the last one shorter: 8000 frames
    // end with a piece of 8.
    for (int64_t done = 0; done < frames; done += 999)
        writer->Write(samples.data() + done * channels, std::min<int64_t>(999, frames - done));
    EXPECT_EQ(writer->GetFramesWritten(), frames);
    EXPECT_TRUE(writer->Finish());
    return memory->samples;
}

TEST(ConvertSoundWriter, ChannelsAreSpreadOrMixed) {
    // (3 + 4) / 2 = 3.5 becomes 3 and -3.5 becomes -3, so the mean is rounded towards zero.
    EXPECT_THAT(WriteThrough({3, 4, -3, -4}, 8000, 2, 8000, 1), ElementsAre(3, -3));
    EXPECT_THAT(WriteThrough({7}, 8000, 1, 8000, 2), ElementsAre(7, 7));
    EXPECT_THAT(WriteThrough({1, 2}, 8000, 2, 8000, 4), ElementsAre(1, 2, 1, 2));
    // The first two channels are kept and the other four get the mean, 3 / 2 = 1.
    EXPECT_THAT(WriteThrough({1, 2}, 8000, 2, 8000, 6), ElementsAre(1, 2, 1, 1, 1, 1));

    // Six channels can't become two, whether or not the rate changes as well.
    for (const int rate : {8000, 44100}) {
        LSoundWriterRef writer = MakeCounted<MemoryWriter>(rate, 2);
        ConvertSoundWriter(8000, 6, writer);
        EXPECT_TRUE(writer->IsFailed());
    }
}

TEST(ConvertSoundWriter, AToneKeepsItsLengthAndStrength) {
    for (const int32_t in : {192000, 48000, 44100, 8000})
        for (const int32_t out : {48000, 44100, 8000, 4000}) {
            // One second goes in, so the number of mono samples that come out should equal the new
            // rate.
            const Samples written = WriteThrough(Tone(500, in, in, 2), in, 2, out, 1);
            EXPECT_NEAR(double(written.size()), out, 1) << in << " to " << out;
            EXPECT_NEAR(20 * std::log10(ToneLevel(written, 500, out) / 200000), 0, 0.2) << in << " to " << out;
        }
}

TEST(ConvertSoundWriter, WhatIsCutWasWrittenAtAnotherRate) {
    const auto memory = MakeCounted<MemoryWriter>(44100, 1);
    memory->Write(Samples(44100).data(), 44100);
    LSoundWriterRef writer = memory;
    ConvertSoundWriter(22050, 1, writer);
    EXPECT_EQ(writer->GetFramesWritten(), 22050);
    writer->Write(Samples(1000, 5000).data(), 1000);
    // 22050 + 500 frames for the caller are 44100 + 1000 in the target. The 100 frames after the
    // cut add 200 more.
    writer->Truncate(22050 + 500);
    EXPECT_EQ(memory->samples.size(), 44100u + 1000);
    writer->Write(Samples(100, 5000).data(), 100);
    EXPECT_TRUE(writer->Finish());
    EXPECT_EQ(memory->samples.size(), 44100u + 1200);
}

}  // namespace
