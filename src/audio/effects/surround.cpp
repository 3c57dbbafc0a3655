/*
 * Mixes each channel of a sound into every speaker with a gain that falls with the distance
 * between their places. `Apply` wraps the input in a source that reads it block by block and adds
 * one placed channel after another to the output. Fixed places get their gains once, in the
 * constructor, while moving ones get them anew for each frame from the position in the input, so a
 * seek needs no reset.
 */
#include "audio/effects/surround.h"

#include <algorithm>
#include <cmath>

#include "audio/core/samples.h"

namespace {

constexpr double kNearest = 1e-6;      // the smallest distance, at which only one speaker plays a sound
constexpr size_t kMostSpeakers = 255;  // the greatest number of channels that a sound can have

// Returns a coordinate between -1 and 1.
double PlaceOnPath(const std::vector<LSoundPlace::PathPoint>& path, double time, int grid) {
    // With a grid of 254, half is 127, so the values 0, 127 and 254 become 1, 0 and -1. A grid
    // below 2 would lead to a division by zero.
    const int half = grid / 2;
    if (half < 1 || path.empty()) return 0;
    // The path must be sorted by time. The point found is strictly later than `time` and the one
    // before it isn't, so the divisor below is positive even if points share a time.
    auto next = std::ranges::upper_bound(path, time, {}, &LSoundPlace::PathPoint::time);
    if (next == path.end()) return double(half - path.back().value) / half;
    if (next == path.begin()) return double(half - next->value) / half;
    const auto& [lastTime, lastValue] = next[-1];
    // Between {0, 127} and {100, 27}, time 50 gives 127 + 50 * -100 / 100 = 77.
    const double value = lastValue + (time - lastTime) * (next->value - lastValue) / (next->time - lastTime);
    return (half - value) / half;
}

class LSoundSurroundSource : public LSoundSourceFilter {
public:
    LSoundSurroundSource(const LSoundSource& input, std::vector<LSoundPlace> places, std::vector<LSpeaker> speakers,
                         double distance)
        : LSoundSourceFilter(input),
          places_(std::move(places)),
          speakers_(std::move(speakers)),
          distance_(distance),
          block_(kSoundBlock * input->GetChannels()) {
        // From here on, `GetChannels()` counts speakers, and only `input_->GetChannels()` counts
        // the channels in `block_`.
        SetChannels(int(speakers_.size()));
        SetPeak(std::max(GetPeak(), kUnknownPeak));
        places_.resize(std::min<size_t>(places_.size(), input->GetChannels()));
        for (const LSoundPlace& place : places_) {
            gains_.emplace_back(speakers_.size());
            FindGains(place, place.x, place.y, gains_.back());
        }
    }

    void Read(int32_t* samples, int64_t frames) override {
        while (frames > 0) {
            const int64_t count = std::min(frames, kSoundBlock), start = input_->GetPosition();
            input_->Read(block_.data(), count);
            // `AddChannel` adds to what is already there, so the block must start silent.
            std::fill_n(samples, count * GetChannels(), 0);
            for (size_t i = 0; i < places_.size(); i++)
                if (places_[i].isHeard) AddChannel(int(i), start, samples, count);
            samples += count * GetChannels();
            frames -= count;
        }
    }

private:
    void AddChannel(int channel, int64_t start, int32_t* samples, int64_t frames) {
        const LSoundPlace& place = places_[channel];
        std::vector<double>& gains = gains_[channel];
        const double length = double(std::max<int64_t>(input_->GetLength(), 1));
        const int32_t* sample = &block_[channel];
        for (int64_t i = 0; i < frames; i++, sample += input_->GetChannels()) {
            if (place.isMoving) {
                // Rounding down moves the channel in whole steps of path time: with a duration of
                // 255 and 51000 frames, about every 200 frames.
                const double time = std::floor(place.duration / length * double(start + i));
                FindGains(place, PlaceOnPath(place.xPath, time, place.grid), PlaceOnPath(place.yPath, time, place.grid),
                          gains);
            }
            for (const double gain : gains) {
                *samples = SaturateSample(*samples + int64_t(*sample * gain));
                samples++;
            }
        }
    }

    // Scales the gains so that all speakers together are as loud as the original sound.
    void FindGains(const LSoundPlace& place, double x, double y, std::vector<double>& gains) const {
        double power = 0;
        for (size_t i = 0; i < speakers_.size(); i++) {
            const LSpeaker& speaker = speakers_[i];
            const double distance = std::max(std::hypot(speaker.x - x, speaker.y - y, distance_), kNearest);
            const bool isAssigned = place.speaker == int(i);
            // An assigned speaker ignores distance, weight and `isLowFrequency`. An index past the
            // last speaker leaves all gains at 0.
            if (place.speaker >= 0)
                gains[i] = isAssigned;
            else
                gains[i] = speaker.isLowFrequency ? 0 : speaker.weight / distance;
            power += gains[i] * gains[i];
        }
        // Distances 1 and 2 with weight 1 give gains 1 and 0.5, power 1.25, and finally about
        // 0.894 and 0.447. Without usable power, the channel is silent instead of dividing by
        // zero.
        const bool isAudible = power > 0 && std::isfinite(power);
        for (double& gain : gains) gain = isAudible ? gain / std::sqrt(power) : 0;
    }

    std::vector<LSoundPlace> places_;  // one for each channel of the input
    const std::vector<LSpeaker> speakers_;
    const double distance_;
    std::vector<int32_t> block_;
    std::vector<std::vector<double>> gains_;  // for each channel, one gain for each speaker
};

}  // namespace

LSoundSource LSoundSurroundEffect::Apply(const LSoundSource& input) const {
    const bool isAnyHeard = std::ranges::any_of(places_, &LSoundPlace::isHeard);
    if (!isAnyHeard || speakers_.empty() || speakers_.size() > kMostSpeakers) return input;
    return MakeCounted<LSoundSurroundSource>(input, places_, speakers_, distance_);
}
