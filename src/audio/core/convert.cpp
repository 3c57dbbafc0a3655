/*
 * Changes the channel count of a sound while it is being read. A table maps pairs of input and
 * output counts to mixing functions, and the converter picks its row once, when it is built. Read
 * then pulls blocks from the input into a private buffer and mixes them into the caller's samples.
 * ConvertSoundSource combines this with resampling, in an order that depends on whether channels
 * are added or removed.
 */
#include "audio/core/convert.h"

#include <algorithm>

#include "audio/core/samples.h"
#include "corelib/base/vectorized.h"

namespace {

// Converts `frames` frames from `in` to `out` channels.
using MixChannels = void (*)(const int32_t* from, int in, int32_t* to, int out, int64_t frames);

// The level of a channel that is divided between two speakers: 0.707 for each.
inline int64_t Shared(int64_t sample) { return (sample * 362) >> 9; }

// `mix` works on one frame and returns 64-bit sums. They are narrowed only at the end, so that
// large partial sums don't overflow on the way.
template <int kIn, int kOut, class Mix>
inline void MixFrames(const int32_t* from, int32_t* to, int64_t frames, Mix mix) {
    for (int64_t i = 0; i < frames; i++, from += kIn, to += kOut) {
        const std::array<int64_t, kOut> mixed = mix(from);
        for (int channel = 0; channel < kOut; channel++) to[channel] = SaturateSample(mixed[channel]);
    }
}

L_VECTORIZED void MonoToStereo(const int32_t* x, int, int32_t* to, int, int64_t frames) {
    for (int64_t i = 0; i < frames; i++) to[2 * i] = to[2 * i + 1] = x[i];
}

L_VECTORIZED void StereoToMono(const int32_t* from, int, int32_t* to, int, int64_t frames) {
    MixFrames<2, 1>(from, to, frames, [](const int32_t* x) { return std::array{int64_t{x[0]} + x[1]}; });
}

// The order of six and eight channels: left, right, centre, low frequencies, back left, back right, side left, side
// right.
L_VECTORIZED void SixToMono(const int32_t* from, int, int32_t* to, int, int64_t frames) {
    MixFrames<6, 1>(from, to, frames, [](const int32_t* x) {
        // Apart from rounding, the result is half the sum of both channels from SixToStereo. The
        // centre is in both, so it keeps its 0.707: 1000 in the centre alone gives 707 here and
        // 707 in each stereo channel.
        const int64_t sides = int64_t{x[0]} + x[1] + x[3] + Shared(int64_t{x[4]} + x[5]);
        return std::array{(sides >> 1) + Shared(x[2])};
    });
}

L_VECTORIZED void EightToMono(const int32_t* from, int, int32_t* to, int, int64_t frames) {
    MixFrames<8, 1>(from, to, frames, [](const int32_t* x) {
        // Again half the sum of the stereo mix. The sides are halved here and once more by the
        // shift below, so each counts for a quarter.
        const int64_t sides =
            int64_t{x[0]} + x[1] + x[3] + ((int64_t{x[6]} + x[7]) >> 1) + Shared(int64_t{x[4]} + x[5]);
        return std::array{(sides >> 1) + Shared(x[2])};
    });
}

L_VECTORIZED void FourToStereo(const int32_t* from, int, int32_t* to, int, int64_t frames) {
    MixFrames<4, 2>(from, to, frames, [](const int32_t* x) {
        return std::array{x[0] + Shared(x[2]), x[1] + Shared(x[3])};
    });
}

L_VECTORIZED void SixToStereo(const int32_t* from, int, int32_t* to, int, int64_t frames) {
    MixFrames<6, 2>(from, to, frames, [](const int32_t* x) {
        const int64_t low = x[3] >> 1;
        return std::array{x[0] + low + Shared(int64_t{x[2]} + x[4]), x[1] + low + Shared(int64_t{x[2]} + x[5])};
    });
}

L_VECTORIZED void EightToStereo(const int32_t* from, int, int32_t* to, int, int64_t frames) {
    MixFrames<8, 2>(from, to, frames, [](const int32_t* x) {
        return std::array{Shared(int64_t{x[2]} + x[4]) + x[0] + ((int64_t{x[3]} + x[6]) >> 1),
                          Shared(int64_t{x[2]} + x[5]) + x[1] + ((int64_t{x[3]} + x[7]) >> 1)};
    });
}

L_VECTORIZED void EightToSix(const int32_t* from, int, int32_t* to, int, int64_t frames) {
    MixFrames<8, 6>(from, to, frames, [](const int32_t* x) {
        return std::array<int64_t, 6>{
            x[0], x[1], x[2], x[3], Shared(int64_t{x[4]} + x[6]), Shared(int64_t{x[5]} + x[7])};
    });
}

void DownmixToMono(const int32_t* from, int in, int32_t* to, int, int64_t frames) {
    for (int64_t i = 0; i < frames; i++, from += in) {
        int64_t sum = 0;
        for (int channel = 0; channel < in; channel++) sum += from[channel];
        to[i] = SaturateSample(sum);
    }
}

void RepeatChannels(const int32_t* from, int in, int32_t* to, int out, int64_t frames) {
    // The modulo starts over if the output has more channels, so three become five as 0, 1, 2, 0,
    // 1. With fewer outputs, the surplus channels are dropped.
    for (int channel = 0; channel < out; channel++)
        for (int64_t i = 0; i < frames; i++) to[i * out + channel] = from[i * in + channel % in];
}

// Repeats both channels for the speakers behind the listener and at the sides. Speakers between the two sides stay
// silent: each of them would play only one of the channels.
void SpreadStereo(const int32_t* from, int, int32_t* to, int out, int64_t frames) {
    constexpr int between[] = {0, 0, 0, 1, 2, 1, 2, 3, 2};  // by `out`: centre, low frequencies, back centre
    // The first channel that repeats the stereo pair. For six outputs it is 2 + 2 = 4: channels 2
    // and 3 are silent, 4 and 5 get left and right. Counts above eight lie past the table and use
    // 2 as well.
    const int sides = 2 + (out < int{std::size(between)} ? between[out] : 2);
    for (int64_t i = 0; i < frames; i++, from += 2, to += out) {
        std::copy_n(from, 2, to);
        std::fill(to + 2, to + sides, 0);
        for (int channel = sides; channel < out; channel++) to[channel] = from[(channel - sides) % 2];
    }
}

// The first matching row wins, so exact pairs must stand before rows with a 0. Eight to one finds
// EightToMono, while five to one falls through to DownmixToMono.
constexpr struct {
    int in, out;  // 0 stands for any number
    MixChannels mix;
    bool adds;  // true if the result can be louder than the input
} kMixes[] = {
    {8, 6, EightToSix, true},    {1, 2, MonoToStereo, false}, {4, 2, FourToStereo, true},    {6, 2, SixToStereo, true},
    {8, 2, EightToStereo, true}, {8, 1, EightToMono, true},   {6, 1, SixToMono, true},       {2, 1, StereoToMono, true},
    {0, 1, DownmixToMono, true}, {2, 0, SpreadStereo, false}, {0, 0, RepeatChannels, false},
};

class LSoundChannelConverter : public LSoundSourceFilter {
public:
    LSoundChannelConverter(const LSoundSource& input, int channels)
        : LSoundSourceFilter(input), in_(input->GetChannels()), buffer_(kSoundBlock * in_) {
        // The search can't fail, because the last row of kMixes accepts any pair.
        const auto* mix = std::ranges::find_if(kMixes, [this, channels](const auto& row) {
            return (!row.in || row.in == in_) && (!row.out || row.out == channels);
        });
        mix_ = mix->mix;
        SetChannels(channels);
        // The input's peak no longer holds after channels were summed. LSoundLimiterEffect returns
        // a sound unchanged if its peak is within the level, so a peak that is too low would
        // switch the limiter off.
        if (mix->adds) SetPeak(std::max(input->GetPeak(), kUnknownPeak));
    }

    void Read(int32_t* samples, int64_t frames) override {
        while (frames > 0) {
            const int64_t count = std::min(frames, kSoundBlock);
            input_->Read(buffer_.data(), count);
            mix_(buffer_.data(), in_, samples, GetChannels(), count);
            samples += count * GetChannels();
            frames -= count;
        }
    }

private:
    // Must stay declared before buffer_, whose size is computed from it during construction.
    const int in_;
    std::vector<int32_t> buffer_;
    MixChannels mix_;
};

}  // namespace

LSoundSource LSoundChannelsEffect::Apply(const LSoundSource& input) const {
    if (!input->IsUsable() || channels_ == 0 || channels_ == input->GetChannels()) return input;
    return MakeCounted<LSoundChannelConverter>(input, channels_);
}

void ConvertSoundSource(int32_t sampleRate, int channels, LSoundSource& source) {
    // The sample rate is changed before channels are added and after channels are removed, which is faster.
    const LSoundChannelsEffect toChannels(channels);
    // From six channels to two, they are mixed here, the resampler handles only two, and the last
    // Apply returns the source as it is. From two to six, this step is skipped.
    if (channels < source->GetChannels()) source = toChannels.Apply(source);
    source = LSoundResampleEffect(sampleRate).Apply(source);
    source = toChannels.Apply(source);
}
