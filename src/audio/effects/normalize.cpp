/*
 * Scales a sound by one gain, found by reading the chosen parts of it beforehand. Prepare measures
 * in short steps and returns false until the gain is known; Read repeats it until then. Measuring
 * moves the input, so the position that the caller wants is kept apart and restored at the end.
 * Peaks of named sounds go into a list shared by all sources and guarded by a mutex.
 */
#include "audio/effects/normalize.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <mutex>
#include <vector>

#include "audio/core/samples.h"
#include "corelib/base/geometry.h"
#include "corelib/crypto/sha1.h"
#include "corelib/text/format.h"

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
        // Two sources can measure the same sound at once and both add it. Find takes the newest
        // entry, and the oldest one is dropped.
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
    LSoundNormalizeSource(const LSoundSource& input, std::shared_ptr<const LSoundParts> parts, double percent,
                          const std::string& name)
        : LSoundSourceFilter(input),
          parts_(std::move(parts)),
          wanted_(percent / 100 * kPeak16Bit),
          name_(name.empty() ? "" : name + ' ' + parts_->name),
          position_(input->GetPosition()) {
        SetPeak(kUnknownPeak);
    }

    bool Prepare() override {
        if (!input_->Prepare()) return false;
        if (gainQ9_) return true;
        const auto end = std::chrono::steady_clock::now() + kStep;
        int32_t peak = Peaks().Find(name_);  // another source of the mix may have measured the same sound meanwhile
        if (peak < 0) {
            // At least one block is measured in each call, so repeated calls always make progress,
            // even if a block takes longer than the step.
            while (Measure()) {
                if (std::chrono::steady_clock::now() >= end) return false;
            }
            peak = peak_;
            if (!name_.empty()) Peaks().Keep(name_, peak);
        }
        // A gain of 512 leaves the sound unchanged, as for silence. With 50 percent wanted and a
        // peak at a quarter of full scale, it is 512 * 0.5 / 0.25 = 1024, twice as loud. It is at
        // least 1, because 0 means that nothing is known yet.
        gainQ9_ = peak ? std::max(1, SaturateSample(int64_t(512 * wanted_ / peak))) : 512;
        // Needed even if the peak was remembered, since SetPosition doesn't move the input before
        // the gain is set.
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
    // Measures the next block. Returns false if there is none.
    bool Measure() {
        const auto toFrame = [this](int64_t time) { return MillisecondsToSamples(time, GetSampleRate()); };
        // `part_` and `measured_` carry on where the last call stopped. They only move forward,
        // which relies on sorted parts: after a part that ends at frame 4410, a next one from
        // frame 22050 moves `measured_` there. Parts beyond the end of the sound are passed over.
        for (; part_ < parts_->parts.size(); ++part_) {
            const auto [start, end] = parts_->parts[part_];
            measured_ = std::max(measured_, toFrame(start));
            const int64_t frames = std::min(kSoundBlock, std::min(toFrame(end), GetLength()) - measured_);
            if (frames <= 0) continue;
            if (input_->GetPosition() != measured_) input_->SetPosition(measured_);
            buffer_.resize(size_t(frames * GetChannels()));
            input_->Read(buffer_.data(), frames);
            peak_ = std::max(peak_, GetSamplePeak(buffer_.data(), frames, GetChannels()));
            measured_ += frames;
            return true;
        }
        return false;
    }

    // Must be declared before `name_`, whose initializer reads it after the constructor's argument
    // has been moved from.
    const std::shared_ptr<const LSoundParts> parts_;
    const double wanted_;
    const std::string name_;
    std::vector<int32_t> buffer_;
    size_t part_ = 0;       // the one that is being measured
    int64_t measured_ = 0;  // up to this frame
    int64_t position_;      // where Read begins, while the input is being measured
    int32_t peak_ = 0;      // of what has been measured
    int32_t gainQ9_ = 0;    // 0 until everything is measured
};

}  // namespace

LSoundParts::LSoundParts(std::vector<LSoundPart> all) {
    std::ranges::sort(all, {}, &LSoundPart::start);
    for (const LSoundPart& part : all) {
        // Parts that touch are joined too: 0-100 and 100-200 become 0-200. So different lists that
        // cover the same time get the same name. The later end is kept, since a part can lie
        // within the one before.
        if (!parts.empty() && part.start <= parts.back().end) {
            parts.back().end = std::max(parts.back().end, part.end);
        } else {
            parts.push_back(part);
        }
    }
    std::string text;
    for (const auto& [start, end] : parts) AppendFormat(text, "%lld %lld ", start, end);
    name = Sha1(text);
}

LSoundSource NormalizeSound(const LSoundSource& input, std::shared_ptr<const LSoundParts> parts, double percent,
                            const std::string& name) {
    return MakeCounted<LSoundNormalizeSource>(input, std::move(parts), percent, name);
}
