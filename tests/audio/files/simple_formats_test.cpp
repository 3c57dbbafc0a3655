// Uncompressed files and simple codecs, compared with sox and ffmpeg.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include <gtest/gtest.h>

#include "audio/core/samples.h"
#include "audio/files/headerless.h"
#include "audio/files/open.h"
#include "audio/files/wave.h"
#include "audio/files/wave_codecs.h"
#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"

namespace {

constexpr int64_t kFrames = 30001;

// Writes a 440 Hz tone of 16 bits at 8000 Hz and returns the path. Tests put their converted files
// into the same folder.
std::string MakeWave(int channels) {
    std::string path = JoinPath(ScratchFolder(), "sound.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, 8000, channels, 16);
    // The temporary samples live until the end of this statement, so their pointer is valid during
    // Write.
    writer->Write(Tone(440, kFrames, 8000, channels).data(), kFrames);
    EXPECT_TRUE(writer->Finish());
    return path;
}

// Samples of 32 bits that another program has decoded; its options come first.
Samples Judge(const std::string& command) {
    const std::string bytes = RunTool(command);
    // An incomplete sample at the end is dropped. No output gives no samples, which the
    // comparisons then notice.
    Samples samples(bytes.size() / 4);
    std::memcpy(samples.data(), bytes.data(), samples.size() * 4);
    // Rounds 32 bits to the 20-bit scale. The sum needs 64 bits, as 2147483647 + 2048 overflows an
    // int32_t; it gives 524288 and is then held at 524287.
    for (int32_t& sample : samples) sample = int32_t(std::min<int64_t>((int64_t{sample} + 2048) >> 12, 524287));
    return samples;
}
// The raw output is signed, 32 bits wide and little-endian, which is what Judge copies straight
// into its samples.
Samples SoxDecodes(const std::string& path) {
    return Judge("sox -V1 " + path + " -t raw -e signed-integer -b 32 -L -");
}

// The correlation of two sounds: 1 if they have the same shape, whatever their loudness.
double Likeness(const Samples& a, const Samples& b) {
    double ab = 0, aa = 0, bb = 0;
    // Compares as far as the shorter sound goes, so lengths need a check of their own. If one
    // sound is silent or empty, the result is 0 / 0, which is not a number and fails EXPECT_GE.
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++) {
        ab += double(a[i]) * b[i];
        aa += double(a[i]) * a[i];
        bb += double(b[i]) * b[i];
    }
    return ab / std::sqrt(aa * bb);
}

TEST(SoundFiles, OfPlainSamples) {
    // The tolerance is in steps of the 20-bit scale, so 8 is half a step of a 16-bit sample.
    const struct {
        const char* name;
        const char* options;
        int32_t tolerance;
    } cases[] = {
        {"a.aiff", "-b 8", 0},    {"a.aif", "-b 16", 0},         {"a.aiff", "-b 24", 0},
        {"a.wav", "-B -b 16", 0}, {"a.wav", "-B -b 24", 0},      {"a.wav", "-B -e float -b 32", 8},
        {"a.aiff", "-b 32", 1},   {"a.aifc", "-b 16", 0},        {"a.au", "-e mu-law", 0},
        {"a.au", "-e a-law", 0},  {"a.au", "-e signed -b 8", 0}, {"a.au", "-e signed -b 16", 0},
    };
    const std::string wave = MakeWave(2);
    for (const auto& [name, options, tolerance] : cases) {
        const std::string path = JoinPath(GetParentFolder(wave), name);
        // The option -D turns dither off; otherwise sox could add random noise while converting.
        RunTool("sox -D " + wave + " " + options + " " + path);
        const LSoundSource source = OpenSoundFile(path);
        ASSERT_TRUE(source->IsUsable()) << name << options;
        EXPECT_EQ(source->GetSampleRate(), 8000);
        EXPECT_EQ(source->GetLength(), kFrames) << name << options;
        // Both programs decode the same converted file, so what the conversion itself lost doesn't
        // count as a difference.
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
        // The length may differ by 320 samples, which is one block of GSM in a wave file.
        EXPECT_NEAR(double(source->GetLength()), double(expected.size()), 320) << name;
        const Samples samples = ReadSamples(source, kFrames);
        // The 1e-9 leaves room for rounding in the sums and the root, as a likeness of exactly 1
        // may come out slightly lower.
        EXPECT_GE(Likeness(samples, expected), likeness - 1e-9) << name;
        // Likeness ignores loudness, so a sound decoded at half its level would pass it. The ratio
        // of the peaks catches that.
        const auto loudest = [](const Samples& all) { return double(GetSamplePeak(all.data(), std::ssize(all), 1)); };
        EXPECT_NEAR(loudest(samples) / loudest(expected), 1, 0.1) << name;
        ExpectSteadySource([&] { return OpenSoundFile(path); });
    }
}

TEST(SoundFiles, WithoutAHead) {
    const std::string folder = ScratchFolder(), first = JoinPath(folder, "a.raw"), second = JoinPath(folder, "b.snd");
    for (const std::string& path : {first, second})
        ASSERT_TRUE(WriteWholeFile(path, std::string("\1\0\2\0\3\0\4\0", 8)));
    // Before settings are stored, the bytes are taken as 16-bit little-endian mono: 1, 2, 3, 4,
    // times 16.
    EXPECT_EQ(ReadSamples(OpenSoundFile(first), 4), (Samples{16, 32, 48, 64}));

    LRawAudioSettings settings;
    settings.sampleRate = 22050;
    settings.channels = 2;
    settings.codec = LRawAudioSettings::Int16Big;
    settings.matchSourceChannels = true;
    WriteRawAudioSettings(LRawAudioKind::Raw, first, settings);
    EXPECT_TRUE(ReadRawAudioSettings(LRawAudioKind::Raw, first) == settings);
    // Nothing was stored for the second file yet, so it gets the settings stored last.
    EXPECT_TRUE(ReadRawAudioSettings(LRawAudioKind::Raw, second) == settings) << "proposed for the next file";
    // From here on the two files have different settings. The first is opened after this, which
    // shows that it keeps its own.
    WriteRawAudioSettings(LRawAudioKind::Raw, second, {.codec = LRawAudioSettings::UInt8});
    const LSoundSource source = OpenSoundFile(first);
    EXPECT_EQ(source->GetSampleRate(), 22050);
    EXPECT_EQ(source->GetLength(), 2);
    // The same bytes, now big-endian, are 0x0100 and 0x0200, or 256 and 512, times 16. As stereo,
    // the 8 bytes make 2 frames.
    EXPECT_EQ(ReadSamples(source, 1), (Samples{4096, 8192}));
    EXPECT_EQ(OpenSoundFile(second)->GetLength(), 8);
    // With the stored settings gone, a Vox file is back at 8000 Hz.
    DeleteSettingSection("RawAudio");
    EXPECT_EQ(ReadRawAudioSettings(LRawAudioKind::Vox, first).sampleRate, 8000);
}

TEST(SoundFiles, DamagedHeads) {
    // COMM holds the channels at 20, the count of frames at 22, the bits at 26 and the rate at 28,
    // here 44100 as an 80-bit float. SSND has its offset at 46 and the sound at 54. The literal is
    // broken after \x30 because the A of AIFF would be read as another hexadecimal digit.
    const std::string aiff(
        "FORM\0\0\0\x30"
        "AIFFCOMM\0\0\0\x12\0\1\0\0\0\1\0\x10\x40\x0E\xAC\x44\0\0\0\0\0\0"
        "SSND\0\0\0\x0A\0\0\0\0\0\0\0\0\x12\x34",
        56);
    // Big-endian numbers: the start of the sound at 4, its size at 8, the encoding at 12, the rate
    // 8000 at 16 and the channels at 20.
    const std::string au(".snd\0\0\0\x18\0\0\0\2\0\0\0\3\0\0\x1F\x40\0\0\0\1\x12\x34", 26);
    // Overwrites bytes without moving the rest, so the offsets stay right. Bytes that contain a
    // zero need their length given, since a plain literal would end there.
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
        {"no size", "a.au", with(au, 11, {"\0", 1}), LSoundStatus::Working},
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
        // 0x1234 times 16 is 0x12340. The files hold one sample, and the second one asked for lies
        // behind the end and reads as 0.
        if (source->IsUsable()) EXPECT_EQ(ReadSamples(source, 2), (Samples{0x12340, 0})) << name;
    }
}

TEST(SoundFiles, NamesOfWaveCodecs) {
    const std::string wave = MakeWave(1), gsm = JoinPath(GetParentFolder(wave), "gsm.wav");
    RunTool("sox " + wave + " -e gsm " + gsm);
    EXPECT_EQ(GetWaveCodecName(gsm), "Microsoft GSM 6.10");
    std::string bytes = *ReadWholeFile(wave);
    // The format tag is at byte 20, after 12 bytes of RIFF head and the 8 bytes that start the
    // first chunk. A tag without a known name and a file that can't be read give the same answer.
    bytes.replace(20, 2, "\x77\x77");
    ASSERT_TRUE(WriteWholeFile(wave, bytes));
    EXPECT_EQ(GetWaveCodecName(wave), kUnknownWaveCodec);
    EXPECT_EQ(GetWaveCodecName("/nowhere"), kUnknownWaveCodec);
}

// Chunks of a Creative Voice file.
std::string VocBlock(int type, const std::string& contents) {
    std::string block(1, char(type));
    AppendLittle(block, uint32_t(contents.size()), 3);
    return block + contents;
}

TEST(SoundFiles, CreativeVoice) {
    // The bytes after the text are the size of the head, 26, the version 0x010A and its check
    // number 0x1129, which is 0x1234 plus the inverted version.
    const std::string head("Creative Voice File\x1A\x1A\0\x0A\1\x29\x11", 26);
    // The byte 0x9C gives the rate, 1000000 / (256 - 156) = 10000 Hz, and the 0 after it means
    // plain 8-bit samples.
    const std::string sound = VocBlock(1, std::string("\x9C\0\x80\x81\x82", 5));
    // Block 6 holds the number of repeats, so 1 plays the sound twice; block 7 ends the repeated
    // part. In the silence block the stored count is one less than its length, so 1 gives two
    // zeros.
    const std::string twice = VocBlock(6, std::string("\1\0", 2)), once = VocBlock(7, "x");
    // Unsigned bytes on the 20-bit scale: 0x80 is 0 and 0x81 is 4096.
    const auto value = [](int byte) { return byte * 4096 - 524288; };
    const Samples three = {value(0x80), value(0x81), value(0x82)};
    // For 4 bits, the first byte 0x80 is a sample and 0x35 0x8D are the changes 3, 5, -0 and -5,
    // leading to 0x83, 0x88, 0x88 and 0x83. For 3 bits, a byte holds codes of 3, 3 and 2 bits:
    // 0x48 is 2, 2, 0 and 0x6C is 3, 3, 0. The first 3 adds 3 and doubles the step, so the second
    // adds 6, from 0x87 to 0x8D.
    const struct {
        const char* what;
        std::string blocks;
        LSoundStatus status;
        Samples samples;
    } cases[] = {
        {"one block", sound, LSoundStatus::Working, three},
        {"silence between repeated sound",
         twice + sound + once + VocBlock(3, std::string("\1\0\x9C", 3)) + sound,
         LSoundStatus::Working,
         {three[0], three[1], three[2], three[0], three[1], three[2], 0, 0, three[0], three[1], three[2]}},
        {"4 bits",
         VocBlock(1, std::string("\x9C\1\x80\x35\x8D", 5)),
         LSoundStatus::Working,
         {value(0x80), value(0x83), value(0x88), value(0x88), value(0x83)}},
        {"3 bits: only the greatest change enlarges the next one",
         VocBlock(1, std::string("\x9C\2\x80\x48\x6C", 5)),
         LSoundStatus::Working,
         {value(0x80), value(0x82), value(0x84), value(0x84), value(0x87), value(0x8D), value(0x8D)}},
        {"4 bits for 16",
         VocBlock(9, std::string("\x40\x1F\0\0\x10\1\0\x20\0\0\0\0\x08\x70", 14)),
         LSoundStatus::Working,
         {63 * 16, -1 * 16, 957 * 16, 1102 * 16}},
        {"no channels",
         VocBlock(9, std::string("\x40\x1F\0\0\x08\0\0\0\0\0\0\0\x80", 13)),
         LSoundStatus::Malformed,
         {}},
        {"shorter than its head", VocBlock(9, "123"), LSoundStatus::Malformed, {}},
        {"nothing", "", LSoundStatus::Malformed, {}},
    };
    const std::string path = JoinPath(ScratchFolder(), "a.voc");
    for (const auto& [what, blocks, status, samples] : cases) {
        // The zero byte at the end is the block type that closes the file.
        ASSERT_TRUE(WriteWholeFile(path, head + blocks + std::string(1, '\0')));
        const LSoundSource source = OpenSoundFile(path);
        EXPECT_EQ(source->GetStatus(), status) << what;
        EXPECT_EQ(source->GetLength(), int64_t(samples.size())) << what;
        EXPECT_EQ(ReadSamples(source, int64_t(samples.size())), samples) << what;
    }
    std::string many;
    // Fifty valid blocks in a row: the file is refused for their number, not for damage.
    for (int i = 0; i < 50; i++) many += sound;
    ASSERT_TRUE(WriteWholeFile(path, head + many));
    EXPECT_EQ(OpenSoundFile(path)->GetStatus(), LSoundStatus::TooManyBlocks);
}

// One segment of a MOH file. Each group has eight prediction errors, stored with the given number of bits.
std::string MohSegment(int32_t count, const std::vector<std::pair<int, std::vector<int>>>& groups) {
    std::string bits;
    // Appends the width lowest bits of value, the highest first; a width of 0 appends nothing.
    const auto add = [&](int value, int width) {
        while (width-- > 0) bits += char('0' + (value >> width & 1));
    };
    for (const auto& [width, errors] : groups) {
        add(width, 4);
        // Errors are stored with half the range added, so they are not negative: with 4 bits, 3 is
        // written as 11.
        for (const int error : errors) add(error + (1 << width) / 2, width);
    }
    // Fills up to whole bytes, as the loop below reads 8 bits at a time.
    bits.resize((bits.size() + 7) / 8 * 8, '0');
    std::string segment(4, 0), data;
    // A negative count marks 16-bit samples, a positive one bytes.
    AppendLittle(segment, uint32_t(count), 4);
    segment.append(4, 0);
    uint8_t sum = 125;
    for (size_t i = 0; i < bits.size(); i += 8) {
        data += char(std::stoi(bits.substr(i, 8), nullptr, 2));
        // The check byte is 125 plus the data bytes, modulo 256. For the data 0x4B 0xDA it is 125
        // + 75 + 218 = 418, stored as 162.
        sum = uint8_t(sum + uint8_t(data.back()));
    }
    return segment + data + char(sum);
}

TEST(SoundFiles, Moh) {
    // There is no prediction for the first samples. Then a1 = 24 * 5 * 3 / (25 + 9 + 1) = 10, which predicts 0,
    // since 5 * 10 / 256 is rounded to 0.
    const std::string head = std::string(4, 0) + std::string("\2\0\0\0", 4) + std::string(14 + 2, 0);
    // The first segment has 3 samples, so its group stops after three errors. The second has 9: a
    // full group of 8, then one of width 0, whose error is 0 without taking bits.
    const std::string bytes = MohSegment(3, {{4, {3, 5, 2}}}),
                      words = MohSegment(-9, {{5, {3, 0, 0, 0, 0, 0, 0, 0}}, {0, {}}});
    const std::string path = JoinPath(ScratchFolder(), "a.moh");
    ASSERT_TRUE(WriteWholeFile(path, head + bytes + words));
    LSoundSource source = OpenSoundFile(path);
    EXPECT_EQ(source->GetSampleRate(), 11025);
    EXPECT_EQ(source->GetLength(), 12);
    // One step of a byte sample is 2048 here and one of a 16-bit sample 256. The second segment
    // starts without a prediction again, so its first error 3 is the sample itself.
    EXPECT_EQ(ReadSamples(source, 5), (Samples{3 * 2048, 5 * 2048, 2 * 2048, 3 * 256, 0}));
    ExpectSteadySource([&] { return OpenSoundFile(path); });

    std::string wrong = bytes;
    wrong.back()++;  // the check byte
    ASSERT_TRUE(WriteWholeFile(path, head + wrong + words));
    // The 3 samples before the wrong check byte still count, but the 9 of the next segment are
    // dropped.
    EXPECT_EQ(OpenSoundFile(path)->GetLength(), 3);
    ASSERT_TRUE(WriteWholeFile(path, head));
    EXPECT_EQ(OpenSoundFile(path)->GetStatus(), LSoundStatus::Malformed);
}

// Damaged files must have an end, and reading and seeking must be safe.
TEST(SoundFiles, SurviveDamage) {
    const std::pair<const char*, const char*> cases[] = {
        {"a.mp3", ""},  {"a.flac", ""}, {"a.voc", ""}, {"a.wav", "-c:a adpcm_ima_wav"}, {"a.wav", "-c:a libmp3lame"},
        {"a.aiff", ""}, {"a.au", ""},   {"a.wav", ""}, {"a.gsm", "-c:a libgsm"},
    };
    // An hour at 48000 Hz, far above the half second written below. A damaged length must not make
    // a sound seem endless.
    constexpr int64_t longest = int64_t{3600} * 48000;
    const std::string folder = ScratchFolder();
    for (const auto& [name, options] : cases) {
        const std::string path = JoinPath(folder, name);
        RunTool("ffmpeg -v error -y -f lavfi -i sine=duration=0.5:sample_rate=8000 " + std::string(options) + " " +
                path);
        TryDamaged(
            *ReadWholeFile(path),
            [&, file = name](const std::string& damaged) {
                ASSERT_TRUE(WriteWholeFile(path, damaged));
                const LSoundSource source = OpenSoundFile(path);
                const int64_t length = source->GetLength();
                ASSERT_LE(length, longest) << file;
                // For sounds shorter than 100 samples, unusable ones among them, length - 100 is
                // negative, so SetPosition must cope with that. Going to 0 last tests a step back
                // after reading near the end.
                for (const int64_t position : {length / 2, length - 100, int64_t{0}}) {
                    source->SetPosition(position);
                    ReadSamples(source, 5000);
                }
            },
            150);
    }
}

}  // namespace
