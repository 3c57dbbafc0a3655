/*
 * Checks that PCM sound written to WAVE files comes back as it was stored, and that odd, growing,
 * cut or damaged files give the expected status, length and samples. WriteSound makes files with
 * the program's own writer, while SaveWave joins them from the bytes of Chunk, Format and
 * Extension, so sizes and tags can be false. A 16-bit step is 16 in Samples, so what was written
 * is passed through Rounded before it is compared.
 */
#include "audio/files/wave.h"

#include <limits>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "audio/files/open.h"
#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// 2^32 - 40, close to the most a 32-bit size can hold. With frames of 10 bytes it ends 6 bytes
// into a frame: 4294967256 = 429496725 * 10 + 6.
constexpr int64_t kFirstChunk = 0xFFFFFFD8;

// The size is passed apart from the data, so a header can lie. Nothing is padded here: for an odd
// chunk the caller adds the extra byte to the data and passes the smaller size.
std::string Chunk(const std::string& name, const std::string& data, uint32_t size) {
    std::string chunk = name;
    AppendLittle(chunk, size, 4);
    return chunk + data;
}
std::string Chunk(const std::string& name, const std::string& data) { return Chunk(name, data, uint32_t(data.size())); }

// Bytes for a sample are rounded up, so 12 bits take (12 + 7) / 8 = 2. The length of extra is
// written even when it is 0, which gives at least 18 bytes of data.
std::string Format(int tag, int bits, uint32_t sampleRate = 8000, int channels = 1, const std::string& extra = {}) {
    std::string format;
    for (const int word : {tag, channels}) AppendLittle(format, uint32_t(word), 2);
    for (const uint32_t rate : {sampleRate, sampleRate}) AppendLittle(format, rate, 4);
    for (const int word : {channels * ((bits + 7) / 8), bits, int(extra.size())})
        AppendLittle(format, uint32_t(word), 2);
    return Chunk("fmt ", format + extra);
}

// Gives 6 + 4 + 12 = 22 bytes with the real encoding at offset 6, for formats whose own tag is
// 0xFFFE. The literal needs its length, or it would end at its first zero byte.
std::string Extension(int tag) {
    std::string extra(6, 0);
    AppendLittle(extra, uint32_t(tag), 4);
    return extra + std::string("\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71", 12);
}

std::string SaveWave(const std::string& chunks, const std::string& before = {}) {
    const std::string path = JoinPath(ScratchFolder(), "a.wav");
    EXPECT_TRUE(WriteWholeFile(path, before + Chunk("RIFF", "WAVE" + chunks)));
    return path;
}

void WriteSound(const std::string& path, const Samples& samples, int channels, int bits = 16, int64_t keep = 0) {
    const LSoundWriterRef writer = CreatePcmFileWriter(path, 44100, channels, bits, keep);
    writer->Write(samples.data(), int64_t(samples.size()) / channels);
    EXPECT_TRUE(writer->Finish());
}

// Samples after they were stored and read again.
Samples Rounded(Samples samples, int32_t unit = 16) {
    // Adds half a unit and clears the low bits, so halves go up: with 16, 23 gives 16, 24 gives 32
    // and -9 gives -16. The unit must be a power of two. For 8-bit sound it is 4096.
    for (int32_t& sample : samples) sample = (sample + unit / 2) & -unit;
    return samples;
}

TEST(Wave, OtherProgramsAgreeWithWhatWeWrite) {
    const Samples samples = Noise(20001, 2, kPeak16Bit);
    const std::string path = JoinPath(ScratchFolder(), "a.wav");
    WriteSound(path, samples, 2);
    const std::string probed =
        RunTool("ffprobe -v error -show_entries stream=codec_name,sample_rate,channels,duration_ts " + path);
    EXPECT_THAT(probed, HasSubstr("codec_name=pcm_s16le\nsample_rate=44100\nchannels=2\nduration_ts=20001"));

    const std::string bytes = RunTool("sox " + path + " -t raw -e signed-integer -b 16 -L -");
    ASSERT_EQ(bytes.size(), samples.size() * 2);
    LByteReader reader(bytes);
    Samples read;
    // The cast takes the 16 bits as signed, so 0xFFFF is -1, which is -16 on the scale of Samples.
    for (size_t i = 0; i < samples.size(); i++) read.push_back(int16_t(reader.Little(2)) * 16);
    EXPECT_TRUE(read == Rounded(samples));
    EXPECT_TRUE(ReadSamples(OpenSoundFile(path), 20001) == Rounded(samples));

    const Samples quiet = Noise(20001, 2);
    WriteSound(path, quiet, 2, 8);
    EXPECT_TRUE(ReadSamples(OpenWaveReader(path), 20001) == Rounded(quiet, 4096));
    EXPECT_THAT(RunTool("soxi " + path), HasSubstr("20001 samples"));
}

TEST(Wave, ReadingIsSteady) {
    const std::string path = JoinPath(ScratchFolder(), "a.wav");
    WriteSound(path, Noise(25000, 2), 2);
    ExpectSteadySource([&] { return OpenWaveReader(path); });
    const LSoundSource source = OpenWaveReader(path);
    // Frames -3 to -1 lie before the sound and are silent: 3 frames of 2 channels give six zeros.
    source->SetPosition(-3);
    EXPECT_THAT(ReadSamples(source, 3), ElementsAre(0, 0, 0, 0, 0, 0));
}

TEST(Wave, SoundBeyondFourGigabytes) {
    // Frames have 10 bytes, so one of them is split between two chunks.
    const std::string path = JoinPath(ScratchFolder(), "long.wav");
    WriteSound(path, {0, 0, 0, 0, 0}, 5);
    LFile file;
    std::string size;
    AppendLittle(size, uint32_t(kFirstChunk), 4);
    // Stretches a file of one frame instead of writing 4 gigabytes. The size of the data is the
    // last field of the 46-byte header, at offset 42, and is set to match the new length.
    ASSERT_TRUE(file.Open(path, LFile::Update) && file.Truncate(46 + kFirstChunk) && file.Seek(42) &&
                file.WriteText(size));
    file.Close();

    // Stops 3 whole frames before the end of the chunk, so the fourth new frame has 6 bytes in the
    // first chunk and 4 in the next.
    const int64_t kept = kFirstChunk / 10 - 3;
    const Samples end = Rounded(Noise(500, 5));
    WriteSound(path, end, 5, 16, kept);
    const LSoundSource source = OpenWaveReader(path);
    EXPECT_EQ(source->GetLength(), kept + 500);
    EXPECT_FALSE(source->IsGrowing());
    source->SetPosition(kept);
    EXPECT_TRUE(ReadSamples(source, 500, 77) == end);
}

TEST(Wave, AFileThatIsStillWritten) {
    const std::string path = JoinPath(ScratchFolder(), "a.wav");
    const Samples samples = Rounded(Noise(3000));
    const LSoundWriterRef writer = CreatePcmFileWriter(path, 44100, 1, 16);
    writer->Write(samples.data(), 1000);
    const LSoundSource source = OpenWaveReader(path);
    EXPECT_TRUE(source->IsGrowing());
    EXPECT_EQ(source->GetLength(), 1000);
    ReadSamples(source, 1500);  // more than the file has

    writer->Write(samples.data() + 1000, 2000);
    // The same source now crosses frame 1000, where it ran out before. What was missing then must
    // not stay missing, though the file isn't opened again.
    source->SetPosition(900);
    EXPECT_TRUE(ReadSamples(source, 2100) == Samples(samples.begin() + 900, samples.end()));
    EXPECT_TRUE(writer->Finish());
    EXPECT_FALSE(source->IsGrowing());
    EXPECT_EQ(source->GetLength(), 3000);
}

TEST(Wave, KeepingAndCuttingFrames) {
    const std::string path = JoinPath(ScratchFolder(), "a.wav");
    const Samples samples = Rounded(Noise(100));
    WriteSound(path, samples, 1);
    const LSoundWriterRef writer =
        CreatePcmFileWriter(path, 44100, 1, 16, 1000);  // the header promises more frames than are written
    EXPECT_EQ(writer->GetFramesWritten(), 100);
    // Cutting beyond the end changes nothing. After the cut to 50, the next frame written is the
    // 51st and last.
    writer->Truncate(200);
    EXPECT_EQ(writer->GetFramesWritten(), 100);
    writer->Truncate(50);
    writer->Write(samples.data(), 1);
    EXPECT_TRUE(writer->Finish());
    Samples expected(samples.begin(), samples.begin() + 50);
    expected.push_back(samples[0]);
    EXPECT_EQ(OpenWaveReader(path)->GetLength(), 51);
    EXPECT_EQ(ReadSamples(OpenWaveReader(path), 51), expected);

    WriteSound(path, {1, 2, 3}, 1, 8);
    EXPECT_EQ(ReadWholeFile(path)->size(), 46u + 3 + 1);  // chunks have even lengths
    // The writer is gone at the end of this statement, without Finish. The padding byte has to go
    // along with the 3 samples.
    CreatePcmFileWriter(path, 44100, 1, 8, 3)->Truncate(0);
    EXPECT_EQ(ReadWholeFile(path)->size(), 46u);
    EXPECT_TRUE(CreatePcmFileWriter(path, 44100, 1, 24)->IsFailed());
}

TEST(Wave, AFullDiskLeavesWhatFitted) {
    const std::string path = JoinPath(ScratchFolder(), "a.wav");
    const Samples samples = Rounded(Noise(100000));
    LSoundWriterRef writer = CreatePcmFileWriter(path, 44100, 1, 16);
    {
        const FullDisk full(100001);
        writer->Write(samples.data(), 100000);
        EXPECT_TRUE(writer->IsFailed());
        EXPECT_FALSE(writer->Finish());
    }
    const LSoundSource source = OpenWaveReader(path);
    // Even after a failed Finish the file must open and have just the frames the writer reports.
    // The next check keeps an empty file from passing.
    EXPECT_EQ(source->GetLength(), writer->GetFramesWritten());
    EXPECT_GT(source->GetLength(), 40000);
    EXPECT_TRUE(ReadSamples(source, 40000) == Samples(samples.begin(), samples.begin() + 40000));
}

TEST(Wave, UnusualFiles) {
    // As 8-bit sound these bytes are 0 and 127 * 4096 = 520192. As one 16-bit number they are
    // 0xFF80, or -128, hence the single sample in the case with 12 bits.
    const std::string data = Chunk("data", {"\x80\xFF", 2});
    // The files are all written while this table is built, before the first is opened, and
    // SaveWave names each of them a.wav. The cases stay apart only if ScratchFolder gives another
    // folder at each call.
    const struct {
        const char* what;
        std::string path;
        LSoundStatus status;
        // Empty where the status is an error, as such a source has the length 0. A data size of 0,
        // or one beyond the end of the file, means that the sound goes on to that end. The case
        // with 24 bits in 32 keeps the upper 16 bits, 0x1234, times 16.
        Samples samples;
    } cases[] = {
        {"another chunk before the file's own",
         SaveWave(Format(1, 8) + data, Chunk("JUNK", "12345678")),
         LSoundStatus::Working,
         {0, 520192}},
        {"chunks of odd length",
         SaveWave(Chunk("LIST", {"abc\0", 4}, 3) + Format(1, 8) + data),
         LSoundStatus::Working,
         {0, 520192}},
        {"12 bits", SaveWave(Format(1, 12) + data), LSoundStatus::Working, {-128 * 16}},
        {"a hidden encoding",
         SaveWave(Format(0xFFFE, 8, 8000, 1, Extension(7)) + data),
         LSoundStatus::Working,
         {513984, 0}},
        {"a size that isn't true",
         SaveWave(Format(1, 8) + Chunk("data", "\x80\xFF", 0x7FFFFFFF)),
         LSoundStatus::Working,
         {0, 520192}},
        {"written into a pipe",
         SaveWave(Format(1, 8) + Chunk("data", "\x80\xFF", 0xFFFFFFFF)),
         LSoundStatus::Working,
         {0, 520192}},
        {"24 bits in 32",
         SaveWave(Format(0xFFFE, 32, 8000, 1, Extension(1)) + Chunk("data", {"\0\0\x34\x12", 4})),
         LSoundStatus::Working,
         {0x12340}},
        {"no size at all", SaveWave(Format(1, 8) + Chunk("data", "\x80\xFF", 0)), LSoundStatus::Working, {0, 520192}},
        {"a second part without a size",
         SaveWave(Format(1, 8) + data + Chunk("data", "\xFF", 0)),
         LSoundStatus::Working,
         {0, 520192, 520192}},
        {"hidden floats",
         SaveWave(Format(0xFFFE, 32, 8000, 1, Extension(3)) + data),
         LSoundStatus::UnknownEncoding,
         {}},
        {"24 bits", SaveWave(Format(1, 24) + data), LSoundStatus::UnknownEncoding, {}},
        {"a lost compression", SaveWave(Format(0x22, 8) + data), LSoundStatus::UnknownCompression, {}},
        {"sound before its format", SaveWave(data + Format(1, 8)), LSoundStatus::Malformed, {}},
        {"no channels", SaveWave(Format(1, 8, 8000, 0) + data), LSoundStatus::Malformed, {}},
        {"an impossible rate", SaveWave(Format(1, 8, 0x80000000) + data), LSoundStatus::Malformed, {}},
        {"no sound", SaveWave(Format(1, 8)), LSoundStatus::Malformed, {}},
        {"no file", JoinPath(ScratchFolder(), "none.wav"), LSoundStatus::CannotOpen, {}},
        {"a folder", ScratchFolder(), LSoundStatus::CannotOpen, {}},
    };
    for (const auto& [what, path, status, samples] : cases) {
        const LSoundSource source = OpenWaveReader(path);
        EXPECT_EQ(source->GetStatus(), status) << what;
        EXPECT_EQ(source->GetLength(), int64_t(samples.size())) << what;
        EXPECT_EQ(ReadSamples(source, int64_t(samples.size())), samples) << what;
        // A data size of 0 or 0xFFFFFFFF alone doesn't make a file count as growing.
        EXPECT_FALSE(source->IsGrowing()) << what;
    }
    EXPECT_EQ(ReadWaveFormat(SaveWave(Format(0xFFFE, 32, 8000, 1, Extension(3))))->tag, LWaveFormat::Float);
}

TEST(OpenSoundFile, WhatIsNoSoundSaysSo) {
    const std::string path = JoinPath(ScratchFolder(), "a.wav"), text = JoinPath(ScratchFolder(), "a.txt");
    ASSERT_TRUE(WriteWholeFile(path, "RIFF"));
    ASSERT_TRUE(WriteWholeFile(text, "RIFF"));
    // Both files hold the same four bytes, too few to be a sound, so the ending of the name
    // decides which error is given.
    EXPECT_EQ(OpenSoundFile(path)->GetStatus(), LSoundStatus::Malformed);
    EXPECT_EQ(OpenSoundFile(text)->GetStatus(), LSoundStatus::UnknownEncoding);
    EXPECT_EQ(OpenSoundFile(path + "x")->GetStatus(), LSoundStatus::CannotOpen);
}

TEST(Wave, BigEndianOnesStoreTheirEncodingInTwoOrFourBytes) {
    // Zeros fill the field up to 16 bytes, so the two-byte form reads as 0x00010000 if four bytes
    // are taken at once. Both forms have to count as encoding 1.
    for (const std::string& encoding : {std::string("\0\1", 2), std::string("\0\0\0\1", 4)}) {
        std::string format("\xFF\xFE\0\1\0\0\x1F\x40\0\0\x3E\x80\0\2\0\x10\0\x16\0\x10\0\0\0\4", 24);
        format += encoding;
        format.resize(40);
        const std::string path = JoinPath(ScratchFolder(), "big.wav");
        EXPECT_TRUE(WriteWholeFile(
            path, std::string("RIFX\0\0\0\x3EWAVEfmt \0\0\0\x28", 20) + format + std::string("data\0\0\0\2\0\5", 10)));
        EXPECT_EQ(ReadSamples(OpenSoundFile(path), 1), Samples{80});
    }
}

TEST(Wave, ATemporaryFileGoesWithItsSource) {
    const std::string path = SaveWave(Format(1, 8) + Chunk("data", "ab"));
    LSoundSource source = OpenTempWaveSource(path);
    EXPECT_EQ(source->GetLength(), 2);
    LFile other;
    EXPECT_TRUE(other.Open(path, LFile::Read));
    // The source holds a lock on the file while it lives, so this is tried before Reset, which
    // drops the source and with it the file.
    EXPECT_FALSE(other.Lock(true, 0));
    source.Reset();
    EXPECT_FALSE(FileExists(path));
}

}  // namespace
