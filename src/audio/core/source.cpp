/*
 * Supplies the common base of sound sources, and a silent source that stands in wherever a real
 * one is missing or has failed. The format setters replace impossible values and mark the source
 * unusable, so the rate and the channel count are never zero. A null pointer becomes the shared
 * silent source, and a filter copies its input's format and usability once, when it is
 * constructed.
 */
#include "audio/core/source.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace {

class LSilentSoundSource : public LSoundSourceBase {
public:
    explicit LSilentSoundSource(LSoundStatus status) : LSoundSourceBase(11025, 1, kUnknownPeak, status) {}

    // With one channel, the number of samples equals the number of frames. A negative count writes
    // nothing.
    void Read(int32_t* samples, int64_t frames) override { std::fill_n(samples, std::max<int64_t>(frames, 0), 0); }
    int64_t GetPosition() const override { return 0; }
    int64_t GetLength() const override { return 0; }
};

LSoundSourceBase* GetSilence() {
    static const auto* const silence =  // never deleted, since sounds may outlive static objects
        new LCountedPtr<LSoundSourceBase>(new LSilentSoundSource(LSoundStatus::Silence));
    return silence->get();
}

}  // namespace

// The setters run after `status_` has its initial value, so an impossible format overrides the
// status passed in.
LSoundSourceBase::LSoundSourceBase(int32_t sampleRate, int channels, int32_t peak, LSoundStatus status)
    : peak_(peak), status_(status) {
    SetSampleRate(sampleRate);
    SetChannels(channels);
}

void LSoundSourceBase::WaitForData(uint32_t milliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

void LSoundSourceBase::SetSampleRate(int32_t sampleRate) {
    sampleRate_ = sampleRate > 0 ? sampleRate : 44100;
    if (sampleRate <= 0) status_ = LSoundStatus::Malformed;
}

void LSoundSourceBase::SetChannels(int channels) {
    // The count is kept in a byte, where 256 would become 0.
    const bool valid = channels > 0 && channels <= 255;
    channels_ = uint8_t(valid ? channels : 1);
    if (!valid) status_ = LSoundStatus::Malformed;
}

LSoundSource::LSoundSource(LSoundSourceBase* source) : source_(source ? source : GetSilence()) {}

LSoundSource MakeFailedSoundSource(LSoundStatus status) { return MakeCounted<LSilentSoundSource>(status); }

// The base is constructed before `input_`, so its arguments come from the parameter.
LSoundSourceFilter::LSoundSourceFilter(LSoundSource input)
    : LSoundSourceBase(input->GetSampleRate(), input->GetChannels(), input->GetPeak(),
                       input->IsUsable() ? LSoundStatus::Working : LSoundStatus::NoInput),
      input_(input) {}
