/*
 * Parses MIDI files into tracks of channel events and lists of tempo and signature changes, all
 * timed in absolute ticks, and turns them back into bytes with ticks as differences. Read checks
 * the header and picks one of two loops; both fetch chunks and feed them to ReadEvent, while a
 * Chunk carries the running tick and status from event to event. The time conversions walk the
 * tempo list, so it must be in order of ticks. For playback, Seek sets the next event of each
 * track and the next tempo, and GetEvents merges them from there, moving the same positions
 * forward.
 */
#include "audio/midi/midi_file.h"

#include <algorithm>
#include <limits>
#include <string_view>
#include <tuple>

#include "corelib/files/bytes.h"

namespace {

constexpr std::string_view kFileHead = "MThd", kTrackHead = "MTrk";
constexpr uint32_t kHeaderBytes = 6;
constexpr int kSingleTrack = 0, kTracks = 1, kSongs = 2;  // the formats of MIDI files
constexpr uint32_t kSmpteTime = 0x8000;                   // set if the division counts frames of a video
constexpr int32_t kUsualTempo = 500'000;
// Stays below the largest int64_t, about 9.22e18, so that GetNanoseconds can cast a time limited
// to it.
constexpr double kLongestTime = 9e18;  // in nanoseconds; only damaged files reach it

enum Status : uint8_t {
    kSysEx = 0xF0,
    kTimeCode = 0xF1,
    kSongPosition = 0xF2,
    kSongNumber = 0xF3,
    kSysExGoesOn = 0xF7,
    kMeta = 0xFF
};
enum MetaType : uint8_t {
    kNotice = 0x02,
    kName = 0x03,
    kEndOfTrack = 0x2F,
    kTempo = 0x51,
    kTimeSignature = 0x58,
    kKeySignature = 0x59,
};
enum Controller : uint8_t {
    kModulation = 1,
    kVolume = 7,
    kPan = 10,
    kExpression = 11,
    kFineModulation = 33,
    kSustain = 64,
    kPortamento = 65,
};

// Reads a number that is stored in groups of seven bits, the highest group first.
uint32_t ReadLength(LByteReader& reader) {
    // The top bit of a byte says that another group follows. The bytes 0x81 0x48 give 1 first,
    // then 1 << 7 | 0x48 = 200.
    uint32_t value = 0;
    uint8_t byte = 0;
    do {
        byte = reader.Byte();
        value = value << 7 | (byte & 0x7F);
    } while (byte & 0x80);
    return value;
}

void AppendLength(std::string& to, uint32_t value) {
    // Once a group isn't zero, `value >> shift` stays above zero for all lower groups, so zeros
    // inside the number are kept: 16384 becomes 0x81 0x80 0x00. The number 0 is written as the
    // single byte below.
    for (int shift = 28; shift > 0; shift -= 7)
        if (value >> shift) to += static_cast<char>((value >> shift & 0x7F) | 0x80);
    to += static_cast<char>(value & 0x7F);
}

// ReadEvent and Write both depend on this, so that they agree on where an event ends.
int CountDataBytes(const LMidiEvent& event) {
    return event.GetKind() == LMidiEvent::Program || event.GetKind() == LMidiEvent::ChannelPressure ? 1 : 2;
}

void AppendMeta(std::string& to, uint32_t delta, MetaType type, std::string_view data) {
    AppendLength(to, delta);
    to += static_cast<char>(kMeta);
    to += static_cast<char>(type);
    AppendLength(to, static_cast<uint32_t>(data.size()));
    to += data;
}

void AppendChunk(std::string& to, std::string_view head, std::string_view data) {
    to += head;
    AppendBig(to, static_cast<uint32_t>(data.size()), 4);
    to += data;
}

// Takes the last element for the latest, so the list must be sorted by tick.
template <class Changes>
int32_t LastTickOf(const Changes& changes) {
    return changes.empty() ? 0 : changes.back().tick;
}

// Events at the same tick are ordered: programs, then controllers, then notes.
void SortEvents(std::vector<LMidiEvent>& events) {
    // False sorts before true. A note, a controller and a program at tick 96 get (96, true, true),
    // (96, false, true) and (96, false, false), which puts the program first and the note last.
    // The sort is stable, so a note's end and the next start on the same channel aren't swapped.
    std::ranges::stable_sort(events, {}, [](const LMidiEvent& event) {
        return std::tuple(event.tick, event.GetKind() < LMidiEvent::KeyPressure, event.GetKind() != LMidiEvent::Program,
                          event.GetChannel());
    });
}

}  // namespace

// Reading

struct LMidiFile::Chunk {
    LByteReader bytes;
    int track;  // -1 if each channel gets a separate track
    // Wider than the ticks of events: a difference of up to 2^32 - 1 can be added without overflow
    // before ReadEvent checks the sum.
    int64_t tick = 0;
    uint8_t status = 0;  // the status of the last event; the next event may omit its status
    bool isOver = false;
};

LResult LMidiFile::Read(LFile& file, LTaskContext& task) {
    *this = {};
    char header[kFileHead.size() + 4 + kHeaderBytes];
    const std::string_view bytes(header, sizeof(header));
    if (file.ReadBytes(header, sizeof(header)) != sizeof(header)) return LResult::Failed;
    if (bytes.starts_with("RIFF") && bytes.substr(8).starts_with("RMID")) {  // other programs wrap the file like sound
        // The "RIFF" head, its size and "RMID" take 12 bytes, the head and size of the inner chunk
        // another 8. `bytes` views `header`, so the checks below see what is read here.
        constexpr uint64_t wrapperBytes = 20;
        if (!file.Seek(wrapperBytes) || file.ReadBytes(header, sizeof(header)) != sizeof(header))
            return LResult::Failed;
    }
    LByteReader reader(bytes.substr(kFileHead.size()));
    // The initializers run from left to right, so their order must match the order of the fields
    // in the file.
    const uint32_t headerBytes = reader.Big(4), form = reader.Big(2), count = reader.Big(2), ticks = reader.Big(2);
    if (!bytes.starts_with(kFileHead) || headerBytes != kHeaderBytes || form > kSongs) return LResult::Failed;
    // The time conversions divide by the division, so it can't be 0.
    if (ticks == 0 || ticks & kSmpteTime) return LResult::Failed;
    division = static_cast<int>(ticks);
    // A single track is split by channel, so ReadEvent adds tracks as channels occur. Otherwise
    // there is one slot for each promised track.
    const bool isSingle = form == kSingleTrack && count <= 1;  // some programs write this format for several tracks
    tracks.resize(isSingle ? 1 : count);
    return isSingle ? ReadSingleTrack(file, task) : ReadTracks(file, task, form == kSongs);
}

// Skips chunks that aren't tracks. Returns false if there is no other track, or the file ends within it.
bool LMidiFile::ReadChunk(LFile& file, std::string& chunk, bool& isEnd) const {
    for (bool hasSkipped = false;; hasSkipped = true) {
        char head[kTrackHead.size() + 4];
        const size_t got = file.ReadBytes(head, sizeof(head));
        // Only an end exactly where the next chunk would begin counts as a regular end. A partial
        // head, or an end after a skipped chunk, leaves this false.
        isEnd = got == 0 && !hasSkipped;
        if (got != sizeof(head)) return false;
        const uint32_t bytes = LByteReader({head + kTrackHead.size(), 4}).Big(4);
        // Checked before the resize, since a damaged size could otherwise request up to 4 GB. The
        // inner minimum keeps the unsigned subtraction from wrapping.
        if (bytes > file.Size() - std::min(file.Tell(), file.Size())) return false;
        if (std::string_view(head, sizeof(head)).starts_with(kTrackHead)) {
            chunk.resize(bytes);
            return file.ReadBytes(chunk.data(), bytes) == bytes;
        }
        if (!file.Skip(bytes)) return false;
    }
}

LResult LMidiFile::ReadSingleTrack(LFile& file, LTaskContext& task) {
    std::string data;
    bool isEnd = false;
    if (!ReadChunk(file, data, isEnd)) return LResult::Failed;
    Chunk chunk{.bytes = LByteReader(data), .track = -1};
    // `shown` is the number of bytes that were left at the last progress report. Bytes after the
    // end-of-track event are ignored.
    for (size_t shown = data.size(); chunk.bytes.Left() > 0 && !chunk.isOver;) {
        if (!ReadEvent(chunk)) return LResult::Failed;
        // Reports about 64 times for each track: with 6400 bytes, after every 100 or more. Below
        // 64 bytes the limit is 0, and each event reports.
        if (shown - chunk.bytes.Left() < data.size() / 64) continue;
        shown = chunk.bytes.Left();
        if (task.ShouldStop()) return LResult::Cancelled;
        task.SetProgress(1 - static_cast<double>(shown) / static_cast<double>(data.size()));
    }
    return LResult::Done;
}

// Tracks without events are dropped. Often the first track contains only the tempo of the song. With `areSongs`, each
// track is a song of its own, and they are played one after the other.
LResult LMidiFile::ReadTracks(LFile& file, LTaskContext& task, bool areSongs) {
    const size_t count = tracks.size();
    int64_t start = 0;
    int filled = 0;
    LResult result = LResult::Done;
    for (size_t i = 0; i < count && result == LResult::Done; ++i) {
        task.SetProgress(static_cast<double>(i) / static_cast<double>(count));
        std::string data;
        bool isEnd = false;
        if (!ReadChunk(file, data, isEnd)) {
            // A file that ends between two tracks is accepted even if its header promises more of
            // them.
            if (!isEnd) result = LResult::Failed;
            break;
        }
        // With `areSongs`, the ticks go on where the previous song ended: if that was at 960, a
        // first event with a difference of 10 gets tick 970.
        Chunk chunk{.bytes = LByteReader(data), .track = filled, .tick = start};
        // Without this, a song that sets no tempo would inherit the one of the song before. While
        // the list is empty, the usual tempo applies anyway.
        if (!tempos.empty() && areSongs) tempos.push_back({static_cast<int32_t>(start), kUsualTempo});
        while (chunk.bytes.Left() > 0 && !chunk.isOver && result == LResult::Done)
            if (!ReadEvent(chunk)) result = LResult::Failed;
        if (areSongs) start = std::min<int64_t>(chunk.tick, std::numeric_limits<int32_t>::max());
        // `filled` is at most `i`, so this slot exists. It is read even after a failure, which
        // keeps the events before the damage.
        LMidiTrack& track = tracks[static_cast<size_t>(filled)];
        if (i == 0 && title.empty()) title = track.name;
        if (!track.events.empty()) {
            ++filled;
        } else {
            // The next chunk reuses this slot and may have no name of its own.
            track.name.clear();
        }
        if (task.ShouldStop()) result = LResult::Cancelled;
    }
    tracks.resize(static_cast<size_t>(filled));
    const auto sort = [](auto& changes) {  // needed since they may come from several tracks
        std::ranges::stable_sort(changes, {}, [](const auto& change) { return change.tick; });
    };
    sort(tempos);
    sort(timeSignatures);
    sort(keySignatures);
    return result;
}

// Returns false if the rest of the chunk can't be decoded.
bool LMidiFile::ReadEvent(Chunk& chunk) {
    LByteReader& bytes = chunk.bytes;
    chunk.tick += ReadLength(bytes);
    if (bytes.HasFailed() || chunk.tick > std::numeric_limits<int32_t>::max()) return false;
    // A byte without the top bit is already data and must stay unread; the event then repeats the
    // last status. After 0x90 0x3C 0x40, the bytes 0x60 0x3C 0x00 are a difference of 96 and
    // another event of status 0x90.
    const uint8_t status = bytes.Peek() & 0x80 ? bytes.Byte() : chunk.status;
    // These leave `chunk.status` alone, so a channel event after them can still omit its status.
    if (status == kMeta || status == kSysEx || status == kSysExGoesOn) {
        const uint8_t type = status == kMeta ? bytes.Byte() : 0;
        const uint32_t length = ReadLength(bytes);
        const uint8_t* const data = bytes.Bytes(length);
        if (!data) return false;
        if (status == kMeta) ReadMetaEvent(chunk, {reinterpret_cast<const char*>(data), length}, type);
        return true;
    }
    // Reached if the first channel event of a chunk omits its status, as there is none to repeat.
    if (status < LMidiEvent::NoteOff) return false;
    if (status > kSysEx) {  // messages between devices, which only faulty programs store
        bytes.Skip(status == kSongPosition ? 2 : status == kTimeCode || status == kSongNumber ? 1 : 0);
        return !bytes.HasFailed();
    }
    chunk.status = status;
    LMidiEvent event{.tick = static_cast<int32_t>(chunk.tick), .status = status};
    // The mask keeps data below 0x80. In a written file, a higher byte would be taken for a
    // status.
    event.data1 = bytes.Byte() & 0x7F;
    if (CountDataBytes(event) == 2) event.data2 = bytes.Byte() & 0x7F;
    if (bytes.HasFailed()) return false;
    // In a single track, the first event on channel 9 creates tracks up to index 9, and those of
    // unused channels stay empty.
    const auto track = static_cast<size_t>(chunk.track < 0 ? event.GetChannel() : chunk.track);
    if (track >= tracks.size()) tracks.resize(track + 1);
    tracks[track].events.push_back(event);
    return true;
}

// Events that are too short for their type are ignored.
void LMidiFile::ReadMetaEvent(Chunk& chunk, std::string_view data, uint8_t type) {
    LByteReader bytes(data);
    const auto tick = static_cast<int32_t>(chunk.tick);
    // A single track stores its names in track 0, which exists since Read has created it.
    const auto track = static_cast<size_t>(std::max(chunk.track, 0));
    switch (type) {
        case kNotice: notice = data; break;
        case kName:
            tracks[track].name = data;
            // Later names replace the one of the track, but the title keeps the first that isn't
            // empty.
            if (chunk.track < 0 && title.empty()) title = data;
            break;
        case kEndOfTrack:
            chunk.isOver = true;
            // Also counts tracks that ReadTracks drops afterwards for having no events.
            endTick = std::max(endTick, tick);
            break;
        case kTempo:
            // The bytes 0x07 0xA1 0x20 give 500,000 microseconds per quarter note.
            if (data.size() >= 3) tempos.push_back({tick, static_cast<int32_t>(bytes.Big(3))});
            break;
        case kTimeSignature:
            // Braces guarantee that the four reads run from left to right. As arguments of a
            // function call, they could run in another order.
            if (data.size() >= 4)
                timeSignatures.push_back({tick, bytes.Byte(), bytes.Byte(), bytes.Byte(), bytes.Byte()});
            break;
        case kKeySignature:
            // The cast restores the sign: 0xFD becomes -3, which means three flats.
            if (data.size() >= 2) keySignatures.push_back({tick, static_cast<int8_t>(bytes.Byte()), bytes.Byte() != 0});
            break;
        default: break;
    }
}

// Writing

// Writes the texts, tempo and time signatures of the song into a separate first track.
bool LMidiFile::Write(LFile& file) const {
    std::string header, song;
    AppendBig(header, kTracks, 2);
    AppendBig(header, static_cast<uint32_t>(tracks.size() + 1), 2);
    AppendBig(header, static_cast<uint32_t>(division), 2);

    AppendMeta(song, 0, kNotice, notice);
    AppendMeta(song, 0, kName, title);
    int32_t last = 0;
    // Requires ascending ticks, since a negative difference would wrap to a huge one.
    const auto append = [&](int32_t tick, MetaType type, const std::string& data) {
        AppendMeta(song, static_cast<uint32_t>(tick - last), type, data);
        last = tick;
    };
    auto tempo = tempos.begin();
    for (auto time = timeSignatures.begin(); tempo != tempos.end() || time != timeSignatures.end();) {
        // Merges two sorted lists. At the same tick the time signature comes first: with a
        // signature at 0 and tempos at 0 and 96, the differences are 0, 0 and 96.
        if (time == timeSignatures.end() || (tempo != tempos.end() && tempo->tick < time->tick)) {
            std::string data;
            AppendBig(data, static_cast<uint32_t>(tempo->tempo), 3);
            append(tempo->tick, kTempo, data);
            ++tempo;
        } else {
            append(time->tick, kTimeSignature,
                   {static_cast<char>(time->numerator), static_cast<char>(time->denominator),
                    static_cast<char>(time->clocksPerClick), static_cast<char>(time->thirtySecondsPerQuarter)});
            ++time;
        }
    }
    AppendMeta(song, 0, kEndOfTrack, {});

    std::string bytes;
    AppendChunk(bytes, kFileHead, header);
    AppendChunk(bytes, kTrackHead, song);
    for (auto track = tracks.rbegin(); track != tracks.rend(); ++track) {
        std::string data;
        AppendMeta(data, 0, kName, track->name);
        last = 0;
        for (const LMidiEvent& event : track->events) {
            // `last` isn't moved here, so the next difference spans the gap: with events at 0, 50
            // and 100, the middle one skipped, 0 and 100 are written.
            if (event.isSkipped) continue;
            AppendLength(data, static_cast<uint32_t>(event.tick - last));
            last = event.tick;
            // The status is written for each event, even if it repeats the one before.
            data += static_cast<char>(event.status);
            data += static_cast<char>(event.data1);
            if (CountDataBytes(event) == 2) data += static_cast<char>(event.data2);
        }
        AppendMeta(data, 0, kEndOfTrack, {});
        AppendChunk(bytes, kTrackHead, data);
    }
    return file.WriteText(bytes);
}

// Time

int32_t LMidiFile::GetLastTick() const {
    int32_t last = std::max({LastTickOf(tempos), LastTickOf(timeSignatures), LastTickOf(keySignatures)});
    for (const LMidiTrack& track : tracks) last = std::max(last, LastTickOf(track.events));
    return last;
}

int64_t LMidiClock::GetNanoseconds(int32_t tick) {
    // Microseconds per quarter note times 1000, divided by the division, are the nanoseconds of a
    // tick. With division 48 and the usual tempo, 48 ticks last 500,000,000.
    const auto lastsUntil = [this](int32_t end) { return tempo_ * 1000 / file_.division * (end - startTick_); };
    // Closes each section of constant tempo that ends by `tick`. With division 48 and a change
    // from 500,000 to 250,000 at tick 96, tick 144 is at 1,000,000,000 + 250,000,000. `start_`
    // stays unrounded, so errors of rounding don't add up over many changes.
    for (; nextTempo_ < file_.tempos.size() && file_.tempos[nextTempo_].tick <= tick; ++nextTempo_) {
        const LMidiTempoChange& change = file_.tempos[nextTempo_];
        start_ += lastsUntil(change.tick);
        tempo_ = change.tempo;
        startTick_ = change.tick;
    }
    return static_cast<int64_t>(std::min(start_ + lastsUntil(tick) + 0.5, kLongestTime));
}

int32_t LMidiFile::NanosecondsToTicks(int64_t nanoseconds) const {
    double tempo = kUsualTempo, left = static_cast<double>(nanoseconds);
    int32_t since = 0;
    // The reverse of GetNanoseconds: takes off the length of each whole section, then divides the
    // rest by the length of a tick. In the example there, 1,250,000,000 leaves 250,000,000 after
    // tick 96, which is 48 more ticks.
    for (const LMidiTempoChange& change : tempos) {
        const double lasts = tempo * 1000 / division * (change.tick - since);
        if (left < lasts) break;
        left -= lasts;
        tempo = change.tempo;
        since = change.tick;
    }
    // At tempo 0 ticks take no time, and dividing by their length would fail, so the result is the
    // tick of the change. Otherwise it is rounded to the nearest tick.
    const double ticks = tempo > 0 ? since + left / (tempo * 1000 / division) + 0.5 : since;
    return static_cast<int32_t>(std::min<double>(ticks, std::numeric_limits<int32_t>::max()));
}

int32_t LMidiFile::MillisecondsToTicks(int64_t milliseconds) const {
    // The longest time that can be multiplied by 1,000,000 without overflow.
    constexpr int64_t kLongest = std::numeric_limits<int64_t>::max() / 1'000'000;
    return NanosecondsToTicks(std::clamp<int64_t>(milliseconds, 0, kLongest) * 1'000'000);
}

// Playing

void LMidiFile::Seek(int64_t milliseconds) {
    position_ = std::max<int64_t>(milliseconds, 0);
    const int32_t tick = MillisecondsToTicks(position_);
    for (LMidiTrack& track : tracks) {
        std::vector<LMidiEvent>& events = track.events;
        // Copies from the last Seek must go first, or the search below could find them in place of
        // the song's own events. A copy that is no longer in the list is passed over.
        for (const LMidiEvent& event : track.chased) {
            const auto added = std::ranges::find(events, event);
            if (added != events.end()) events.erase(added);
        }
        track.chased.clear();

        // Copies the latest wanted controller event at or before `tick` and moves the copy to
        // `tick`. With a pedal pressed at 100 and released at 200, a Seek to 150 adds the press at
        // 150. The copies are gathered in `chased` first, since inserting them would invalidate
        // the iterators.
        const auto chase = [&](auto isWanted) {
            const auto end = std::ranges::upper_bound(events, tick, {}, &LMidiEvent::tick);
            const auto found = std::find_if(std::make_reverse_iterator(end), events.rend(), [&](const LMidiEvent& one) {
                return one.GetKind() == LMidiEvent::Control && isWanted(one.data1);
            });
            if (found == events.rend()) return;
            track.chased.push_back(*found);
            track.chased.back().tick = tick;
        };
        chase([](uint8_t controller) { return controller == kSustain; });
        chase([](uint8_t controller) { return controller == kModulation || controller == kFineModulation; });
        chase([](uint8_t controller) { return controller == kPortamento; });
        chase([](uint8_t controller) { return controller == kPan; });
        chase([](uint8_t controller) { return controller == kExpression; });
        if (!track.chased.empty()) {
            events.insert(events.end(), track.chased.begin(), track.chased.end());
            SortEvents(events);
        }
        // Must follow the sorting, as the copies at `tick` have to be played too.
        track.next =
            static_cast<size_t>(std::ranges::lower_bound(events, tick, {}, &LMidiEvent::tick) - events.begin());
    }
    // Steps back to the tempo already in effect, so that GetEvents reports it again. With tempos
    // at 0, 96 and 192, tick 100 gives 2 - 1 = 1. The signed maximum covers an empty list and a
    // first tempo after `tick`.
    const auto after = std::ranges::upper_bound(tempos, tick, {}, &LMidiTempoChange::tick) - tempos.begin();
    nextTempo_ = static_cast<size_t>(std::max<ptrdiff_t>(after - 1, 0));
}

// Returns the track whose next event is the earliest. For events at the same tick, the last track wins. Returns null if
// all tracks have ended.
LMidiTrack* LMidiFile::FindNextTrack() {
    // Volume events are passed over here, so Seek has no need to repeat them.
    const auto isPlayed = [](const LMidiEvent& event) {
        return !event.isSkipped && (event.GetKind() != LMidiEvent::Control || event.data1 != kVolume);
    };
    LMidiTrack* next = nullptr;
    // Moves `next` past events that aren't played, but not past the one it finds, so repeated
    // calls give the same track until GetEvents takes the event.
    for (auto track = tracks.rbegin(); track != tracks.rend(); ++track) {
        while (track->next < track->events.size() && !isPlayed(track->events[track->next])) ++track->next;
        if (track->next == track->events.size()) continue;
        if (!next || track->events[track->next].tick < next->events[next->next].tick) next = &*track;
    }
    return next;
}

int32_t LMidiFile::GetNextTick() {
    const LMidiTrack* const track = FindNextTrack();
    const bool hasTempo = nextTempo_ < tempos.size();
    if (!track) return hasTempo ? tempos[nextTempo_].tick : GetLastTick();
    const int32_t tick = track->events[track->next].tick;
    return hasTempo ? std::min(tick, tempos[nextTempo_].tick) : tick;
}

int LMidiFile::GetEvents(std::span<LMidiPlayEvent> events, int64_t milliseconds) {
    if (events.empty()) return 0;
    const int64_t end = position_ + milliseconds;
    // The span is compared in ticks, and `start` also serves as the lowest tick for the results.
    const int32_t start = MillisecondsToTicks(position_), endTick = MillisecondsToTicks(end);
    const int32_t next = GetNextTick();
    if (next > GetLastTick() || end < TicksToMilliseconds(next)) {
        position_ = end;
        events[0] = {LMidiPlayEvent::End, endTick};
        return 1;
    }
    // Also reached when nothing is left to play. The position stays unchanged.
    if (!FindNextTrack()) return 0;

    int count = 0;
    for (LMidiPlayEvent& entry : events) {
        ++count;
        LMidiTrack* const track = FindNextTrack();
        const LMidiEvent* const event = track ? &track->events[track->next] : nullptr;
        const LMidiTempoChange* const tempo = nextTempo_ < tempos.size() ? &tempos[nextTempo_] : nullptr;
        // A tempo at the same tick goes first, so that the event is already played at the new
        // speed.
        if (event && event->tick <= endTick && (!tempo || event->tick < tempo->tick)) {
            // A note with status 0x90, key 0x3C and velocity 0x40 becomes 0x403C90.
            const uint32_t message = event->status | event->data1 << 8 | event->data2 << 16;
            entry = {LMidiPlayEvent::Channel, std::max(start, event->tick), message};
            ++track->next;
            if (tempo) position_ = TicksToMilliseconds(tempo->tick);
        } else if (tempo && tempo->tick <= endTick) {
            // A tempo that Seek repeats began earlier; raising its tick to `start` places it
            // within the span.
            entry = {LMidiPlayEvent::Tempo, std::max(start, tempo->tick), static_cast<uint32_t>(tempo->tempo)};
            ++nextTempo_;
        } else {
            entry = {LMidiPlayEvent::End, endTick};
            position_ = end;
            break;
        }
    }
    return count;
}
