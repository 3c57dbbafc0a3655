// MIDI files in memory: the events of each track, the tempo and the signatures. They can be changed and written again.
//
//   LMidiFile song;
//   if (song.Read(file, task) != LResult::Done) ...
//   for (const LMidiTrack& track : song.tracks) ...
//
// Ticks are fractions of a quarter note. Their length in time depends on the tempo.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/files/file.h"
#include "corelib/threads/task_context.h"

struct LMidiEvent {  // an event of one of the 16 channels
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
    // `status` is the kind and the channel; Program and ChannelPressure don't use `data2`.
    uint8_t status = 0, data1 = 0, data2 = 0;
    bool isSkipped = false;  // skipped events are neither played nor written

    uint8_t GetKind() const { return status & 0xF0; }
    uint8_t GetChannel() const { return status & 0x0F; }
    bool operator==(const LMidiEvent&) const = default;
};

struct LMidiTrack {
    std::string name;
    std::vector<LMidiEvent> events;  // in order of their ticks

    // The state of playback with LMidiFile::GetEvents.
    std::vector<LMidiEvent> chased = {};  // the events that the last Seek has added
    size_t next = 0;
};

struct LMidiTempoChange {
    int32_t tick = 0;
    int32_t tempo = 500'000;  // in microseconds per quarter note
};

struct LMidiTimeSignature {
    int32_t tick = 0;
    uint8_t numerator = 4, denominator = 2;  // the denominator is stored as a power of 2
    uint8_t clocksPerClick = 24, thirtySecondsPerQuarter = 8;
};

struct LMidiKeySignature {
    int32_t tick = 0;
    int8_t sharps = 0;  // negative for flats
    bool isMinor = false;
};

// A result of GetEvents: an event of a channel, a new tempo, or the end of the requested time span.
struct LMidiPlayEvent {
    enum Kind : uint8_t { End, Tempo, Channel };

    Kind kind = End;
    int32_t tick = 0;
    uint32_t message = 0;  // the new tempo, or the bytes of the event with the status in the lowest byte
};

class LMidiFile;

// Converts ticks to times. The ticks must be passed in ascending order.
class LMidiClock {
public:
    explicit LMidiClock(const LMidiFile& file) : file_(file) {}
    int64_t GetNanoseconds(int32_t tick);

private:
    const LMidiFile& file_;
    size_t nextTempo_ = 0;
    double tempo_ = 500'000, start_ = 0;  // the tempo before the tick, and the time at which it began
    int32_t startTick_ = 0;
};

class LMidiFile {
public:
    std::vector<LMidiTrack> tracks;
    std::vector<LMidiTempoChange> tempos;
    std::vector<LMidiTimeSignature> timeSignatures;
    std::vector<LMidiKeySignature> keySignatures;
    std::string notice, title;
    int division = 48;    // ticks per quarter note
    int32_t endTick = 0;  // where the longest track ends, which may be after its last event; 0 if it isn't known

    // Returns Failed if the file isn't a MIDI file or is damaged. The contents before the damage are kept.
    LResult Read(LFile& file, LTaskContext& task);
    bool Write(LFile& file) const;  // writes at the file's current position

    int32_t GetLastTick() const;
    int64_t GetLength() const { return TicksToMilliseconds(GetLastTick()); }

    int64_t TicksToNanoseconds(int32_t tick) const { return LMidiClock(*this).GetNanoseconds(tick); }
    int32_t NanosecondsToTicks(int64_t nanoseconds) const;
    int64_t TicksToMilliseconds(int32_t tick) const { return TicksToNanoseconds(tick) / 1'000'000; }
    int32_t MillisecondsToTicks(int64_t milliseconds) const;

    // These play the file step by step. Seek repeats the controller events, such as pedals, that are in effect at the
    // new position.
    int64_t GetPosition() const { return position_; }  // in milliseconds
    void Seek(int64_t milliseconds);
    // Stores the events of the next `milliseconds`, followed by an End event, and returns their number. If `events` is
    // too short, the End is missing, and the next call continues. Volume events are left out. Returns 0 if only tempo
    // changes remain.
    int GetEvents(std::span<LMidiPlayEvent> events, int64_t milliseconds);

private:
    struct Chunk;
    bool ReadEvent(Chunk& chunk);
    void ReadMetaEvent(Chunk& chunk, std::string_view data, uint8_t type);
    bool ReadChunk(LFile& file, std::string& chunk, bool& isEnd) const;
    LResult ReadSingleTrack(LFile& file, LTaskContext& task);
    LResult ReadTracks(LFile& file, LTaskContext& task, bool areSongs);

    LMidiTrack* FindNextTrack();
    int32_t GetNextTick();

    int64_t position_ = 0;
    size_t nextTempo_ = 0;
};
