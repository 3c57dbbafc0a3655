// MP3 and FLAC files, compared with ffmpeg.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <random>

#include <gtest/gtest.h>

#include "audio/files/open.h"
#include "audio/files/wave.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"

namespace {

// Samples here have 20 bits, so one step of 16 bits is 2^4.
constexpr int kStep = 16;  // of 16 bits

// Tones, noise and clicks, so that encoders use all kinds of blocks.
std::string MakeWave(int sampleRate, int channels, int64_t frames) {
    // The parts add up to 220000 at most, well below the full scale of 2^19 = 524288, so nothing
    // is clipped.
    Samples samples = Noise(frames, channels, 20000);
    for (int channel = 0; channel < channels; channel++) {
        const Samples tone = Tone(300 + 200 * channel, frames, sampleRate, 1, 150000);
        for (int64_t i = 0; i < frames; i++) {
            // A click is 20 frames that alternate between the extremes, once in 5000 frames.
            const bool isClick = i % 5000 < 20;
            samples[size_t(i * channels + channel)] += isClick ? (i % 2 ? 200000 : -200000) : tone[size_t(i)];
        }
    }
    std::string path = JoinPath(ScratchFolder(), "sound.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, sampleRate, channels, 16);
    writer->Write(samples.data(), frames);
    EXPECT_TRUE(writer->Finish());
    return path;
}

std::string Encode(const std::string& wave, const std::string& name, const std::string& options) {
    // The result goes beside the wave, so it lives in the same scratch folder. The options stand
    // after the input and thus apply to the output.
    std::string path = JoinPath(GetParentFolder(wave), name);
    RunTool(FormatString("ffmpeg -v error -i %s %s %s", wave, options, path));
    return path;
}

// The file decoded by ffmpeg.
Samples Judge(const std::string& path) {
    // Raw samples of 32 bits on the standard output, with no header to skip.
    const std::string bytes = RunTool("ffmpeg -v error -i " + path + " -f s32le -");
    Samples samples(bytes.size() / 4);
    std::memcpy(samples.data(), bytes.data(), samples.size() * 4);
    // Brings 32 bits down to the 20 used here. The shift keeps the sign.
    for (int32_t& sample : samples) sample >>= 12;
    return samples;
}

int32_t LargestDifference(const Samples& a, const Samples& b) {
    int32_t largest = 0;
    // Compares the common part only, so callers must check the length themselves.
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++) largest = std::max(largest, std::abs(a[i] - b[i]));
    return largest;
}

TEST(Mp3, DecodesLikeOthers) {
    const struct {
        int sampleRate, channels;
        const char* options;
    } cases[] = {
        {44100, 2, "-b:a 96k"}, {48000, 2, "-q:a 5"},   {32000, 1, "-b:a 64k"}, {22050, 2, "-b:a 64k"},
        {16000, 1, "-b:a 48k"}, {11025, 2, "-b:a 64k"}, {12000, 1, "-b:a 48k"}, {8000, 1, "-b:a 32k"},
    };
    for (const auto& [sampleRate, channels, options] : cases) {
        // The odd 77 frames keep the length from being a multiple of an MP3 frame. The encoder has
        // to pad the sound, and the padding must not show in the length.
        const int64_t frames = 2 * sampleRate + 77;
        const std::string path = Encode(MakeWave(sampleRate, channels, frames), "sound.mp3", options);
        const LSoundSource source = OpenSoundFile(path);
        EXPECT_EQ(source->GetSampleRate(), sampleRate);
        EXPECT_EQ(source->GetChannels(), channels);
        EXPECT_EQ(source->GetLength(), frames) << sampleRate;
        EXPECT_LE(LargestDifference(ReadSamples(source, frames), Judge(path)), kStep) << sampleRate;
    }
}

// Marks the long blocks beside short ones as mixed, as few encoders do. They use another window then, but only for the
// two lowest subbands, so the sound may only change below 1,400 Hz. FFmpeg gets this wrong, and mpg123 agrees with us.
TEST(Mp3, MixedBlocks) {
    // At 128 kbit/s and 44,100 Hz a frame has 417 bytes, or 418 if its padding bit is set. The
    // loop below relies on this to step from header to header.
    const std::string path = Encode(MakeWave(44100, 2, 100'000), "sound.mp3", "-b:a 128k");
    std::string file = *ReadWholeFile(path);
    Samples difference = ReadSamples(OpenSoundFile(path), 100'000);
    // The side info follows the 32 bits of the header. Its first 20 bits hold for the whole frame;
    // then come two granules of two channels, with 59 bits each. The other offsets count from the
    // start of such a part.
    constexpr size_t sideInfo = (4 * 8) + 20, granule = 59, switches = 33, blockType = 34, isMixed = 36;  // in bits
    constexpr int shortBlocks = 2;
    int marked = 0;
    // These two bytes mean MPEG 1, layer III, without a checksum, so bits can be changed without
    // correcting one.
    for (size_t frame = file.find("\xFF\xFB"); frame + 417 < file.size(); frame += 417 + (file[frame + 2] >> 1 & 1)) {
        const auto bitAt = [&](size_t bit) { return file[frame + bit / 8] >> (7 - bit % 8) & 1; };
        for (size_t at = sideInfo; at < sideInfo + 4 * granule; at += granule) {
            const int type = bitAt(at + blockType) * 2 + bitAt(at + blockType + 1);
            // Without the switching flag, the bits at blockType mean something else. Short blocks
            // stay as they are; what remains are the long blocks that lead into short ones or out
            // of them.
            if (!bitAt(at + switches) || type == shortBlocks) continue;
            char& byte = file[frame + (at + isMixed) / 8];
            byte = char(byte | 0x80 >> (at + isMixed) % 8);
            ++marked;
        }
    }
    // Without enough marked blocks, the comparison below would say nothing.
    EXPECT_GT(marked, 10);
    ASSERT_TRUE(WriteWholeFile(path, file));
    const Samples mixed = ReadSamples(OpenSoundFile(path), 100'000);
    // From here on, difference holds the mixed sound minus the original one.
    std::transform(mixed.begin(), mixed.end(), difference.begin(), difference.begin(), std::minus());
    double sum = 0, changes = 0;
    for (size_t i = 2; i < difference.size(); i++) {
        sum += std::abs(difference[i]);
        // Two samples back is the same channel. A sine of frequency f changes per frame by at most
        // 2 * pi * f / 44,100 of its amplitude, so small changes beside the sum prove that the
        // difference is low.
        changes += std::abs(difference[i] - difference[i - 2]);
    }
    // The mean over both channels. It shows that the marks were heeded at all.
    EXPECT_GT(sum / 200'000, 100);
    EXPECT_LT(changes, sum * 0.2);  // 2 * pi * 1,400 / 44,100
}

TEST(Mp3, SeeksToTheSample) {
    // Short frames keep their data in many earlier frames.
    const std::string files[] = {Encode(MakeWave(44100, 2, 60000), "sound.mp3", "-q:a 4"),
                                 Encode(MakeWave(24000, 1, 60000), "sound.mp3", "-b:a 8k")};
    // At 8 kbit/s a frame has 24 bytes, 13 of them header and side info. Data may begin 255 bytes
    // back, so a seek may need more than 20 earlier frames. Both files are called sound.mp3, which
    // works only if ScratchFolder gives a new folder each time.
    for (const std::string& path : files) ExpectSteadySource([&] { return OpenSoundFile(path); });

    const LSoundSource source = OpenSoundFile(files[0]);
    const Samples whole = ReadSamples(source, 60000);
    std::mt19937 random(1);
    for (int i = 0; i < 50; i++) {
        // Leaves room for the 1000 frames read below.
        const int64_t start = random() % 59000;
        source->SetPosition(start);
        EXPECT_TRUE(
            std::equal(&whole[size_t(start) * 2], &whole[size_t(start + 1000) * 2], ReadSamples(source, 1000).begin()))
            << start;
    }
}

TEST(Mp3, WhatStandsAroundTheSound) {
    const std::string path = Encode(MakeWave(44100, 1, 50000), "sound.mp3", "-b:a 64k");
    const std::string sound = *ReadWholeFile(path);
    const Samples expected = ReadSamples(OpenSoundFile(path), 50000);
    // A valid tag: its size has 7 bits per byte, so 0x10 and 0 mean 16 * 128 = 2048 bytes. They
    // are filled with 0xFF, the first byte of a frame header, so the tag must be skipped by its
    // size and not searched.
    const std::string picture = std::string("ID3\3\0\0\0\0\x10\0", 10) + std::string(2048, '\xFF');
    const std::string title = "TAG" + std::string(125, '\xFF');
    // Size bytes above 0x7F aren't allowed, so this is no tag, and its size must not be used to
    // skip the sound.
    const std::string noTag = "ID3\3\xFF\xFF\xFF\xFF\xFF\xFF";
    // Bit rate 0 means a free format, where the length of a frame follows only from the distance
    // to the next header. Here a second header makes the first look real, but no third one
    // confirms it.
    const std::string freeHeader("\xFF\xFB\0\x64", 4),
        noFrames = freeHeader + std::string(500, 'x') + freeHeader + "xxx";
    for (const std::string& before :
         {picture, noTag, std::string(30000, 'x'), std::string("\xFF\xFB\x90\x64 no frame"), noFrames}) {
        ASSERT_TRUE(WriteWholeFile(path, before + sound + title));
        const LSoundSource source = OpenSoundFile(path);
        EXPECT_EQ(source->GetLength(), 50000);
        EXPECT_TRUE(ReadSamples(source, 50000) == expected);
    }

    // A file that ends within a frame can be heard up to there.
    ASSERT_TRUE(WriteWholeFile(path, sound.substr(0, sound.size() / 2)));
    // The bit rate is constant, so half the bytes hold about half the sound. The samples are
    // compared up to 20000, well before the cut.
    const LSoundSource half = OpenSoundFile(path);
    EXPECT_NEAR(double(half->GetLength()), 25000, 3000);
    EXPECT_TRUE(std::equal(expected.begin(), expected.begin() + 20000, ReadSamples(half, 20000).begin()));
}

TEST(Flac, IsExact) {
    const struct {
        int channels;
        const char* options;
    } cases[] = {{1, ""},
                 {2, "-compression_level 12"},
                 {6, "-frame_size 16384"},
                 {2, "-af volume=0.37 -sample_fmt s32 -frame_size 30000"},
                 {8, "-af volume=0.37 -sample_fmt s32 -frame_size 4096"}};
    for (const auto& [channels, options] : cases) {
        // 100001 isn't a multiple of any frame size above, so the last frame is shorter. The
        // change of volume puts values into the bits below the 16 of the source.
        const std::string path = Encode(MakeWave(44100, channels, 100001), "sound.flac", options);
        const LSoundSource source = OpenSoundFile(path);
        ASSERT_TRUE(source->IsUsable()) << options;
        EXPECT_EQ(source->GetLength(), 100001);
        EXPECT_TRUE(ReadSamples(source, 100001) == Judge(path)) << channels << " " << options;
        if (channels == 2) ExpectSteadySource([&] { return OpenSoundFile(path); });
    }
}

TEST(Flac, DamageStaysWhereItIs) {
    const std::string path = Encode(MakeWave(44100, 1, 500000), "sound.flac", "-frame_size 4096");
    const Samples expected = ReadSamples(OpenSoundFile(path), 500000);
    std::string bytes = *ReadWholeFile(path);
    // 100 bytes are less than a frame, so they touch two neighbouring frames at most.
    std::fill_n(bytes.begin() + ptrdiff_t(bytes.size() / 2), 100, 'x');
    ASSERT_TRUE(WriteWholeFile(path, bytes));
    const LSoundSource source = OpenSoundFile(path);
    const Samples samples = ReadSamples(source, 500000);
    int64_t different = 0;
    for (size_t i = 0; i < samples.size(); i++) different += samples[i] != expected[i];
    EXPECT_GT(different, 0);
    // The frames behind the damage must keep their positions. If lost frames were left out,
    // everything after them would be shifted and differ.
    EXPECT_LE(different, 2 * 4096);

    // Well behind the damage, which lies near sample 250000.
    source->SetPosition(450000);
    EXPECT_TRUE(std::equal(&expected[450000], &expected[460000], ReadSamples(source, 10000).begin()));
}

// Copying such a file must not fill the disk with silence.
TEST(Flac, IsAsLongAsItsFrames) {
    const std::string path = Encode(MakeWave(44100, 2, 100000), "sound.flac", "-frame_size 4096");
    std::string bytes = *ReadWholeFile(path);
    // The total length has 36 bits, and its top four are the low half of this byte.
    bytes[21] = char(bytes[21] | 15);  // claims 15 * 2^32 more frames
    ASSERT_TRUE(WriteWholeFile(path, bytes));
    EXPECT_EQ(OpenSoundFile(path)->GetLength(), 100000);
    ASSERT_TRUE(WriteWholeFile(path, bytes.substr(0, bytes.size() / 2)));
    // The frame that was cut is lost, and frames vary in size, so two frames of tolerance are
    // left.
    EXPECT_NEAR(double(OpenSoundFile(path)->GetLength()), 50000, 8192);
    // The first block ends at byte 42, where the second begins with its type, followed by three
    // bytes of length. This makes it more than 8 million bytes.
    bytes[43] = '\x7F';  // now the second block of the header ends after the file
    ASSERT_TRUE(WriteWholeFile(path, bytes));
    EXPECT_EQ(OpenSoundFile(path)->GetStatus(), LSoundStatus::Malformed);
}

// A recorded broadcast: only frames, and their numbers don't start at 0.
TEST(Flac, FramesWithoutHead) {
    const std::string path = Encode(MakeWave(44100, 2, 100000), "sound.flac", "-frame_size 4096");
    const Samples expected = ReadSamples(OpenSoundFile(path), 100000);
    const std::string bytes = *ReadWholeFile(path);
    // The sync code and the two bytes after it, which describe the format, recur in later frames.
    // Searching from the middle on finds a frame whose number isn't 0.
    const size_t first = bytes.find("\xFF\xF8"), later = bytes.find(bytes.substr(first, 4), bytes.size() / 2);
    for (const size_t start : {first, later}) {
        ASSERT_TRUE(WriteWholeFile(path, bytes.substr(start)));
        const LSoundSource source = OpenSoundFile(path);
        // With the head gone, the rate can come only from the frames.
        EXPECT_EQ(source->GetSampleRate(), 44100);
        const int64_t length = source->GetLength(), missing = 100000 - length;
        // The cut is at the start of a frame, so whole frames are missing. Position 0 must be the
        // first frame present, whatever its number says.
        EXPECT_EQ(missing % 4096, 0);
        EXPECT_EQ(missing == 0, start == first);
        EXPECT_TRUE(std::equal(&expected[size_t(missing * 2)], expected.data() + expected.size(),
                               ReadSamples(source, length).begin()));
    }
}

// Samples of 32 bits. The difference between the channels needs 33.
TEST(Flac, WidestSamples) {
    constexpr unsigned char bytes[] = {
        0x66, 0x4C, 0x61, 0x43, 0x80, 0x00, 0x00, 0x22, 0x00, 0x18, 0x00, 0x18, 0x00, 0x00, 0x24, 0x00,
        0x00, 0x24, 0x0A, 0xC4, 0x43, 0xF0, 0x00, 0x00, 0x00, 0x18, 0xE5, 0xF1, 0x19, 0x54, 0xDC, 0x1F,
        0x9E, 0x31, 0xA1, 0xC0, 0x66, 0xD5, 0x13, 0xF2, 0x17, 0x93, 0xFF, 0xF8, 0x69, 0xAE, 0x00, 0x17,
        0x4D, 0x12, 0xFF, 0xFF, 0xFF, 0xFF, 0x00, 0x3F, 0xFF, 0xFF, 0x8B, 0x3F, 0xFF, 0xFF, 0xFF, 0xDF,
        0xEC, 0xED, 0x2F, 0xAF, 0xD9, 0xDA, 0x5F, 0x70, 0x03, 0xFF, 0xFF, 0xE0, 0x55, 0x01,
    };
    const std::string path = JoinPath(ScratchFolder(), "wide.flac");
    // The length is passed along, since the bytes contain zeros that would end a C string.
    ASSERT_TRUE(WriteWholeFile(path, {reinterpret_cast<const char*>(bytes), sizeof bytes}));
    Samples expected;
    for (int i = 0; i < 24; i++) {
        // The product exceeds 32 bits from i = 21 on, hence int64_t. Both channels start at the
        // extremes: 2147483647 and -2147483648 differ by 2^32 - 1, which needs 33 bits with its
        // sign. After the shift they are 524287 and -524288.
        const int64_t left = INT32_MAX - int64_t{i} * i * 5000001;
        expected.insert(expected.end(), {int32_t(left >> 12), int32_t((-left - 1) >> 12)});
    }
    EXPECT_EQ(ReadSamples(OpenSoundFile(path), 24), expected);
}

}  // namespace
