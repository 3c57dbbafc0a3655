/*
 * Makes small sound files with ffmpeg, sox or handwritten bytes, imports them and checks what
 * comes out. A successful import is judged by its length and by the loudest sample in short
 * stretches, so silence, wrong positions and swapped bytes show up without comparing whole
 * recordings. Failed and cancelled imports are judged by their result and by the text the task was
 * given. Samples are read as 32-bit integers whose full scale is about 524288, and Read counts
 * sample frames, so buffers hold that number times the channels.
 */
#include "media/import_sound.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "audio/core/convert.h"
#include "audio/files/wave.h"
#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "tests/support/scratch.h"

namespace {

// Collects all status texts in one string, so an empty string proves that nothing was reported.
// Setting stops before the import makes it look cancelled from the first question on.
class Listening : public LPlainTaskContext {
public:
    void SetStatus(const std::string& text) override { said += text; }
    bool ShouldStop() override { return stops; }

    std::string said;
    bool stops = false;
};

}  // namespace

// Covers names in Cyrillic, an extension in capitals, and several codecs inside the same WAV
// container.
TEST(ImportSoundFile, WhateverTheUserHas) {
    const std::string folder = ScratchFolder();
    const struct {
        const char* name;
        // Opus gets its own rate because it doesn't support the 44100 of the generated tone.
        const char* options;
    } cases[] = {
        {"Песня.mp3", ""},
        {"Песня.FLAC", ""},
        {"Песня.ogg", "-c:a libvorbis"},
        {"Песня.opus", "-ar 48000"},
        {"Песня.m4a", ""},
        {"Песня.wma", ""},
        {"Песня.aac", ""},
        {"Песня.mp2", ""},
        {"Песня.wv", ""},
        {"Песня.voc", ""},
        {"24.wav", "-c:a pcm_s24le"},
        {"float.wav", "-c:a pcm_f32le"},
        {"adpcm.wav", "-c:a adpcm_ms"},
        {"mp3.wav", "-c:a libmp3lame"},
        {"Песня.caf", ""},
    };
    for (const auto& [name, options] : cases) {
        const std::string path = JoinPath(folder, name);
        RunTool("ffmpeg -v error -f lavfi -i 'sine=frequency=500:sample_rate=44100:duration=3' -ac 2 " +
                std::string(options) + " '" + path + "'");
        Listening task;
        LSoundSource sound;
        EXPECT_EQ(ImportSoundFile(task, path, sound), LResult::Done) << name;
        EXPECT_EQ(task.said, "") << name;
        // Stops the test here, because the next line divides by the sample rate.
        ASSERT_TRUE(sound->IsUsable());
        // Lossy codecs work in whole frames and may leave padding: an MP3 frame of 1152 samples
        // lasts 26 ms at 44100, so 0.06 allows about two.
        EXPECT_NEAR(double(sound->GetLength()) / sound->GetSampleRate(), 3, 0.06) << name;
        std::vector<int32_t> samples(sound->GetChannels() * 1000);
        // The positions go forward and then back. 1000 frames at 44100 last 23 ms, over 11 periods
        // of the 500 Hz tone, so a peak is certain to be among them.
        for (const double second : {0.1, 2.0, 0.8}) {
            sound->SetPosition(static_cast<int64_t>(second * sound->GetSampleRate()));
            sound->Read(samples.data(), 1000);
            EXPECT_GT(*std::ranges::max_element(samples), 20000) << name << " at " << second;
        }
    }
}

// Only the centre channel has sound. If the conversion to stereo dropped it or took it for another
// silent channel, the result would be silence.
TEST(ImportSoundFile, TheVoiceOfFilmsIsInTheCentre) {
    for (const char* const name : {"5.0.flac", "5.0.wav"}) {
        const std::string path = JoinPath(ScratchFolder(), name);
        RunTool("ffmpeg -v error -f lavfi -i sine -t 1 -af 'pan=5.0|FC=c0' " + path);
        Listening task;
        LSoundSource sound;
        EXPECT_EQ(ImportSoundFile(task, path, sound), LResult::Done);
        ConvertSoundSource(44100, 2, sound);
        // 1000 frames of the two channels that the conversion leaves.
        std::vector<int32_t> samples(2000);
        sound->Read(samples.data(), 1000);
        EXPECT_GT(std::ranges::max(samples), 20000) << name;
    }
}

TEST(ImportSoundFile, ByteOrderOfSeveralChannels) {
    const std::string folder = ScratchFolder(), riff = JoinPath(folder, "a.wav"), path = JoinPath(folder, "b.wav");
    // The tone is quiet so that swapped bytes stand out: a 16-bit peak of 1 % is 328, or 0x0148,
    // and reversed it would be 0x4801, more than half of full scale.
    RunTool("sox -n -r 44100 -b 16 -c 4 " + riff + " synth 1 sine 440 gain -40");
    RunTool("sox " + riff + " -B " + path);
    // Without this check the test could pass on an ordinary little-endian file.
    ASSERT_TRUE(ReadWholeFile(path)->starts_with("RIFX"));
    Listening task;
    LSoundSource sound;
    ASSERT_EQ(ImportSoundFile(task, path, sound), LResult::Done);
    std::vector<int32_t> samples(sound->GetChannels() * 1000);
    sound->Read(samples.data(), 1000);
    EXPECT_NEAR(std::ranges::max(samples), 5243, 100) << "1 % of full scale";
}

// These files cut their last packet to a negative length.
TEST(ImportSoundFile, ShortOggFiles) {
    const std::string path = JoinPath(ScratchFolder(), "a.ogg");
    RunTool("ffmpeg -v error -f lavfi -i sine=sample_rate=48000:duration=0.5 -c:a libvorbis " + path);
    Listening task;
    LSoundSource sound;
    EXPECT_EQ(ImportSoundFile(task, path, sound), LResult::Done);
    // 24000 samples are expected, and 0.01 seconds allows for 480 more or fewer.
    EXPECT_NEAR(double(sound->GetLength()) / sound->GetSampleRate(), 0.5, 0.01);
}

TEST(ImportSoundFile, OggFilesThatAreJoinedOrDamaged) {
    const std::string folder = ScratchFolder(), path = JoinPath(folder, "a.ogg");
    RunTool("ffmpeg -v error -f lavfi -i sine=sample_rate=44100:duration=2 -c:a libvorbis " + path);
    const std::string whole = *ReadWholeFile(path);
    std::string damaged = whole;  // the last page claims to end weeks later
    // The end position starts 6 bytes into the page header, lowest byte first. Setting its sixth
    // byte adds 2^40 samples, about 288 days at 44100.
    damaged[damaged.rfind("OggS") + 6 + 5] = 1;
    // Two files in a row form one valid Ogg file, whose parts must add up to 4 seconds.
    const std::pair<std::string, double> cases[] = {{whole, 2}, {whole + whole, 4}, {damaged, 2}};
    for (const auto& [bytes, seconds] : cases) {
        ASSERT_TRUE(WriteWholeFile(path, bytes));
        Listening task;
        LSoundSource sound;
        EXPECT_EQ(ImportSoundFile(task, path, sound), LResult::Done);
        const double found = double(sound->GetLength()) / sound->GetSampleRate();
        // Recognises the damaged case by its address, which works because the loop binds
        // references to the array's elements, not copies.
        if (&bytes == &cases[2].first) {
            EXPECT_LT(found, 100) << "silence that its few bytes don't bear out";
            continue;
        }
        EXPECT_NEAR(found, seconds, 0.01);
        std::vector<int32_t> samples(1000);
        // In the joined file 3.5 seconds lies in the second part and 0.5 in the first, so this
        // also jumps back across the seam.
        for (const double second : {seconds - 0.5, 0.5}) {
            sound->SetPosition(static_cast<int64_t>(second * sound->GetSampleRate()));
            sound->Read(samples.data(), 1000);
            EXPECT_GT(*std::ranges::max_element(samples), 20000) << second;
        }
    }
}

TEST(ImportSoundFile, SpeechOfTelephones) {
    std::string amr = "#!AMR\n";
    for (int i = 0; i < 150; i++) amr += '\x3C' + std::string(31, char(i));  // 20 ms each
    const std::string path = JoinPath(ScratchFolder(), "a.amr");
    ASSERT_TRUE(WriteWholeFile(path, amr));
    Listening task;
    LSoundSource sound;
    EXPECT_EQ(ImportSoundFile(task, path, sound), LResult::Done);
    // 150 frames of 20 ms are 3 seconds, or 24000 samples at 8000. The 400 allows for 50 ms.
    EXPECT_NEAR(double(sound->GetLength()), 3 * 8000, 400);
}

// FFmpeg estimates the length of these files, and is wrong.
TEST(ImportSoundFile, LengthThatNobodyKnows) {
    // The length has to be given, since the text contains a zero byte that would otherwise end it.
    std::string voc("Creative Voice File\x1A\x1A\0\x14\1\x1F\x11\x09", 27);
    // Each byte of data holds two samples, so 24000 samples take 12000 bytes. The 12 bytes of head
    // count towards the block's size: 4 for the rate, 2 after it, 2 for the codec and 4 that are
    // written with the data.
    constexpr uint32_t samples = 24000, head = 12, codec = 0x200;
    AppendLittle(voc, head + samples / 2, 3);
    AppendLittle(voc, 8000, 4);
    voc += "\x10\1";
    AppendLittle(voc, codec, 2);
    const std::string path = JoinPath(ScratchFolder(), "a.voc");
    ASSERT_TRUE(WriteWholeFile(path, voc + std::string(4 + samples / 2, '\x19') + '\0'));
    Listening task;
    LSoundSource sound;
    EXPECT_EQ(ImportSoundFile(task, path, sound), LResult::Done);
    // Exact, unlike the other lengths, because the block's size settles the number of samples.
    EXPECT_EQ(sound->GetLength(), int64_t{samples});
}

// A few bytes must not fill the disk with hours of silence: a note of 23 hours, and a pause that is repeated.
TEST(ImportSoundFile, LengthThatNobodyBelieves) {
    const std::string folder = ScratchFolder(), song = JoinPath(folder, "day.mid"), pause = JoinPath(folder, "a.voc");
    ASSERT_TRUE(WriteWholeFile(song, std::string("MThd\0\0\0\6\0\0\0\1\0\1MTrk\0\0\0\x0E"
                                                 "\0\x90\x3C\x64\x8A\x8D\x70\x80\x3C\0\0\xFF\x2F\0",
                                                 36)));
    ASSERT_TRUE(WriteWholeFile(pause, std::string("Creative Voice File\x1A\x1A\0\x14\1\x1F\x11"
                                                  "\6\2\0\0\0\x10\3\3\0\0\xFF\xFF\0\0",
                                                  40)));
    for (const std::string& path : {song, pause}) {
        Listening task;
        LSoundSource sound;
        // Refusing such a file is as good as shortening it; only a long result is wrong.
        if (ImportSoundFile(task, path, sound) != LResult::Done) continue;
        EXPECT_LT(sound->GetLength() / sound->GetSampleRate(), 3600) << path;
    }
}

TEST(ImportSoundFile, TellsWhatIsWrong) {
    const std::string folder = ScratchFolder();
    const struct {
        const char* name;
        const char* bytes;
        const char* message;
    } cases[] = {
        {"a.wav", "RIFF\4\0\0\0WAVE", "потому что он поврежден"},
        {"a.wav", "no sound at all", "потому что он поврежден"},
        {"a.mp3", "no sound at all", "Возможно, он либо поврежден"},
        {"a.ogg", "no sound at all", "формат файла не поддерживается"},
        {"a.wav", nullptr, "Убедитесь, что он существует"},
    };
    for (const auto& [name, bytes, message] : cases) {
        const std::string path = JoinPath(folder, name);
        // Names repeat, so without this the last case would find the file left by an earlier one
        // and never meet a missing file.
        remove(path.c_str());
        // The length keeps the zero bytes of the first case and cuts the plain text to its first
        // 12 characters.
        if (bytes) ASSERT_TRUE(WriteWholeFile(path, std::string(bytes, 12)));
        Listening task;
        LSoundSource sound;
        EXPECT_EQ(ImportSoundFile(task, path, sound), LResult::Failed) << name;
        // Even after a failure the source must be there to be asked.
        EXPECT_FALSE(sound->IsUsable());
        EXPECT_THAT(task.said, testing::HasSubstr(message));
    }

    Listening task;
    task.stops = true;
    LSoundSource sound;
    // The file still holds the useless bytes from the cases above, so cancelling has to win over
    // the error and leave no message.
    EXPECT_EQ(ImportSoundFile(task, JoinPath(folder, "a.ogg"), sound), LResult::Cancelled);
    EXPECT_EQ(task.said, "");
}

TEST(ImportSoundFile, SongsAndDictations) {
    std::string song = "MThd";
    // The header's numbers are big-endian; the last one sets 96 ticks for a quarter note.
    for (const auto& [value, size] : {std::pair{6, 4}, {0, 2}, {1, 2}, {96, 2}}) AppendBig(song, uint32_t(value), size);
    // The note lasts 0x60, or 96 ticks: one quarter, half a second at MIDI's default tempo. The
    // other 2 of the expected 2.5 seconds come after its end.
    song += std::string("MTrk\0\0\0\x08\0\x90\x3C\x64\x60\x80\x3C\0", 16);
    // The first 1024 bytes are a header; the 40 blocks of 32 bytes after it make 1.2 seconds.
    std::string dart(1024, 0);
    for (int i = 0; i < 32 * 40; i++) dart += char(i * 37);  // 30 ms for each 32 bytes
    const std::tuple<const char*, std::string, double> cases[] = {{"a.mid", song, 2.5}, {"a.dart", dart, 1.2}};
    for (const auto& [name, bytes, seconds] : cases) {
        const std::string path = JoinPath(ScratchFolder(), name);
        ASSERT_TRUE(WriteWholeFile(path, bytes));
        Listening task;
        LSoundSource sound;
        EXPECT_EQ(ImportSoundFile(task, path, sound), LResult::Done) << name << task.said;
        EXPECT_NEAR(double(sound->GetLength()) / sound->GetSampleRate(), seconds, 0.05) << name;
        std::vector<int32_t> samples(sound->GetChannels() * 8000);
        sound->Read(samples.data(), 8000);
        // The limit is low because this only has to tell sound from silence: neither the
        // instrument nor the made-up speech has a known loudness.
        EXPECT_GT(*std::ranges::max_element(samples), 1000) << name;
    }
}
