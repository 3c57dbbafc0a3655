// Files of plain samples and of simple codecs, judged by sox and ffmpeg.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include <gtest/gtest.h>

#include "audio/files/headerless.h"
#include "audio/files/open.h"
#include "audio/files/wave.h"
#include "audio/files/wave_codecs.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"

namespace {

constexpr int64_t kFrames = 30001;

std::string MakeWave(int channels) {
    std::string path = JoinPath(ScratchFolder(), "sound.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, 8000, channels, 16);
    writer->Write(Tone(440, kFrames, 8000, channels).data(), kFrames);
    EXPECT_TRUE(writer->Finish());
    return path;
}

// As another program decodes it: what stands behind its options, in 32 bits.
Samples Judge(const std::string& command) {
    const std::string bytes = RunTool(command);
    Samples samples(bytes.size() / 4);
    std::memcpy(samples.data(), bytes.data(), samples.size() * 4);
    for (int32_t& sample : samples) sample = int32_t(std::min<int64_t>((int64_t{sample} + 2048) >> 12, 524287));
    return samples;
}
Samples SoxDecodes(const std::string& path) {
    return Judge("sox -V1 " + path + " -t raw -e signed-integer -b 32 -L -");
}

// 1 when both have the same shape, whatever their loudness.
double Likeness(const Samples& a, const Samples& b) {
    double ab = 0, aa = 0, bb = 0;
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++) {
        ab += double(a[i]) * b[i];
        aa += double(a[i]) * a[i];
        bb += double(b[i]) * b[i];
    }
    return ab / std::sqrt(aa * bb);
}

TEST(SoundFiles, OfPlainSamples) {
    const struct {
        const char* name;
        const char* options;
        int32_t tolerance;
    } cases[] = {
        {"a.aiff", "-b 8", 0},
        {"a.aif", "-b 16", 0},
        {"a.aiff", "-b 24", 0},
        {"a.wav", "-B -b 16", 0},
        {"a.wav", "-B -e float -b 32", 8},
        {"a.aiff", "-b 32", 1},
        {"a.aifc", "-b 16", 0},
        {"a.au", "-e mu-law", 0},
        {"a.au", "-e a-law", 0},
        {"a.au", "-e signed -b 8", 0},
        {"a.au", "-e signed -b 16", 0},
    };
    const std::string wave = MakeWave(2);
    for (const auto& [name, options, tolerance] : cases) {
        const std::string path = JoinPath(GetParentFolder(wave), name);
        RunTool("sox -D " + wave + " " + options + " " + path);
        const LSoundSource source = OpenSoundFile(path);
        ASSERT_TRUE(source->IsUsable()) << name << options;
        EXPECT_EQ(source->GetSampleRate(), 8000);
        EXPECT_EQ(source->GetLength(), kFrames) << name << options;
        const Samples samples = ReadSamples(source, kFrames), expected = SoxDecodes(path);
        ASSERT_EQ(samples.size(), expected.size());
        int32_t largest = 0;
        for (size_t i = 0; i < samples.size(); i++) largest = std::max(largest, std::abs(samples[i] - expected[i]));
        EXPECT_LE(largest, tolerance) << name << options;
    }
}

TEST(SoundFiles, OfSimpleCodecs) {
    const struct {
        const char* name;
        const char* options;
        double likeness;
    } cases[] = {{"ima.wav", "-e ima-adpcm", 1}, {"gsm.wav", "-e gsm", 0.99}, {"a.gsm", "", 0.99}, {"a.vox", "", 0.99}};
    const std::string wave = MakeWave(1);
    for (const auto& [name, options, likeness] : cases) {
        const std::string path = JoinPath(GetParentFolder(wave), name);
        RunTool("sox -D " + wave + " " + options + " " + path);
        const LSoundSource source = OpenSoundFile(path);
        ASSERT_TRUE(source->IsUsable()) << name;
        const Samples expected = SoxDecodes(path);
        EXPECT_NEAR(double(source->GetLength()), double(expected.size()), 320) << name;
        EXPECT_GE(Likeness(ReadSamples(source, kFrames), expected), likeness - 1e-9) << name;
        ExpectSteadySource([&] { return OpenSoundFile(path); });
    }
}

TEST(SoundFiles, WithoutAHead) {
    const std::string path = JoinPath(ScratchFolder(), "a.raw");
    ASSERT_TRUE(WriteWholeFile(path, std::string("\1\0\2\0\3\0\4\0", 8)));
    EXPECT_EQ(ReadSamples(OpenSoundFile(path), 4), (Samples{16, 32, 48, 64}));

    LRawAudioSettings settings;
    settings.sampleRate = 22050;
    settings.channels = 2;
    settings.codec = LRawAudioSettings::Int16Big;
    settings.matchSourceChannels = true;
    WriteRawAudioSettings(LRawAudioKind::Raw, settings);
    EXPECT_TRUE(ReadRawAudioSettings(LRawAudioKind::Raw) == settings);
    const LSoundSource source = OpenSoundFile(path);
    EXPECT_EQ(source->GetSampleRate(), 22050);
    EXPECT_EQ(source->GetLength(), 2);
    EXPECT_EQ(ReadSamples(source, 1), (Samples{4096, 8192}));
    DeleteSettingSection("RawAudio");
    EXPECT_EQ(ReadRawAudioSettings(LRawAudioKind::Vox).sampleRate, 8000);
}

TEST(SoundFiles, DamagedHeads) {
    const std::string aiff(
        "FORM\0\0\0\x30"
        "AIFFCOMM\0\0\0\x12\0\1\0\0\0\1\0\x10\x40\x0E\xAC\x44\0\0\0\0\0\0"
        "SSND\0\0\0\x0A\0\0\0\0\0\0\0\0\x12\x34",
        56);
    const std::string au(".snd\0\0\0\x18\0\0\0\2\0\0\0\3\0\0\x1F\x40\0\0\0\1\x12\x34", 26);
    const auto with = [](std::string file, size_t at, std::string_view bytes) {
        return file.replace(at, bytes.size(), bytes);
    };
    const struct {
        const char* what;
        const char* name;
        std::string file;
        LSoundStatus status;
    } cases[] = {
        {"whole", "a.aiff", aiff, LSoundStatus::Working},
        {"a huge rate", "a.aiff", with(aiff, 28, "\x7F\xFE"), LSoundStatus::Malformed},
        {"a tiny rate", "a.aiff", with(aiff, 28, {"\0\1", 2}), LSoundStatus::Malformed},
        {"no channels", "a.aiff", with(aiff, 20, {"\0\0", 2}), LSoundStatus::Malformed},
        {"12 bits", "a.aiff", with(aiff, 26, {"\0\x0C", 2}), LSoundStatus::UnknownCompression},
        {"sound behind the end", "a.aiff", with(aiff, 46, "\x7F"), LSoundStatus::Malformed},
        {"cut", "a.aiff", aiff.substr(0, 30), LSoundStatus::Malformed},
        {"whole", "a.au", au, LSoundStatus::Working},
        {"32 bits", "a.au", with(au, 15, "\5"), LSoundStatus::UnknownEncoding},
        {"too many channels", "a.au", with(au, 20, "\x80"), LSoundStatus::Malformed},
        {"sound before the head", "a.au", with(au, 7, {"\0", 1}), LSoundStatus::Malformed},
    };
    const std::string folder = ScratchFolder();
    for (const auto& [what, name, file, status] : cases) {
        const std::string path = JoinPath(folder, name);
        ASSERT_TRUE(WriteWholeFile(path, file));
        const LSoundSource source = OpenSoundFile(path);
        EXPECT_EQ(source->GetStatus(), status) << name << ": " << what;
        if (source->IsUsable()) EXPECT_EQ(ReadSamples(source, 2), (Samples{0x12340, 0})) << name;
    }
}

TEST(SoundFiles, NamesOfWaveCodecs) {
    const std::string wave = MakeWave(1), gsm = JoinPath(GetParentFolder(wave), "gsm.wav");
    RunTool("sox " + wave + " -e gsm " + gsm);
    EXPECT_EQ(GetWaveCodecName(gsm), "Microsoft GSM 6.10");
    std::string bytes = *ReadWholeFile(wave);
    bytes.replace(20, 2, "\x77\x77");
    ASSERT_TRUE(WriteWholeFile(wave, bytes));
    EXPECT_EQ(GetWaveCodecName(wave), kUnknownWaveCodec);
    EXPECT_EQ(GetWaveCodecName("/nowhere"), kUnknownWaveCodec);
}

}  // namespace
