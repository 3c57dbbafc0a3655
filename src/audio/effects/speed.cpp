#include "audio/effects/speed.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "audio/core/convert.h"
#include "audio/core/samples.h"

namespace {

constexpr double kSlowestVarispeed = 0.01;
constexpr double kFastestGrains = 1e6;  // at higher speeds, positions wouldn't fit into 64 bits

void ReadInBlocks(LSoundSourceBase& source, int32_t* samples, int64_t frames) {
    for (int64_t done = 0; done < frames; done += kSoundBlock)
        source.Read(samples + done * source.GetChannels(), std::min(kSoundBlock, frames - done));
}

// Reads pieces of the input forwards and returns them backwards. If the input has a memory, such as an echo, that much
// sound before each piece is read first. Pieces have fixed positions, so the result doesn't depend on where playback
// starts.
class LSoundReverseSource : public LSoundSourceFilter {
public:
    explicit LSoundReverseSource(const LSoundSource& input) : LSoundSourceFilter(input) {
        input->Control(LSoundQuery::AddMemory, memory_);
        pieceFrames_ = std::max(memory_, kSoundBlock);
        piece_.resize(pieceFrames_ * GetChannels());
    }

    void Read(int32_t* samples, int64_t frames) override {
        const int channels = GetChannels();
        const int64_t length = input_->GetLength();
        for (; frames > 0; frames--, position_++, samples += channels) {
            const int64_t frame = length - 1 - position_;
            if (frame < pieceStart_ || frame >= pieceStart_ + pieceFrames_) ReadPiece(frame);
            std::copy_n(&piece_[(frame - pieceStart_) * channels], channels, samples);
        }
    }

    int64_t GetPosition() const override { return position_; }
    void SetPosition(int64_t frame) override { position_ = frame; }
    // The input's delays don't matter, since each piece is read completely.
    bool Control(LSoundQuery, int64_t&) const override { return false; }

private:
    void ReadPiece(int64_t frame) {
        pieceStart_ = (frame - (frame < 0 ? pieceFrames_ - 1 : 0)) / pieceFrames_ * pieceFrames_;
        const int64_t before = std::clamp<int64_t>(pieceStart_, 0, memory_);
        input_->SetPosition(pieceStart_ - before);
        ReadInBlocks(*input_, piece_.data(), before);
        ReadInBlocks(*input_, piece_.data(), pieceFrames_);
    }

    int64_t position_ = 0;
    int64_t memory_ = 0;
    int64_t pieceFrames_;
    int64_t pieceStart_ = std::numeric_limits<int64_t>::min() / 2;  // no piece has been read yet
    std::vector<int32_t> piece_;
};

// Plays a short grain, jumps ahead, plays the next grain, and so on, with crossfades between them.
class LSoundGrainStretchSource : public LSoundSourceFilter {
public:
    LSoundGrainStretchSource(const LSoundSource& input, double speed)
        : LSoundSourceFilter(input),
          speed_(std::min(speed, kFastestGrains)),
          grainFrames_(GetSampleRate() < 1800 ? 20 : std::min(GetSampleRate() / 90, 2730)),
          position_(int64_t(double(input->GetPosition()) / speed_)) {
        for (auto* grain : {&last_, &next_}) grain->resize(2 * grainFrames_ * GetChannels());
        // The first half of a grain is played alone; during the second half, the next grain fades in.
        const int alone = grainFrames_ / 2, fading = grainFrames_ - alone;
        for (int i = 0; i < grainFrames_; i++) {
            const double part = std::max(i - alone, 0) / double(fading);
            fade_.push_back(int32_t((std::cos(part * std::numbers::pi) * 0.5 + 0.5) * kUnityGain + 0.5));
        }
    }

    void Read(int32_t* samples, int64_t frames) override {
        const int channels = GetChannels();
        for (; frames > 0; frames--, position_++, place_++) {
            if (place_ == grainFrames_) NextGrain();
            const int32_t* const from = &last_[(grainFrames_ + place_) * channels];
            const int32_t* const to = &next_[place_ * channels];
            const int32_t gain = fade_[place_];
            for (int channel = 0; channel < channels; channel++)
                *samples++ = MultiplyGain(from[channel], gain) + MultiplyGain(to[channel], kUnityGain - gain);
        }
    }

    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return int64_t(double(input_->GetLength()) / speed_); }
    void SetPosition(int64_t frame) override {
        position_ = frame;
        grains_ = -1;
        place_ = grainFrames_;
    }
    // Frames of this source don't correspond to frames of the input.
    bool Control(LSoundQuery, int64_t&) const override { return false; }

private:
    // Each grain is read together with the frames after it, which are needed while the next grain fades in.
    void NextGrain() {
        if (grains_ < 0) {
            start_ = int64_t(double(position_) * speed_);
            ReadGrain(next_, start_ - grainFrames_);
            grains_ = 0;
        }
        std::swap(last_, next_);
        ReadGrain(next_, start_ + int64_t(double(grains_++ * grainFrames_) * speed_));
        place_ = 0;
    }

    void ReadGrain(std::vector<int32_t>& grain, int64_t start) {
        input_->SetPosition(start);
        ReadInBlocks(*input_, grain.data(), 2 * grainFrames_);
    }

    const double speed_;
    const int grainFrames_;
    std::vector<int32_t> fade_;  // in Q24
    std::vector<int32_t> last_, next_;
    int64_t position_;
    int64_t start_ = 0;    // the input frame of the first grain after the last seek
    int64_t grains_ = -1;  // the number of grains since the last seek; -1 directly after it
    int place_ = grainFrames_;
};

// Converts the sound to a lower sample rate for a higher speed, and plays the result at the original rate.
class LVarispeedSource : public LSoundSourceFilter {
public:
    LVarispeedSource(const LSoundSource& converted, int32_t sampleRate)
        : LSoundSourceFilter(converted), position_(converted->GetPosition()) {
        SetSampleRate(sampleRate);
    }

    // After the end, nothing is converted, since this would take long at high speeds.
    void Read(int32_t* samples, int64_t frames) override {
        const int64_t heard = std::clamp<int64_t>(GetLength() - position_, 0, frames);
        if (heard > 0) input_->Read(samples, heard);
        std::fill_n(samples + heard * GetChannels(), (frames - heard) * GetChannels(), 0);
        position_ += frames;
    }

    int64_t GetPosition() const override { return position_; }
    void SetPosition(int64_t frame) override {
        input_->SetPosition(frame);
        position_ = frame;
    }

private:
    int64_t position_;
};

}  // namespace

double ValidSpeed(double speed) { return std::isfinite(speed) && speed != 0 ? speed : 1; }

LSoundSource ReverseSound(const LSoundSource& source) { return MakeCounted<LSoundReverseSource>(source); }

LSoundSource StretchGrains(const LSoundSource& source, double speed) {
    return MakeCounted<LSoundGrainStretchSource>(source, speed);
}

LSoundSource ApplyVarispeed(const LSoundSource& source, double speed) {
    const int32_t sampleRate = source->GetSampleRate();
    const double converted = sampleRate / std::max(ValidSpeed(speed), kSlowestVarispeed);
    return MakeCounted<LVarispeedSource>(LSoundResampleEffect(std::max(int32_t(converted), 1)).Apply(source),
                                         sampleRate);
}

LSoundSource ApplySpeedChange(const LSoundSource& source, double speed) {
    speed = ValidSpeed(speed);
    const LSoundSource forwards = speed < 0 ? ReverseSound(source) : source;
    speed = std::abs(speed);
    return speed > kFastestStretch ? StretchGrains(forwards, speed) : StretchTime(forwards, speed);
}
