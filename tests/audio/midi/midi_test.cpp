/*
 * Checks that songs survive being written and read, that odd files are understood and damaged ones
 * refused, and that playing gives the right events and sound at the right time. Bytes joined by
 * Chunk, Header and Bytes go through Read, which puts them into a real file first. Songs from
 * MakeSong go through Save, and from there to an outside tool or the player. Expected times follow
 * from 96 ticks to a quarter note and the tempo in force.
 */
#include <algorithm>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "audio/files/open.h"
#include "audio/midi/midi_player.h"
#include "corelib/files/bytes.h"
#include "corelib/files/path.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Event = LMidiEvent;

constexpr int kFadeOut = 2 * 44100;  // the frames after the end of a song

std::string Chunk(const char* head, const std::string& data) {
    std::string chunk = head;
    AppendBig(chunk, uint32_t(data.size()), 4);
    return chunk + data;
}

std::string Header(int form, int tracks, int division = 96) {
    std::string header;
    for (const int number : {form, tracks, division}) AppendBig(header, uint32_t(number), 2);
    return Chunk("MThd", header);
}

std::string Bytes(std::initializer_list<int> bytes) { return {bytes.begin(), bytes.end()}; }

// The song may still hold an earlier one, which has to be replaced: one test reads 10 tracks and
// then 2 into the same object.
LResult Read(const std::string& bytes, LMidiFile& song) {
    const std::string path = JoinPath(ScratchFolder(), "song.mid");
    EXPECT_TRUE(WriteWholeFile(path, bytes));
    LFile file;
    EXPECT_TRUE(file.Open(path, LFile::Read));
    LPlainTaskContext task;
    return song.Read(file, task);
}

std::string Save(const LMidiFile& song) {
    std::string path = JoinPath(ScratchFolder(), "song.mid");
    LFile file;
    EXPECT_TRUE(file.Open(path, LFile::Write));
    EXPECT_TRUE(song.Write(file));
    return path;
}

// A quarter note lasts half a second up to tick 96, then a quarter of a second.
LMidiFile MakeSong() {
    LMidiFile song;
    song.division = 96;
    // A length above 127 takes two bytes in the file, here 0x81 0x48 for 128 + 72 = 200.
    song.title = std::string(200, 't');
    song.tempos = {{0, 500'000}, {96, 250'000}};
    song.timeSignatures = {{0, 3, 2, 24, 8}};
    song.tracks = {{"Piano", {{0, 0xC0, 0}, {0, 0x90, 60, 100}, {96, 0x80, 60, 0}}},
                   {"Organ", {{96, 0xC1, 19}, {96, 0x91, 72, 100}, {192, 0x81, 72, 0}}}};
    return song;
}

double Loudness(const Samples& samples, int64_t from, int64_t to) {
    // Frames have 2 samples, hence the doubled offsets. The range must not be empty and must lie
    // within the samples.
    return *std::max_element(samples.begin() + 2 * from, samples.begin() + 2 * to);
}

}  // namespace

TEST(MidiFile, IsReadAsItWasWritten) {
    const LMidiFile song = MakeSong();
    const std::string path = Save(song), listed = RunTool("midicsv " + path);
    // midicsv counts tracks from 1 and the first holds the tempos, so the organ is number 2 and
    // the piano number 3.
    for (const char* line : {"1, 96, Tempo, 250000", "1, 0, Time_signature, 3, 2, 24, 8", "2, 96, Program_c, 1, 19",
                             "3, 96, Note_off_c, 0, 60, 0"})
        EXPECT_THAT(listed, HasSubstr(line));

    LMidiFile again;
    EXPECT_EQ(Read(*ReadWholeFile(path), again), LResult::Done);
    ASSERT_EQ(again.tracks.size(), 2);  // the last track is written first
    EXPECT_EQ(again.tracks[0].events, song.tracks[1].events);
    EXPECT_EQ(again.tracks[1].events, song.tracks[0].events);
    EXPECT_EQ(again.tracks[1].name, "Piano");
    EXPECT_EQ(again.title, song.title);
    EXPECT_EQ(again.GetLength(), 750);
}

TEST(MidiFile, TracksHoldWhatIsPlayed) {
    const std::string note = Bytes({0, 0x90, 60, 100, 48, 60, 0});  // the second event leaves out its status
    LMidiFile song;
    // The one track of form 0 is split by channel, so channel 9 fills the tenth track and those
    // between stay empty. Its delta of 0 counts from the event before it, on another channel,
    // which gives tick 48. Bytes after the end mark are ignored.
    EXPECT_EQ(Read(Header(0, 1) + Chunk("MTrk", note + Bytes({0, 0x99, 35, 90, 0, 0xFF, 0x2F, 0, 1, 2, 3})), song),
              LResult::Done);
    ASSERT_EQ(song.tracks.size(), 10);  // a track for each channel
    EXPECT_THAT(song.tracks[0].events, ElementsAre(Event{0, 0x90, 60, 100}, Event{48, 0x90, 60, 0}));
    EXPECT_THAT(song.tracks[9].events, ElementsAre(Event{48, 0x99, 35, 90}));

    const std::string name = Bytes({0, 0xFF, 3, 2, 'a', 'b'});
    // The middle track has a name but no events. It is dropped, and its name doesn't pass to the
    // next one.
    EXPECT_EQ(Read(Header(1, 3) + Chunk("MTrk", note) + Chunk("MTrk", name) + Chunk("MTrk", note), song),
              LResult::Done);
    EXPECT_EQ(song.tracks.size(), 2);
    EXPECT_EQ(song.tracks[1].name, "");
}

TEST(MidiFile, UnusualFiles) {
    // The 0xF1 event is skipped with its data byte, but its delta of 48 still counts, so the note
    // ends at 96.
    const std::string note = Bytes({48, 0x90, 60, 100, 48, 0xF1, 5, 0, 0x80, 60, 0, 0, 0xFF, 0x2F, 0});
    const std::string fast = Bytes({0, 0xFF, 0x51, 3, 1, 0, 0});
    LMidiFile song;
    // Songs in a row, with a chunk that isn't a track.
    EXPECT_EQ(Read(Header(2, 2) + Chunk("MTrk", fast + note) + Chunk("XFIH", "abc") + Chunk("MTrk", note), song),
              LResult::Done);
    ASSERT_EQ(song.tracks.size(), 2);
    EXPECT_THAT(song.tracks[0].events, ElementsAre(Event{48, 0x90, 60, 100}, Event{96, 0x80, 60, 0}));
    // The second song starts where the first one ended, so its note at 48 moves to 96 + 48 = 144.
    EXPECT_THAT(song.tracks[1].events, ElementsAre(Event{144, 0x90, 60, 100}, Event{192, 0x80, 60, 0}));
    // At 0x010000 microseconds a quarter note, 96 ticks take 65.5 milliseconds, cut to 65. The
    // second song sets no tempo and gets 500.
    EXPECT_EQ(song.GetLength(), 65 + 500) << "each song has its own tempo";

    const std::string wrapper("RIFF\x60\0\0\0RMIDdata\x54\0\0\0", 20);
    // Unlike the songs of form 2, these two tracks both start at tick 0.
    EXPECT_EQ(Read(wrapper + Header(0, 2) + Chunk("MTrk", note) + Chunk("MTrk", note), song), LResult::Done);
    ASSERT_EQ(song.tracks.size(), 2);
    EXPECT_EQ(song.tracks[1].events, song.tracks[0].events);
}

TEST(MidiFile, DamageIsNoticed) {
    const std::string note = Bytes({0, 0x90, 60, 100});
    // In the case of the cut chunk, 24 bytes are the header's 14, the 8 that open the track and 2
    // of the note's 4.
    const struct {
        const char* what;
        std::string bytes;
    } cases[] = {
        {"no ticks", Header(1, 1, 0) + Chunk("MTrk", note)},
        {"frames", Header(1, 1, 0xE728) + Chunk("MTrk", note)},
        {"an unknown kind", Header(3, 1) + Chunk("MTrk", note)},
        {"no status", Header(1, 1) + Chunk("MTrk", Bytes({0, 60, 100}))},
        {"text past the end", Header(0, 1) + Chunk("MTrk", Bytes({0, 0xFF, 3, 100, 'a'}))},
        {"chunk past the end", (Header(0, 1) + Chunk("MTrk", note)).substr(0, 24)},
        {"no track", Header(1, 1) + Chunk("MTrj", note)},
    };
    for (const auto& [what, bytes] : cases) {
        LMidiFile song;
        EXPECT_EQ(Read(bytes, song), LResult::Failed) << what;
    }
    LMidiFile song;
    // A tempo needs 3 bytes. One with a single byte is passed over, and the rest of the track is
    // still read.
    const std::string shortTempo = Bytes({0, 0xFF, 0x51, 1, 7});
    EXPECT_EQ(Read(Header(1, 1) + Chunk("MTrk", shortTempo + note), song), LResult::Done);
    EXPECT_TRUE(song.tempos.empty());
}

TEST(MidiFile, SurvivesDamage) {
    TryDamaged(*ReadWholeFile(Save(MakeSong())), [](const std::string& damaged) {
        LMidiFile song;
        // Either result will do, but the song must stay usable even after a failed Read.
        std::ignore = Read(damaged, song);
        EXPECT_GE(song.GetLength(), 0);
        song.Seek(300);
        LMidiPlayEvent events[16];
        song.GetEvents(events, 500);
        EXPECT_TRUE(FileExists(Save(song)));
    });
}

TEST(MidiFile, TicksAndTime) {
    const LMidiFile song = MakeSong();
    // Tick 384 lies beyond the last event and still converts, at the last tempo: 500 + 3 * 250 =
    // 1250.
    for (const auto& [tick, milliseconds] : {std::pair{0, 0}, {48, 250}, {96, 500}, {192, 750}, {384, 1250}}) {
        EXPECT_EQ(song.TicksToMilliseconds(tick), milliseconds);
        EXPECT_EQ(song.MillisecondsToTicks(milliseconds), tick);
    }
    EXPECT_EQ(LMidiFile().TicksToMilliseconds(48), 500);
}

TEST(MidiFile, PlaysFromAnyPlace) {
    LMidiFile song = MakeSong();
    song.tracks[0].events.insert(song.tracks[0].events.begin() + 1, {Event{0, 0xB0, 64, 127}, Event{0, 0xB0, 7, 90}});
    const std::vector<Event> events = song.tracks[0].events;
    LMidiPlayEvent played[8];
    song.Seek(250);
    // Seeking to 250 repeats the tempo and the pedal in force there, but not the program, the
    // volume or the note already begun. The status is the lowest byte of a message, so B0 40 7F
    // becomes 0x7F40B0. At tick 96 the tempo comes first, then the second track before the first.
    ASSERT_EQ(song.GetEvents(played, 300), 7);
    const std::pair<LMidiPlayEvent::Kind, uint32_t> expected[] = {
        {LMidiPlayEvent::Tempo, 500'000},  {LMidiPlayEvent::Channel, 0x7F40B0},  {LMidiPlayEvent::Tempo, 250'000},
        {LMidiPlayEvent::Channel, 0x13C1}, {LMidiPlayEvent::Channel, 0x6448'91}, {LMidiPlayEvent::Channel, 0x3C80},
        {LMidiPlayEvent::End, 0}};
    for (size_t i = 0; i < std::size(expected); ++i)
        EXPECT_EQ(std::pair(played[i].kind, played[i].message), expected[i]) << i;
    EXPECT_EQ(song.GetPosition(), 550);
    // Seeking adds pedal events. They are removed again, and nothing else is.
    song.Seek(0);
    song.Seek(400);
    song.Seek(0);
    // Four calls of Seek leave one added event behind, not one for each call.
    EXPECT_EQ(song.tracks[0].events.size(), events.size() + 1);
    for (const Event& event : events) EXPECT_THAT(song.tracks[0].events, testing::Contains(event));

    song.tempos = {{96, 250'000}, {192, 500'000}};
    // This is tick 240, behind both changes. After going back, the change at tick 96 has to come
    // again, at 500 milliseconds and so within the 600 asked for.
    song.Seek(1000);
    song.Seek(0);
    const int count = song.GetEvents(played, 600);
    EXPECT_TRUE(std::any_of(played, played + count, [](const LMidiPlayEvent& one) { return one.message == 250'000; }))
        << "going back behind the first change of the tempo";
}

TEST(MidiPlayer, PlaysInstrumentsInTheirTime) {
    ASSERT_TRUE(HasMidiInstruments());
    LMidiFile song = MakeSong();
    song.tracks[0].events = {{96, 0x90, 69, 100}, {192, 0x80, 69, 0}};
    song.tracks.pop_back();
    const auto play = [&] {
        const LSoundSource sound = OpenSoundFile(Save(song));
        EXPECT_EQ(sound->GetLength(), 33075 + kFadeOut);
        return ReadSamples(sound, 33075, 1000);
    };
    const Samples piano = play();
    // The note starts after half a second, at frame 22050. The two ranges leave a few frames free
    // on either side of it.
    EXPECT_LT(Loudness(piano, 0, 22000), 100);
    EXPECT_GT(Loudness(piano, 22100, 33000), 15000);
    EXPECT_GT(ToneLevel({piano.begin() + 2 * 24000, piano.end()}, 440, 44100, 2), 2000);

    song.tracks[0].events.insert(song.tracks[0].events.begin(), {0, 0xC0, 73});
    EXPECT_NE(play(), piano);
}

// An organ holds a note. The track ends two seconds after its last event.
TEST(MidiPlayer, PlaysToTheEndOfTheTrack) {
    // 0x83 0x00 is 3 * 128 = 384 ticks, or four quarter notes of half a second. The note is never
    // released, so it has to fade out after the end of the song.
    const std::string track = Bytes({0, 0xC0, 19, 0, 0x90, 60, 100, 0x83, 0x00, 0xFF, 0x2F, 0});
    const std::string path = JoinPath(ScratchFolder(), "organ.mid");
    ASSERT_TRUE(WriteWholeFile(path, Header(0, 1) + Chunk("MTrk", track)));
    const LSoundSource sound = OpenSoundFile(path);
    ASSERT_EQ(sound->GetLength(), 2 * 44100 + kFadeOut);
    const Samples samples = ReadSamples(sound, sound->GetLength());
    EXPECT_GT(Loudness(samples, 80000, 88000), 15000);
    EXPECT_LT(Loudness(samples, sound->GetLength() - 4000, sound->GetLength()), 300);
}

TEST(MidiPlayer, PlaysOneTrackAlone) {
    const LMidiFile song = MakeSong();
    const auto isHeardAtFirst = [&](std::optional<size_t> track) {
        // The organ starts at frame 22050, so when it plays alone nothing is heard in this range.
        return Loudness(ReadSamples(MakeMidiPlayer(song, 44100, track), 33075), 1000, 20000) > 10000;
    };
    EXPECT_TRUE(isHeardAtFirst({}));
    EXPECT_TRUE(isHeardAtFirst(0));
    EXPECT_FALSE(isHeardAtFirst(1));
    EXPECT_TRUE(isHeardAtFirst(2));  // no track is solo, so all play
}
