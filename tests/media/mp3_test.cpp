/*
 * Writes half a second of sound with one click through the MP3 writer and decodes it with ffmpeg,
 * to check that neither the length nor the click has moved. Other tests check that a writer that
 * is dropped, runs out of space or gets bad arguments leaves an existing file as it was, and that
 * encoder settings survive storing and loading. Interleaved samples go to Write, and the file
 * counts as done once Finish has returned true.
 */
#include <algorithm>
#include <cmath>
#include <span>

#include <gtest/gtest.h>

#include "audio/core/source.h"
#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "media/mp3_writer.h"
#include "tests/support/scratch.h"

namespace {

// Half a second with a click in the middle.
std::vector<int32_t> Click(int rate, int channels) {
    // Dividing before multiplying by the channels keeps whole frames: 22050 Hz in stereo gives
    // 11025 * 2 = 22050 samples, with the click in frames 5512 to 5531.
    std::vector<int32_t> samples(static_cast<size_t>(rate / 2 * channels));
    std::fill_n(samples.begin() + rate / 4 * channels, 20 * channels, kPeak16Bit);
    return samples;
}

}  // namespace

TEST(Mp3, LengthAndClickAreExact) {
    for (const int rate : {48000, 44100, 22050, 8000}) {
        for (const int channels : {1, 2}) {
            for (const bool constant : {true, false}) {
                SCOPED_TRACE(std::to_string(rate) + " " + std::to_string(channels) + (constant ? " CBR" : " VBR"));
                const std::string path = ScratchFolder() + "/sound.mp3";
                const LSoundWriterRef writer = OpenMp3FileWriter(path, {.constantBitrate = constant}, rate, channels);
                const std::vector<int32_t> samples = Click(rate, channels);
                writer->Write(samples.data(), rate / 2);
                ASSERT_TRUE(writer->Finish());
                EXPECT_EQ(writer->GetFramesWritten(), rate / 2);

                const std::string bytes = RunTool("ffmpeg -v error -i " + path + " -f f32le -");
                const std::span<const float> read(reinterpret_cast<const float*>(bytes.data()), bytes.size() / 4);
                ASSERT_EQ(read.size(), samples.size()) << "all channels, and nothing of the encoder's own silence";
                const auto loudest = std::ranges::max_element(read, {}, [](float s) { return std::abs(s); });
                // The index counts the samples of all channels, so it is divided to get a frame.
                // The click covers 20 frames from rate / 4 and has its middle 10 later; 12 allows
                // about 2 frames of blur on both sides.
                EXPECT_NEAR((loudest - read.begin()) / channels, rate / 4 + 10, 12);
            }
        }
    }
}

TEST(Mp3, FailuresKeepTheOlderFile) {
    const std::string path = ScratchFolder() + "/sound.mp3";
    ASSERT_TRUE(WriteWholeFile(path, "older"));
    const std::vector<int32_t> samples = Click(44100, 2);
    {
        // Goes out of scope without Finish, which must count as giving up.
        const LSoundWriterRef dropped = OpenMp3FileWriter(path, {}, 44100, 2);
        dropped->Write(samples.data(), 22050);
    }
    {
        const FullDisk full(2000);
        const LSoundWriterRef writer = OpenMp3FileWriter(path, {}, 44100, 2);
        writer->Write(samples.data(), 22050);
        EXPECT_FALSE(writer->Finish());
    }
    EXPECT_TRUE(OpenMp3FileWriter(path, {}, 44100, 3)->IsFailed());
    EXPECT_TRUE(OpenMp3FileWriter("/nowhere/sound.mp3", {}, 44100, 2)->IsFailed());
    EXPECT_EQ(ReadWholeFile(path), "older");
}

TEST(Mp3, Settings) {
    LMp3EncoderSettings settings;
    settings.Load();
    EXPECT_EQ(settings, LMp3EncoderSettings());
    WriteSetting("MP3Encoder", "ConstantBitRate", "0");
    WriteSetting("MP3Encoder", "ErrorProtection", "1");
    // The expected settings name no minimum, so this value must not show in the comparison.
    WriteSetting("MP3Encoder", "VBRMinBitRate", "8");
    WriteSetting("MP3Encoder", "VBRMaxBitRate", "192");
    settings.Load();
    const LMp3EncoderSettings stored = {.constantBitrate = false, .maxBitrate = 192, .errorProtection = true};
    EXPECT_EQ(settings, stored);
    // Has to undo the variable bitrate, the maximum and the error protection stored above, since
    // the expected result has the defaults there.
    WriteMp3EncoderSettings({.bitrate = 128, .channelMode = LMp3EncoderSettings::Mono});
    settings.Load();
    EXPECT_EQ(settings, (LMp3EncoderSettings{.bitrate = 128, .channelMode = LMp3EncoderSettings::Mono}));
}
