/*
 * Renders a song to stereo samples through the platform's synthesizer. The events of the chosen
 * tracks are merged into one list, with the frame at which each is due. Decoding then alternates
 * between sending the due events and rendering up to the next one, and seeking replays the list
 * without its notes. Both share the position and the index of the next event, which must be moved
 * together.
 */
#include "audio/midi/midi_player.h"

#include <algorithm>
#include <array>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/files/readers.h"
#include "corelib/base/geometry.h"
#include "platform/synthesizer.h"

namespace {

constexpr int kSampleRate = 44100, kChannels = 2;
// Also the size of the buffers the synthesizer renders into, so DecodeBlock must not ask for more.
constexpr int kBlock = 1024;                        // the most frames to render at once
constexpr int64_t kLongestSong = 24 * 3'600'000LL;  // in milliseconds; longer songs indicate a damaged file
constexpr int64_t kFadeOut = 2000;                  // in milliseconds; the last notes are still heard after the song

class LMidiPlayer : public LSoundDecoder {
public:
    LMidiPlayer(std::unique_ptr<platform::Synthesizer> synthesizer, const LMidiFile& song, int32_t sampleRate,
                std::optional<size_t> soloTrack, int64_t length)
        : synthesizer_(std::move(synthesizer)), length_(length) {
        for (size_t i = 0; i < song.tracks.size(); ++i) {
            // Without a solo track, `i` is compared with itself and no track is left out.
            if (soloTrack.value_or(i) != i) continue;
            for (const LMidiEvent& event : song.tracks[i].events)
                if (!event.isSkipped) events_.push_back({0, event});
        }
        // Must come before the times are computed, since the clock needs ascending ticks. Events
        // at the same tick keep the order of their tracks.
        std::ranges::stable_sort(events_, {}, [](const Event& one) { return one.event.tick; });
        LMidiClock clock(song);
        // Dividing by 1000 first keeps the product in range: 24 hours in nanoseconds times a rate
        // of 192,000 would overflow. At 44,100, an event at 1.5 seconds gives 1,500,000 * 44,100 /
        // 1,000,000 = 66,150.
        for (Event& one : events_) one.frame = clock.GetNanoseconds(one.event.tick) / 1000 * sampleRate / 1'000'000;
        // Appended behind the song's events, so these are sent after the last of them, when only
        // the fade-out is left.
        ReleaseNotes(length - MillisecondsToSamples(kFadeOut, sampleRate));
    }

    bool DecodeBlock(std::vector<int32_t>& block) override {
        if (position_ >= length_) return false;
        for (; next_ < events_.size() && events_[next_].frame <= position_; ++next_) Send(events_[next_].event);
        int64_t frames = std::min<int64_t>(kBlock, length_ - position_);
        // Ends the block where the next event is due, so that it takes effect at its exact frame:
        // at position 1000 with an event at 1500, 500 frames are rendered. The loop above has sent
        // everything due, so at least one frame remains.
        if (next_ < events_.size()) frames = std::min(frames, events_[next_].frame - position_);
        synthesizer_->render(left_.data(), right_.data(), static_cast<int>(frames));
        position_ += frames;
        block.reserve(static_cast<size_t>(frames * kChannels));
        for (size_t i = 0; i < static_cast<size_t>(frames); ++i) {
            block.push_back(static_cast<int32_t>(left_[i] * kFullScale));
            block.push_back(static_cast<int32_t>(right_[i] * kFullScale));
        }
        return true;
    }

    // Applies all earlier programs and controllers. Notes that began before `frame` aren't played.
    int64_t Seek(int64_t frame) override {
        // Clears notes and controllers from the old position before the earlier ones are sent
        // again.
        synthesizer_->reset();
        // Events exactly at `frame` are left for DecodeBlock, including notes that start there.
        for (next_ = 0; next_ < events_.size() && events_[next_].frame < frame; ++next_)
            if (events_[next_].event.GetKind() > LMidiEvent::KeyPressure) Send(events_[next_].event);
        return position_ = frame;
    }

private:
    struct Event {
        int64_t frame;  // the time of the event
        LMidiEvent event;
    };

    // Adds events that end all notes, also those that a pedal holds.
    void ReleaseNotes(int64_t frame) {
        // Both are needed, since a note held by the pedal goes on after the "all notes off"
        // message. The value stays 0, which releases the pedal.
        constexpr uint8_t pedal = 64, allNotes = 123;
        for (uint8_t channel = 0; channel < 16; ++channel)
            for (const uint8_t control : {pedal, allNotes})
                events_.push_back({frame, {.status = uint8_t(LMidiEvent::Control | channel), .data1 = control}});
    }

    void Send(const LMidiEvent& event) { synthesizer_->send(event.status, event.data1, event.data2); }

    const std::unique_ptr<platform::Synthesizer> synthesizer_;
    std::vector<Event> events_;
    // In frames, with the fade-out included.
    const int64_t length_;
    int64_t position_ = 0;
    size_t next_ = 0;
    std::array<float, kBlock> left_{}, right_{};
};

}  // namespace

bool HasMidiInstruments() { return platform::hasSynthesizer(); }

LSoundSource MakeMidiPlayer(const LMidiFile& song, int32_t sampleRate, std::optional<size_t> soloTrack) {
    // The last track may end after its last event, so the later of both ticks counts.
    const int64_t milliseconds = song.TicksToMilliseconds(std::max(song.GetLastTick(), song.endTick)) + kFadeOut;
    if (milliseconds > kLongestSong) return MakeFailedSoundSource(LSoundStatus::Malformed);
    auto synthesizer = platform::openSynthesizer(sampleRate);
    if (!synthesizer) return MakeFailedSoundSource(LSoundStatus::NoInput);
    // A track that doesn't exist is ignored, and the whole song is played.
    if (soloTrack && *soloTrack >= song.tracks.size()) soloTrack.reset();
    const int64_t length = MillisecondsToSamples(milliseconds, sampleRate);
    return MakeDecoderSource(
        {.sampleRate = sampleRate, .channels = kChannels, .length = length, .peak = kUnknownPeak},
        std::make_unique<LMidiPlayer>(std::move(synthesizer), song, sampleRate, soloTrack, length));
}

LSoundSource OpenMidiSound(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    LMidiFile song;
    LPlainTaskContext task;  // needs no progress, since it takes no longer than reading the file
    // Read keeps the events before any damage, but here a damaged file is rejected as a whole.
    if (song.Read(file, task) != LResult::Done) return MakeFailedSoundSource(LSoundStatus::Malformed);
    return MakeMidiPlayer(song, kSampleRate);
}
