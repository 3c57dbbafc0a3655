// MIDI files in memory: the events of each track, the tempo and the signatures, which can be changed and written again.
//
//   LMidiFile song;
//   if (song.Read(file, task) != LResult::Done) ...
//   for (const LMidiTrack& track : song.tracks) ...
//
// A tick is a part of a quarter note; only the tempo says how long it lasts.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/files/file.h"
#include "corelib/threads/task_context.h"

struct LMidiEvent {  // of a channel
    enum Kind : uint8_t {
        NoteOff = 0x80,
        NoteOn = 0x90,
        KeyPressure = 0xA0,
        Control = 0xB0,
        Program = 0xC0,
        ChannelPressure = 0xD0,
        PitchBend = 0xE0,
    };

    int32_t tick = 0;
    uint8_t status = 0, data1 = 0, data2 = 0;  // the kind and the channel; programs and channel pressure have one byte
    bool isSkipped = false;                    // neither played nor written

    uint8_t GetKind() const { return status & 0xF0; }
    uint8_t GetChannel() const { return status & 0x0F; }
    bool operator==(const LMidiEvent&) const = default;
};

struct LMidiTrack {
    std::string name;
    std::vector<LMidiEvent> events;  // by their ticks

    // Of playing it with LMidiFile::GetEvents.
    std::vector<LMidiEvent> chased = {};  // what the last Seek has added to the events
    size_t next = 0;
};

struct LMidiTempoChange {
    int32_t tick = 0;
    int32_t tempo = 500'000;  // microseconds per quarter note
};

struct LMidiTimeSignature {
    int32_t tick = 0;
    uint8_t numerator = 4, denominator = 2;  // the latter as a power of 2
    uint8_t clocksPerClick = 24, thirtySecondsPerQuarter = 8;
};

struct LMidiKeySignature {
    int32_t tick = 0;
    int8_t sharps = 0;  // below 0: flats
    bool isMinor = false;
};

// What GetEvents hands out: an event of a channel, a new tempo, or the end of what was asked for.
struct LMidiPlayEvent {
    enum Kind : uint8_t { End, Tempo, Channel };

    Kind kind = End;
    int32_t tick = 0;
    uint32_t message = 0;  // the tempo, or the event's bytes with its status lowest
};

class LMidiFile;

// Tells when ticks happen, for ticks that are asked for in their order.
class LMidiClock {
public:
    explicit LMidiClock(const LMidiFile& file) : file_(file) {}
    int64_t GetNanoseconds(int32_t tick);

private:
    const LMidiFile& file_;
    size_t nextTempo_ = 0;
    double tempo_ = 500'000, start_ = 0;  // the tempo and the time of the last change before the tick
    int32_t startTick_ = 0;
};

class LMidiFile {
public:
    std::vector<LMidiTrack> tracks;
    std::vector<LMidiTempoChange> tempos;
    std::vector<LMidiTimeSignature> timeSignatures;
    std::vector<LMidiKeySignature> keySignatures;
    std::string notice, title;
    int division = 48;  // ticks per quarter note

    // Failed: it isn't a MIDI file, or it is damaged. What came before that is there.
    LResult Read(LFile& file, LTaskContext& task);
    bool Write(LFile& file) const;  // at its present position

    int32_t GetLastTick() const;
    int64_t GetLength() const { return TicksToMilliseconds(GetLastTick()); }

    int64_t TicksToNanoseconds(int32_t tick) const { return LMidiClock(*this).GetNanoseconds(tick); }
    int32_t NanosecondsToTicks(int64_t nanoseconds) const;
    int64_t TicksToMilliseconds(int32_t tick) const { return TicksToNanoseconds(tick) / 1'000'000; }
    int32_t MillisecondsToTicks(int64_t milliseconds) const;

    // Playing piece by piece. Seek sends the pedals and other controllers again that are in force there.
    int64_t GetPosition() const { return position_; }  // milliseconds
    void Seek(int64_t milliseconds);
    // The events of the next so many milliseconds, with an End behind them; returns how many there are. Without the End
    // there was no room for more: ask again. The volume isn't among them.
    int GetEvents(std::span<LMidiPlayEvent> events, int64_t milliseconds);

private:
    struct Chunk;
    bool ReadEvent(Chunk& chunk);
    void ReadMetaEvent(Chunk& chunk, std::string_view data, uint8_t type);
    bool ReadChunk(LFile& file, std::string& chunk, bool& isEnd) const;
    LResult ReadSingleTrack(LFile& file, LTaskContext& task);
    LResult ReadTracks(LFile& file, LTaskContext& task);

    LMidiTrack* FindNextTrack();
    int32_t GetNextTick();

    int64_t position_ = 0;
    size_t nextTempo_ = 0;
};
