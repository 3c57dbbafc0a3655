/*
 * Wraps several sounds in one source that pulls from them as it is read. Each class first converts
 * its inputs to a common rate and channel count, so that frame numbers mean the same in all of
 * them and blocks can be copied or mixed sample by sample. The inputs are shared objects with a
 * read position of their own, so nothing else should read or move them meanwhile.
 */
#include "audio/core/combine.h"

#include <algorithm>
#include <utility>

#include "audio/core/convert.h"
#include "audio/core/pieces.h"
#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "corelib/base/geometry.h"

namespace {

class LSoundSequenceSource : public LSoundPieces {
public:
    LSoundSequenceSource(std::vector<LSoundSequenceEntry> entries, int32_t sampleRate, int channels)
        : LSoundPieces(sampleRate, channels, kPeak16Bit), entries_(std::move(entries)) {
        for (auto& entry : entries_) {
            // A gap must also hold a source object, one that isn't usable; it is left unconverted.
            if (!entry.source->IsUsable()) continue;
            ConvertSoundSource(GetSampleRate(), GetChannels(), entry.source);
            SetPeak(std::max(GetPeak(), entry.source->GetPeak()));
        }
    }

    bool IsGrowing() const override {
        return std::ranges::any_of(entries_, [](const auto& entry) { return entry.source->IsGrowing(); });
    }

    void WaitForData(uint32_t milliseconds) override {
        // Waits for the first growing sound only, so one call doesn't add up several timeouts.
        // Without a growing sound it returns at once.
        const auto growing =
            std::ranges::find_if(entries_, [](const auto& entry) { return entry.source->IsGrowing(); });
        if (growing != entries_.end()) growing->source->WaitForData(milliseconds);
    }

private:
    size_t GetCount() const override { return entries_.size(); }
    // Added up anew at each call. At 44100 Hz, a sound of 1000 frames and a gap of 500 ms end at
    // 1000 and 23,050.
    int64_t GetEnd(size_t piece) const override {  // sounds may still grow
        int64_t end = 0;
        for (size_t i = 0; i <= piece; ++i) end += LengthOf(entries_[i]);
        return end;
    }
    Piece Open(size_t piece) override { return {entries_[piece].source}; }

    // Negative lengths count as 0, so the ends never decrease from one piece to the next.
    int64_t LengthOf(const LSoundSequenceEntry& entry) const {
        return std::max<int64_t>(entry.source->IsUsable()
                                     ? entry.source->GetLength()
                                     : MillisecondsToSamples(entry.gapMilliseconds, GetSampleRate()),
                                 0);
    }

    std::vector<LSoundSequenceEntry> entries_;
};

class LSoundStereoJoiner : public LSoundSourceBase {
public:
    // The rate comes from the right sound if the left one isn't usable. Both are reduced to one
    // channel, so the buffer needs just one sample per frame.
    LSoundStereoJoiner(const LSoundSource& left, const LSoundSource& right)
        : LSoundSourceBase((left->IsUsable() ? left : right)->GetSampleRate(), 2, kUnknownPeak),
          sides_{left, right},
          buffer_(kSoundBlock) {
        if (!left->IsUsable() && !right->IsUsable()) SetStatus(LSoundStatus::NoInput);
        for (LSoundSource& side : sides_) ConvertSoundSource(GetSampleRate(), 1, side);
        position_ = std::max(sides_[0]->GetPosition(), sides_[1]->GetPosition());
    }

    void Read(int32_t* samples, int64_t frames) override {
        while (frames > 0) {
            const int64_t count = std::min(frames, kSoundBlock);
            for (int side = 0; side < 2; side++) {
                // Both sides share the buffer, so each must fill all the frames asked for, even
                // past its end. Otherwise samples of the other channel would remain in it.
                sides_[side]->Read(buffer_.data(), count);
                for (int64_t i = 0; i < count; i++) samples[2 * i + side] = buffer_[i];
            }
            position_ += count;
            samples += 2 * count;
            frames -= count;
        }
    }

    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return std::max(sides_[0]->GetLength(), sides_[1]->GetLength()); }
    void SetPosition(int64_t frame) override {
        for (const LSoundSource& side : sides_) side->SetPosition(frame);
        position_ = frame;
    }

private:
    LSoundSource sides_[2];
    std::vector<int32_t> buffer_;
    int64_t position_ = 0;
};

class LSoundCrossfadeSource : public LSoundProcessor {
public:
    LSoundCrossfadeSource(const LSoundSource& input, const LSoundSource& other, int64_t fadeFrames)
        : LSoundProcessor(input),
          other_(other),
          fade_(fadeFrames),
          start_(input->GetPosition()),
          buffer_(kSoundBlock * GetChannels()) {
        ConvertSoundSource(GetSampleRate(), GetChannels(), other_);
        // The weights of both sounds add up to 1, so the mix doesn't exceed the larger peak.
        SetPeak(std::max(GetPeak(), other_->GetPeak()));
    }

private:
    void Process(int32_t* samples, int64_t frames) override {
        Fade(samples, frames, start_, 0, true);
        // The lengths are asked for at each block. With 10,000 and 3000 frames and a fade of 1000,
        // frame 9000 of the input meets frame 2000 of the other sound.
        Fade(samples, frames, input_->GetLength() - fade_, other_->GetLength() - fade_, false);
    }

    // Mixes both sounds where the block overlaps a fade. The fade starts at frame `start` of this sound and at frame
    // `otherStart` of the other one.
    void Fade(int32_t* samples, int64_t frames, int64_t start, int64_t otherStart, bool fadesIn) {
        // Limits the work to the part of the block inside the fade. For a fade from 9000 to
        // 10,000, a block of 4096 frames at 8192 gives just these limits, and the samples before
        // them stay unchanged.
        const int64_t from = std::max(BlockStart(), start), to = std::min(BlockStart() + frames, start + fade_);
        if (from >= to) return;
        // Needed before each read, since the two fades use different parts of the same sound.
        other_->SetPosition(otherStart + from - start);
        other_->Read(buffer_.data(), to - from);

        const int channels = GetChannels();
        const int32_t* other = buffer_.data();
        samples += (from - BlockStart()) * channels;
        for (int64_t frame = from; frame < to; frame++) {
            // `strength` is the share of this sound. In a fade of 1000 frames, it is 0.25 after
            // 250 frames when fading in, and 0.75 when fading out.
            const float passed = float(frame - start) / float(fade_), strength = fadesIn ? passed : 1 - passed;
            for (int channel = 0; channel < channels; channel++, samples++, other++)
                *samples = SaturateSample(int64_t(float(*samples) * strength + float(*other) * (1 - strength)));
        }
    }

    LSoundSource other_;
    const int64_t fade_;
    const int64_t start_;
    std::vector<int32_t> buffer_;
};

}  // namespace

LSoundSource MakeSoundSequence(std::vector<LSoundSequenceEntry> entries, int32_t sampleRate, int channels) {
    return MakeCounted<LSoundSequenceSource>(std::move(entries), sampleRate, channels);
}

LSoundSource MakeStereoSound(const LSoundSource& left, const LSoundSource& right) {
    return MakeCounted<LSoundStereoJoiner>(left, right);
}

LSoundSource LSoundCrossfadeEffect::Apply(const LSoundSource& input) const {
    // Without a fade there is nothing to mix, so the input itself is returned, not a wrapper.
    if (fadeFrames_ <= 0) return input;
    return MakeCounted<LSoundCrossfadeSource>(input, other_, fadeFrames_);
}
