#include "audio/effects/normalize.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <mutex>
#include <vector>

#include "audio/core/samples.h"

namespace {

constexpr auto kStep = std::chrono::milliseconds(10);  // of measuring

// Playback makes a new mix each time. This remembers the peaks of its sounds.
class MeasuredPeaks {
public:
    int32_t Find(const std::string& name) {  // -1 if it is unknown
        const std::scoped_lock guard(lock_);
        const auto found = std::ranges::find(peaks_, name, &Entry::name);
        return found == peaks_.end() || name.empty() ? -1 : found->peak;
    }
    void Keep(const std::string& name, int32_t peak) {
        const std::scoped_lock guard(lock_);
        peaks_.push_front({name, peak});
        if (peaks_.size() > kMost) peaks_.pop_back();
    }

private:
    static constexpr size_t kMost = 100;
    struct Entry {
        std::string name;
        int32_t peak;
    };

    std::mutex lock_;
    std::deque<Entry> peaks_;
};

MeasuredPeaks& Peaks() {
    static MeasuredPeaks peaks;
    return peaks;
}

class LSoundNormalizeSource : public LSoundSourceFilter {
public:
    LSoundNormalizeSource(const LSoundSource& input, std::vector<LSoundPart> parts, double percent, std::string name)
        : LSoundSourceFilter(input),
          wanted_(percent / 100 * kPeak16Bit),
          name_(std::move(name)),
          parts_(std::move(parts)),
          position_(input->GetPosition()) {
        SetPeak(kUnknownPeak);
        if (const int32_t peak = Peaks().Find(name_); peak >= 0) SetGain(peak);
    }

    bool Prepare() override {
        if (!input_->Prepare()) return false;
        if (gainQ9_) return true;
        const auto end = std::chrono::steady_clock::now() + kStep;
        while (!parts_.empty()) {
            Measure(parts_.back());
            if (std::chrono::steady_clock::now() >= end) return false;
        }
        if (!name_.empty()) Peaks().Keep(name_, peak_);
        SetGain(peak_);
        input_->SetPosition(position_);
        return true;
    }

    void Read(int32_t* samples, int64_t frames) override {
        while (!Prepare()) {
        }
        input_->Read(samples, frames);
        ApplySampleGain(gainQ9_, samples, frames * GetChannels());
    }

    int64_t GetPosition() const override { return gainQ9_ ? input_->GetPosition() : position_; }
    void SetPosition(int64_t frame) override {
        position_ = frame;
        if (gainQ9_) input_->SetPosition(frame);
    }

private:
    void Measure(LSoundPart& part) {
        const int64_t start = std::max<int64_t>(part.start, 0);
        const int64_t frames = std::min(kSoundBlock, std::min(part.end, GetLength()) - start);
        if (frames <= 0) return parts_.pop_back();
        if (input_->GetPosition() != start) input_->SetPosition(start);
        buffer_.resize(size_t(frames * GetChannels()));
        input_->Read(buffer_.data(), frames);
        peak_ = std::max(peak_, GetSamplePeak(buffer_.data(), frames, GetChannels()));
        part.start = start + frames;
    }

    void SetGain(int32_t peak) { gainQ9_ = peak ? std::max(1, SaturateSample(int64_t(512 * wanted_ / peak))) : 512; }

    const double wanted_;
    const std::string name_;
    std::vector<int32_t> buffer_;
    std::vector<LSoundPart> parts_;  // what is still to be measured
    int64_t position_;               // where Read begins, while the input is being measured
    int32_t peak_ = 0;               // of what has been measured
    int32_t gainQ9_ = 0;             // 0 until everything is measured
};

}  // namespace

LSoundSource NormalizeSound(const LSoundSource& input, std::vector<LSoundPart> parts, double percent,
                            const std::string& name) {
    return MakeCounted<LSoundNormalizeSource>(input, std::move(parts), percent, name);
}
