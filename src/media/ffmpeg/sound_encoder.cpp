/*
 * Cuts a stream of interleaved integer samples into packets of the encoder's size. EncodeSamples
 * collects samples in pending_, and each time a packet is full, they are converted to the
 * encoder's sample format, stamped with the running position and encoded. Finish sends the rest
 * and empties the encoder, so it has to come last. The constructor leaves the status at Failed or
 * NoComponent unless the encoder was opened, and encoding requires Working.
 */
#include "media/ffmpeg/sound_encoder.h"

#include <algorithm>
#include <cstring>
#include <limits>

namespace {

// The sample value that stands for 1.0, which is 524288.
constexpr float kFullScale = 0x1p19;
constexpr size_t kUsualPacketFrames = 1024;

// Converts a sample. Integer formats are clipped at full scale.
template <class To>
To Converted(int32_t sample) {
    if constexpr (std::is_same_v<To, float>) {
        return static_cast<float>(sample) / kFullScale;
    } else {
        // For 32 bits, 2^19 * 4096 = 2^31, one more than fits, so full scale is clipped. For 16
        // bits, adding 8 rounds to the nearest: 24 becomes 32 >> 4 = 2. The 64-bit type keeps
        // samples above full scale from overflowing before the clamp.
        const int64_t scaled = sizeof(To) == 4 ? sample * int64_t{4096} : (sample + int64_t{8}) >> 4;
        return static_cast<To>(
            std::clamp<int64_t>(scaled, std::numeric_limits<To>::min(), std::numeric_limits<To>::max()));
    }
}

template <class To>
void Convert(const std::vector<int32_t>& samples, AVFrame& frame, bool isPlanar) {
    const auto channels = static_cast<size_t>(frame.ch_layout.nb_channels);
    const auto frames = static_cast<size_t>(frame.nb_samples);
    if (!isPlanar) {
        auto* const to = reinterpret_cast<To*>(frame.data[0]);
        for (size_t i = 0; i < frames * channels; ++i) to[i] = Converted<To>(samples[i]);
        return;
    }
    for (size_t channel = 0; channel < channels; ++channel) {
        // Planar frames have one plane per channel. Unlike data, extended_data also covers more
        // than eight of them.
        auto* const to = reinterpret_cast<To*>(frame.extended_data[channel]);
        for (size_t i = 0; i < frames; ++i) to[i] = Converted<To>(samples[i * channels + channel]);
    }
}

}  // namespace

LAudioConverter::LAudioConverter(const LSoundEncoding& encoding, const AVOutputFormat& container)
    : encoder_(FindEncoder(encoding.encoder)), frame_(ffmpeg.av_frame_alloc()) {
    if (!encoder_) status_ = LMediaStatus::NoComponent;
    if (!encoder_ || !frame_) return;
    encoder_->sample_rate = encoding.sampleRate;
    encoder_->time_base = {1, encoding.sampleRate};
    encoder_->sample_fmt = encoder_->codec->sample_fmts[0];
    // From kilobits to bits per second: 192 becomes 192000.
    encoder_->bit_rate = encoding.bitrate * int64_t{1000};
    ffmpeg.av_channel_layout_default(&encoder_->ch_layout, encoding.channels);
    if (!OpenEncoder(*encoder_, encoding.options, container)) return;
    // Encoders that take frames of any length, such as those for PCM, report 0 here.
    packetFrames_ = encoder_->frame_size > 0 ? static_cast<size_t>(encoder_->frame_size) : kUsualPacketFrames;
    if (encoding.isLate) {
        const auto delay = static_cast<size_t>(encoder_->initial_padding);
        // Pads the delay to whole packets. With a delay of 481 and packets of 1152 frames, packets
        // is 1 and silence is 671. The sound itself then starts at position 0, right at a packet
        // boundary. The silence is shorter than a packet, so pending_ isn't full yet.
        const size_t packets = (delay + packetFrames_ - 1) / packetFrames_, silence = packets * packetFrames_ - delay;
        pending_.resize(silence * static_cast<size_t>(encoding.channels));
        position_ = -static_cast<int64_t>(silence);
        leavesOutDelay_ = true;
    }
    status_ = LMediaStatus::Working;
}

bool LAudioConverter::EncodeSamples(const int32_t* samples, int64_t frames, const LTakePacket& take) {
    const auto channels = static_cast<size_t>(encoder_->ch_layout.nb_channels);
    const int32_t* next = samples;
    const int32_t* const end = samples + static_cast<size_t>(frames) * channels;
    while (next < end) {
        // Takes what the packet still lacks or what is left of the input. With packets of 1024
        // frames and nothing pending, 2500 frames give two packets and leave 452 waiting.
        const size_t count = std::min(packetFrames_ * channels - pending_.size(), static_cast<size_t>(end - next));
        pending_.insert(pending_.end(), next, next + count);
        next += count;
        if (pending_.size() == packetFrames_ * channels && !EncodePending(take)) return false;
    }
    return true;
}

bool LAudioConverter::Finish(const LTakePacket& take) {
    // The last frame may be shorter than the others. The null frame then makes the encoder hand
    // out what it still holds.
    return (pending_.empty() || EncodePending(take)) && Encode(nullptr, take);
}

bool LAudioConverter::EncodePending(const LTakePacket& take) {
    if (!FillFrame()) return false;
    // Must follow FillFrame, which resets the frame's fields, including this one.
    frame_->pts = position_;
    position_ += frame_->nb_samples;
    pending_.clear();
    return Encode(frame_.get(), take);
}

bool LAudioConverter::Encode(const AVFrame* frame, const LTakePacket& take) {
    // Packets before position 0 hold just silence and delay. They are dropped but count as
    // success, so that encoding goes on.
    return EncodeFrame(*encoder_, frame,
                       [&](AVPacket& packet) { return (leavesOutDelay_ && packet.pts < 0) || take(packet); });
}

bool LAudioConverter::FillFrame() {
    AVFrame& frame = *frame_;
    // Gives up the old buffer rather than reusing it, since the encoder may still hold a reference
    // to it.
    ffmpeg.av_frame_unref(&frame);
    frame.format = encoder_->sample_fmt;
    frame.sample_rate = encoder_->sample_rate;
    frame.nb_samples = static_cast<int>(pending_.size()) / encoder_->ch_layout.nb_channels;
    if (ffmpeg.av_channel_layout_copy(&frame.ch_layout, &encoder_->ch_layout) < 0 ||
        ffmpeg.av_frame_get_buffer(&frame, 0) < 0)
        return false;
    switch (encoder_->sample_fmt) {
        case AV_SAMPLE_FMT_FLT: Convert<float>(pending_, frame, false); return true;
        case AV_SAMPLE_FMT_FLTP: Convert<float>(pending_, frame, true); return true;
        case AV_SAMPLE_FMT_S16: Convert<int16_t>(pending_, frame, false); return true;
        case AV_SAMPLE_FMT_S16P: Convert<int16_t>(pending_, frame, true); return true;
        case AV_SAMPLE_FMT_S32: Convert<int32_t>(pending_, frame, false); return true;
        case AV_SAMPLE_FMT_S32P: Convert<int32_t>(pending_, frame, true); return true;
        // An encoder whose first format is none of these opens normally but fails at its first
        // packet.
        default: return false;
    }
}
