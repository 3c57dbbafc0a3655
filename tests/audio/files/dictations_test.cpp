// Dictations, and projects of another sound editor. No other program here reads them, so the tests make their own
// files.
#include <numeric>
#include <random>

#include <gtest/gtest.h>

#include "audio/cache/clip_track.h"
#include "audio/files/dct.h"
#include "audio/files/dss.h"
#include "audio/files/imports.h"
#include "audio/files/open.h"
#include "audio/files/wave.h"
#include "corelib/crypto/blowfish.h"
#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"

namespace {

// Gathers the status texts of an opening in one string. Since they are appended, comparing said
// with a single message also proves that nothing else was reported.
class Listening : public LPlainTaskContext {
public:
    void SetStatus(const std::string& text) override { said += text; }
    std::string said;
};

// Returns the bytes of the finished file, not its path: the name is fixed, and the bytes go into a
// dictation as one channel. Samples count 16 for one step of a 16-bit value, so kUp is stored as
// 1, 2, 3, 4.
std::string MakeWave(const Samples& samples, int32_t sampleRate = 8000) {
    const std::string path = JoinPath(ScratchFolder(), "channel.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, sampleRate, 1, 16);
    writer->Write(samples.data(), std::ssize(samples));
    EXPECT_TRUE(writer->Finish());
    return *ReadWholeFile(path);
}

// The tests fill this with designated initializers, which C++ wants in the order of declaration,
// so moving a field breaks them. Flag 2 goes with a key, flag 4 adds an attachment; the caller
// must set flag 2 when it sets key.
struct Dictation {
    int version = 3;
    uint32_t flags = 0;
    std::vector<std::string> channels;
    std::string notes, key;
    int lengthError = 0;

    // Builds what follows the head first, because the head holds the length of the whole file.
    std::string Make() const {
        const auto data = [&](std::string bytes) {
            std::string size;
            // The size is taken before padding and stays unenciphered, so a reader can cut the
            // padding off again. With a key, "sound" is written as the size 5 and then 8 bytes,
            // since Blowfish works on blocks of 8.
            AppendLittle(size, uint32_t(bytes.size()), 4);
            if (!key.empty()) {
                bytes.resize((bytes.size() + 7) / 8 * 8);
                LBlowfishContext(key).EncipherBuffer(bytes.data(), bytes.size());
            }
            return size + bytes;
        };
        std::string rest;
        AppendLittle(rest, flags, 4);
        rest.append(8, 'x');
        // The sum of the key's characters, cut to one byte, lets a reader check a key before
        // deciphering. For "secret" it is 646, stored as 134.
        if (flags & 2) rest += char(std::accumulate(key.begin(), key.end(), 0));
        AppendLittle(rest, 1'000'000, 4);
        // Eleven texts, "ta" to "tk", with their length 2 in front.
        for (int i = 0; i < 11; ++i) rest += std::string(1, 2) + "t" + char('a' + i);
        rest += '2' + data(notes);
        // The 4 is the length of ".txt". The explicit size 6 counts the two leading bytes and
        // these four characters.
        if (flags & 4) rest += std::string("\1\4.txt", 6) + data("attached");
        // Version 0 has neither a count nor sizes: the sound simply runs to the end of the file,
        // so it makes sense with one channel.
        if (version > 0) rest += char(channels.size());
        for (const std::string& channel : channels) rest += version > 0 ? data(channel) : channel;
        std::string file;
        AppendLittle(file, uint32_t(version), 2);
        // The 6 stands for the head itself, 2 bytes of version and 4 of length. A lengthError
        // other than 0 makes the stored length disagree with the real one.
        AppendLittle(file, uint32_t(rest.size()) + 6 + uint32_t(lengthError), 4);
        return file + rest;
    }
};

std::string Save(const std::string& name, const std::string& bytes) {
    std::string path = JoinPath(ScratchFolder(), name);
    EXPECT_TRUE(WriteWholeFile(path, bytes));
    return path;
}

// Damaged files must give an unusable sound or one of limited length.
void ReadSome(const LSoundSource& sound) {
    // The limit applies to unusable sounds too; reading is tried just on usable ones.
    EXPECT_LT(sound->GetLength(), 100'000'000);
    if (sound->IsUsable()) ReadSamples(sound, 5000);
}

const Samples kUp{16, 32, 48, 64}, kDown{-16, -32, -48, -64};

}  // namespace

TEST(Dictation, HasItsChannelsSideBySide) {
    Listening task;
    const std::string up = MakeWave(kUp), down = MakeWave(kDown, 11025);
    LSoundSource sound = OpenDctFile(task, Save("a.dct", Dictation{.channels = {up, down}}.Make()));
    // The channels differ in rate, 8000 and 11025. The whole sound takes 11025, and the samples
    // below come out unchanged, so nothing is resampled.
    EXPECT_EQ(sound->GetSampleRate(), 11025);
    ASSERT_EQ(sound->GetChannels(), 2);
    EXPECT_EQ(ReadSamples(sound, 3), (Samples{16, -16, 32, -32, 48, -48}));
    for (const int version : {0, 1}) {
        sound = OpenDctFile(task, Save("a.dct", Dictation{.version = version, .channels = {up}}.Make()));
        EXPECT_EQ(ReadSamples(sound, 4), kUp);
    }
    // The notes and the attachment give the damage more fields to hit than the sound alone.
    TryDamaged(Dictation{.flags = 4, .channels = {up, down}, .notes = "a"}.Make(),
               [&](const std::string& damaged) { ReadSome(OpenDctFile(task, Save("a.dct", damaged))); });
}

TEST(Dictation, HasNotes) {
    LPlainTaskContext task;
    for (const std::string key : {"", "secret"}) {
        // The notes mix the line breaks CR LF, CR and LF CR. Each pair must become one line feed,
        // not two.
        Dictation dictation{.version = 2, .flags = 4, .channels = {"sound"}, .notes = "a\r\nb\rc\n\rd", .key = key};
        if (!key.empty()) dictation.flags |= 2;
        const std::string path = Save("a.dct", dictation.Make());
        LDctDocument document;
        EXPECT_EQ(LoadDctDocument(task, path, key, document), "");
        EXPECT_EQ(document.notes, "a\nb\nc\nd");
        // The first text of the file, "ta", lands in texts[10] and the second, "tb", in texts[0]:
        // the order in the document is not that in the file.
        EXPECT_EQ(document.texts[10] + document.texts[0], "tatb");
        ASSERT_EQ(document.attachments.size(), 1);
        EXPECT_EQ(document.attachments[0].name, "Attachment0.txt");
        EXPECT_EQ(document.attachments[0].data, "attached");
        // Five characters come back even from the enciphered file, so the padding to 8 bytes is
        // gone.
        EXPECT_EQ(document.channels, std::vector<std::string>{"sound"});
        // OpenDctFile gets no key here, so it can tell that the file is enciphered but not play
        // it.
        if (!key.empty()) EXPECT_EQ(OpenDctFile(task, path)->GetStatus(), LSoundStatus::Enciphered);
    }
}

TEST(Dictation, SaysWhatIsWrong) {
    // The messages mean: unsupported version, wrong file length, no audio channels, too many audio
    // channels. Version 4 is one above the highest that the other tests open.
    const std::pair<Dictation, const char*> cases[] = {
        {{.version = 4}, "Неподдерживаемая версия формата файла DCT"},
        {{.lengthError = 1}, "Неверная длина файла"},
        {{.channels = {}}, "Файл не содержит аудио каналов"},
        {{.channels = std::vector<std::string>(33)}, "Файл содержит слишком много аудио каналов"},
    };
    for (const auto& [dictation, message] : cases) {
        Listening task;
        EXPECT_EQ(OpenDctFile(task, Save("a.dct", dictation.Make()))->GetStatus(), LSoundStatus::Malformed);
        EXPECT_EQ(task.said, message);
    }
}

// With these tables each code stands for a plain number, the filter changes nothing, and pulses are as loud as their
// code.
TEST(Dictation, OfRecordersIsDecoded) {
    std::string tables;
    const auto add = [&](int bits, auto value) {
        // Writes one number for each code of this width, as text, so 5 bits give 32 numbers.
        for (int code = 0; code < 1 << bits; ++code) tables += std::to_string(value(code)) + ' ';
    };
    const auto zero = [](int) { return 0; };
    // These 14 widths add up to 52 bits, the 30 + 22 zero bits that start a frame below. The order
    // of the add calls is the order of the tables in the file.
    for (const int bits : {5, 5, 4, 4, 4, 4, 4, 4, 3, 3, 3, 3, 3, 3}) add(bits, zero);
    add(5, zero), add(6, [](int code) { return code * 100; });
    // These 16 widths add up to 76 bits, a set that the frames below don't contain.
    for (const int bits : {7, 7, 6, 6, 5, 5, 5, 5, 5, 4, 4, 4, 4, 3, 3, 3}) add(bits, zero);
    add(6, zero), add(6, [](int code) { return code * 100; });

    // Frames of the 12 kHz mode, with pulses at the positions 0 to 6 (code 0), the first one at 6.
    std::string bits;
    // Appends the count lowest bits of value, the highest of them first.
    const auto put = [&](int value, int count) {
        while (count-- > 0) bits += char('0' + (value >> count & 1));
    };
    // A frame has 30 + 22 + 4 * (5 + 31 + 6 + 7 * 3) + 24 = 328 bits, or 41 bytes. So 13 frames
    // take 533 bytes, and a block has room for 506.
    constexpr int kFrames = 13;  // more than one block
    for (int frame = 0; frame < kFrames; ++frame) {
        put(0, 30), put(0, 22);
        for (int subframe = 0; subframe < 4; ++subframe) {
            // The 6-bit code frame + 1 picks 100 * (frame + 1) from the table, so frames can be
            // told apart by loudness.
            put(0, 5), put(0, 31), put(frame + 1, 6);
            for (int pulse = 0; pulse < 7; ++pulse) put(pulse == 0 ? 7 : 4, 3);
        }
        put(0, 24);
    }
    std::string data;
    for (size_t i = 0; i < bits.size(); i += 8) data += char(std::stoi(bits.substr(i, 8), nullptr, 2));
    // Fills the second block with zeros after the 27 bytes left for it.
    data.resize(2 * 506);
    std::string file = "\1ds2" + std::string(508, 0);
    for (const int block : {0, 1}) {
        // A frame is counted in the block where it starts. Twelve frames end at byte 492, so the
        // thirteenth starts in the first block and the second counts 0. Changing kFrames means
        // changing this 13.
        std::string bytes = std::string("\0\0\0", 3) + char(block == 0 ? 13 : 0) + std::string(2, 0);
        bytes += data.substr(size_t(block) * 506, 506);
        // Bytes are stored in swapped pairs, the block's head included, which moves the count from
        // byte 3 to byte 2.
        for (size_t i = 0; i < bytes.size(); i += 2) std::swap(bytes[i], bytes[i + 1]);
        file += bytes;
    }
    const std::string path = Save("a.ds2", file);
    // Must come before the tables are written, as it checks that without them the sound reports
    // NoInput.
    EXPECT_EQ(OpenSoundFile(path)->GetStatus(), LSoundStatus::NoInput);
    ASSERT_TRUE(WriteWholeFile(GetDssTablesPath(), tables));
    const LSoundSource sound = OpenSoundFile(path);
    EXPECT_EQ(sound->GetSampleRate(), 12000);
    ASSERT_EQ(sound->GetLength(), kFrames * 288);
    const Samples samples = ReadSamples(sound, kFrames * 288);
    for (int frame = 0; frame < kFrames; ++frame) {
        const double loudness = 100 * (frame + 1);
        // Dividing by 16 gives 16-bit values. In the first frame, with loudness 100, sample 0 is
        // near 13.6 and sample 6 near 96.7.
        EXPECT_NEAR(samples[size_t(frame) * 288] / 16, 0.13596 * loudness, 1) << frame;
        EXPECT_NEAR(samples[size_t(frame) * 288 + 6] / 16, (0.9516 + 0.0151) * loudness, 1) << frame;
        // Position 20 lies behind the pulses, so it must be silent to within one 16-bit step.
        EXPECT_NEAR(samples[size_t(frame) * 288 + 20], 0, 16) << frame;
    }
    ExpectSteadySource([&] { return OpenSoundFile(path); });
    TryDamaged(file, [](const std::string& damaged) { ReadSome(OpenSoundFile(Save("a.ds2", damaged))); });
}

TEST(ClipTrack, TakesClipsAnywhere) {
    std::vector<LAudioClip> clips;
    LPlainTaskContext task;
    for (const int32_t value : {16, 32}) {
        clips.emplace_back();
        ASSERT_EQ(CacheClip(task, MakeSound(Samples(100, value)), clips.back()), LResult::Done);
    }
    std::vector<int32_t> expected;
    LAudioTrackData track;
    std::mt19937 random(3);
    for (int i = 0; i < 30; ++i) {
        // May lie up to 49 samples behind the end. The fixed seed makes the positions the same in
        // each run.
        const auto at = size_t(random() % (expected.size() + 50));
        // A vector can't insert behind its end, so the gap is filled with zeros first; InsertClips
        // must leave the same silence.
        if (at > expected.size()) expected.resize(at);
        expected.insert(expected.begin() + ptrdiff_t(at), 100, i % 2 ? 32 : 16);
        InsertClips(track, int64_t(at), {clips[size_t(i % 2)]});
    }
    EXPECT_EQ(track.GetLength(), std::ssize(expected));
    EXPECT_EQ(ReadSamples(MakeTrackSource(track), std::ssize(expected), 77), expected);
    ExpectSteadySource([&] { return MakeTrackSource(track); });
    EXPECT_EQ(MakeTrackSource({})->GetStatus(), LSoundStatus::Silence);
}

TEST(MultitrackProject, MixesAllTracks) {
    const std::string folder = ScratchFolder(), data = JoinPath(folder, "song_data");
    const auto addBlock = [&](const std::string& name, int16_t value) {
        std::string block = "dns.";
        // The sound starts at 44: 4 bytes of mark, 5 numbers of 4 bytes and 20 characters. The 200
        // is the size of 100 samples of 2 bytes.
        for (const uint32_t number : {44U, 200U, 3U, 22050U, 1U}) AppendLittle(block, number, 4);
        block += "AudacityBlockFile112";
        for (int i = 0; i < 100; ++i) AppendLittle(block, uint16_t(value), 2);
        // The folders come from the name: e0a1b2c3.au lies in e0a/d1b.
        const std::string place = JoinPath(JoinPath(data, name.substr(0, 3)), "d" + name.substr(3, 2));
        CreateFolderTree(place);
        ASSERT_TRUE(WriteWholeFile(JoinPath(place, name), block));
    };
    addBlock("e0a1b2c3.au", 1);
    addBlock("e0a1b2c4.au", 2);
    const std::string path = JoinPath(folder, "song.aup");
    const auto load = [&](const std::string& name) {
        const std::string track =
            "<wavetrack rate='22050'><waveclip offset='%'><sequence><waveblock start='100'><simpleblockfile "
            "filename='#'/></waveblock></sequence></waveclip></wavetrack>";
        const auto fill = [&](const char* offset, const char* file) {
            std::string filled = track;
            filled.replace(filled.find('%'), 1, offset);
            return filled.replace(filled.find('#'), 1, file);
        };
        // The second track names a file outside the data folder; the other two must still be
        // mixed.
        EXPECT_TRUE(WriteWholeFile(path, "<project projname='" + name + "'>" + fill("0", "e0a1b2c3.au") +
                                             fill("0", "../../x.au") + fill("0.01", "e0a1b2c4.au") + "</project>"));
        LPlainTaskContext task;
        return ImportMultitrackProject(task, path);
    };
    const LSoundSource sound = load("song_data");
    EXPECT_EQ(sound->GetSampleRate(), 22050);
    // The last track starts at 0.01 s * 22050 = 220.5, rounded to 221. Adding 100 for the block's
    // start and 100 samples gives 421.
    ASSERT_EQ(sound->GetLength(), 421);  // that of the longest track
    const Samples samples = ReadSamples(sound, 421);
    EXPECT_EQ(samples[99], 0);
    // The value 1 comes out as 16, so tracks are summed and not divided by their number.
    EXPECT_EQ(samples[100], 16);
    EXPECT_EQ(samples[330], 32);
    // Project names that lead out of the project's folder must not be followed.
    EXPECT_FALSE(load("../song_data")->IsUsable());
    EXPECT_FALSE(load("..")->IsUsable());

    for (const char* const rate : {"1", "2000000000"}) {
        // Called for the file it writes, which undoes the change of the round before.
        load("song_data");
        std::string damaged = *ReadWholeFile(path);
        // Changes the rate of the first track alone, yet the mix then falls back to 44100.
        damaged.replace(damaged.find("22050"), 5, rate);
        ASSERT_TRUE(WriteWholeFile(path, damaged));
        LPlainTaskContext plain;
        EXPECT_EQ(ImportMultitrackProject(plain, path)->GetSampleRate(), 44100) << rate;
    }

    load("song_data");
    TryDamaged(
        *ReadWholeFile(path),
        [&](const std::string& damaged) {
            LPlainTaskContext task;
            ASSERT_TRUE(WriteWholeFile(path, damaged));
            const LSoundSource mix = ImportMultitrackProject(task, path);
            if (mix->IsUsable()) ReadSamples(mix, 500);
        },
        60);
}
