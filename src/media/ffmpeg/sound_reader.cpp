// Reads sound from media files. The first sample is heard together with the first frame of the video.
#include <algorithm>
#include <cstdlib>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "media/ffmpeg/input.h"
#include "media/open.h"

namespace {

constexpr int64_t kSecond = 1'000'000;
// The sound to decode before the requested position, since decoders need some packets until their output is right.
constexpr int64_t kRunUp = kSecond / 2;
// The greatest difference caused by frames that are stored in another order.
constexpr int64_t kReordering = kSecond / 5;
constexpr int64_t kTolerance = kSecond / 50;  // smaller gaps result from rounded times

int32_t ToSample(float value) {
    constexpr float kLimit = kUnknownPeak;
    const float sample = value * kFullScale;
    if (sample > -kLimit && sample < kLimit) return static_cast<int32_t>(sample);
    return sample > 0 ? kUnknownPeak : sample < 0 ? -kUnknownPeak : 0;  // 0 if the value is a NaN
}

// Returns the time of the first frame that can be decoded. If the file was cut out of a longer stream, this may not be
// its first frame.
std::optional<int64_t> FindVideoStart(const std::string& path) {
    LStreamDecoder video;
    const LFFmpegPtr<AVFrame> picture(ffmpeg.av_frame_alloc());
    if (!picture || !video.Open(path, AVMEDIA_TYPE_VIDEO) || !video.ReadFrame(*picture)) return {};
    const std::optional<int64_t> time = video.GetTime(*picture);
    const AVStream& stream = video.GetStream();
    if (!time || picture->pts != AV_NOPTS_VALUE || stream.start_time == AV_NOPTS_VALUE) return time;
    // AVI files store when frames are decoded, so the first frame seems to start late.
    const int64_t start = ToMicroseconds(stream.start_time, stream.time_base);
    return *time - start < kReordering ? start : *time;
}

bool HoldsFloats(const AVCodecContext& codec) {
    const AVSampleFormat format = codec.sample_fmt;
    return format == AV_SAMPLE_FMT_FLT || format == AV_SAMPLE_FMT_FLTP || format == AV_SAMPLE_FMT_DBL ||
           format == AV_SAMPLE_FMT_DBLP;
}

// LSoundChannelsEffect mixes the speakers of 5.1 and 7.1 sound correctly. For layouts such as 3.0, it would leave out
// the centre, so these get silent channels for the missing speakers.
AVChannelLayout GetMixableLayout(const AVChannelLayout& stored) {
    AVChannelLayout layout = stored;
    if (stored.order == AV_CHANNEL_ORDER_NATIVE && stored.nb_channels > 2)
        ffmpeg.av_channel_layout_default(&layout, stored.nb_channels <= 6 ? 6 : 8);
    return layout;
}

class LFFmpegDecoder : public LSoundDecoder {
public:
    bool Open(const std::string& path, int index) {
        if (!frame_ || !decoder_.Open(path, AVMEDIA_TYPE_AUDIO, index)) return false;
        const AVStream& stream = decoder_.GetStream();
        sound_.sampleRate = stream.codecpar->sample_rate;
        const AVChannelLayout& stored = stream.codecpar->ch_layout;
        sound_.channels = GetMixableLayout(stored).nb_channels;
        const bool isMixed = sound_.channels != stored.nb_channels;
        sound_.peak = isMixed || HoldsFloats(decoder_.GetCodec()) ? kUnknownPeak : kPeak16Bit;

        std::optional<int64_t> videoStart;
        if (FindStream(decoder_.GetFile(), AVMEDIA_TYPE_VIDEO)) videoStart = FindVideoStart(path);
        // An Ogg file may consist of several joined files. For MPEG streams, FFmpeg reports the start of the last
        // packet as the end, so its sound would be missing.
        const AVFormatContext& file = decoder_.GetFile();
        const bool isRough = file.duration_estimation_method == AVFMT_DURATION_FROM_PTS;
        const bool hidesLength = !videoStart && (isRough || IsOgg(file));
        const std::optional<LTimeSpan> known = hidesLength ? std::nullopt : GetTimeSpan(path, file);
        LTimeSpan span = known ? *known : MeasureTimeSpan(path, stream.index);
        isChain_ = span.restarts;
        // In damaged files, the sound may seem to start days after the video.
        const int64_t longestWait = ffmpeg.avio_size(file.pb) * (kSecond / kFewBytesPerSecond);
        if (videoStart && std::abs(span.start - *videoStart) > longestWait) videoStart.reset();
        zero_ = videoStart.value_or(std::max<int64_t>(span.start, 0));
        if (known && !isRough && stream.duration > 0 && stream.start_time != AV_NOPTS_VALUE)
            span.end = std::min(span.end, ToMicroseconds(stream.start_time + stream.duration, stream.time_base));
        sound_.length = ToFrames(span.end, kMicroseconds);
        if (sound_.length <= 0 && !videoStart) sound_.length = CountFrames();
        if (!videoStart) StartWithFirstSamples();
        return true;
    }

    const LDecodedSound& GetSound() const { return sound_; }
    bool DecodeBlock(std::vector<int32_t>& block) override {
        while (hasSamples_ || ReadSamples()) {
            const int64_t gap = start_ - position_;
            if (gap > 0) {
                const int64_t silence = std::min(gap, kSoundBlock);
                block.assign(silence * sound_.channels, 0);
                position_ += silence;
                return true;
            }
            hasSamples_ = false;
            const int64_t frames = static_cast<int64_t>(samples_.size()) / sound_.channels + gap;
            if (frames <= 0) continue;
            startsAnew_ = false;
            block.assign(samples_.end() - frames * sound_.channels, samples_.end());
            position_ += frames;
            return true;
        }
        return false;
    }

    int64_t Seek(int64_t frame) override {
        const int64_t time = ffmpeg.av_rescale_q(frame, {1, sound_.sampleRate}, kMicroseconds);
        for (int64_t back = kRunUp; back < time && !isChain_; back *= 2) {
            hasSamples_ = false;
            startsAnew_ = true;
            if (!decoder_.SeekBefore(zero_ + time - back) || !ReadSamples()) break;
            if (frame_->best_effort_timestamp == AV_NOPTS_VALUE) break;
            if (start_ <= frame) return position_ = std::max<int64_t>(start_, 0);
        }
        if (!Restart() || !ReadSamples()) return -1;
        return position_ = std::clamp<int64_t>(start_, 0, frame);  // the silence before the first samples is skipped
    }

private:
    static constexpr AVRational kMicroseconds = {1, kSecond};

    bool Restart() {
        hasSamples_ = false;
        startsAnew_ = true;
        position_ = 0;
        linkStart_ = 0;
        return decoder_.Reopen();
    }

    // Counts the frames of files that don't store their length.
    int64_t CountFrames() {
        int64_t frames = 0;
        while (ReadSamples()) frames += static_cast<int64_t>(samples_.size()) / sound_.channels;
        return Restart() ? frames : 0;
    }

    // Skips the samples that the decoder leaves out at the start.
    void StartWithFirstSamples() {
        if (!ReadSamples()) return;
        zero_ += ffmpeg.av_rescale_q(start_, {1, sound_.sampleRate}, kMicroseconds);
        start_ = 0;
    }

    int64_t ToFrames(int64_t time, AVRational base) const {
        const AVRational frames = {1, sound_.sampleRate};
        return ffmpeg.av_rescale_q(time, base, frames) - ffmpeg.av_rescale_q(zero_, kMicroseconds, frames);
    }

    // Reads the next samples of the file and their position.
    bool ReadSamples() {
        do {
            if (!decoder_.ReadFrame(*frame_)) return false;
        } while (!Convert());
        start_ = position_;
        if (frame_->best_effort_timestamp != AV_NOPTS_VALUE) {
            const int64_t start = ToFrames(frame_->best_effort_timestamp, decoder_.GetStream().time_base) + linkStart_;
            const int64_t tolerance = startsAnew_ ? 0 : kTolerance * sound_.sampleRate / kSecond;
            if (isChain_ && start < position_ - tolerance) {
                linkStart_ += position_ - start;
            } else if (std::abs(start - position_) > tolerance) {
                start_ = start;
            }
        }
        hasSamples_ = true;
        return true;
    }

    bool Convert() {
        const auto format = static_cast<AVSampleFormat>(frame_->format);
        // A new converter is needed only if the format changes within the file.
        const bool fits = converter_ && format == format_ && frame_->sample_rate == sampleRate_ &&
                          frame_->ch_layout.nb_channels == channels_;
        if (!fits) {
            AVChannelLayout layout = GetMixableLayout(decoder_.GetStream().codecpar->ch_layout);
            if (layout.nb_channels != sound_.channels) ffmpeg.av_channel_layout_default(&layout, sound_.channels);
            SwrContext* made = nullptr;
            ffmpeg.swr_alloc_set_opts2(&made, &layout, AV_SAMPLE_FMT_FLT, sound_.sampleRate, &frame_->ch_layout, format,
                                       frame_->sample_rate, 0, nullptr);
            converter_.reset(made);
            if (!made || ffmpeg.swr_init(made) < 0) {
                converter_ = nullptr;
                return false;
            }
            format_ = format;
            sampleRate_ = frame_->sample_rate;
            channels_ = frame_->ch_layout.nb_channels;
        }
        const int64_t room = int64_t{frame_->nb_samples} * sound_.sampleRate / frame_->sample_rate + 256;
        floats_.resize(room * sound_.channels);
        auto* target = reinterpret_cast<uint8_t*>(floats_.data());
        const int count = ffmpeg.swr_convert(converter_.get(), &target, static_cast<int>(room),
                                             const_cast<const uint8_t**>(frame_->extended_data), frame_->nb_samples);
        if (count <= 0) return false;
        samples_.resize(int64_t{count} * sound_.channels);
        std::transform(floats_.begin(), floats_.begin() + samples_.size(), samples_.begin(), ToSample);
        return true;
    }

    LStreamDecoder decoder_;
    LDecodedSound sound_;
    int64_t zero_ = 0;       // the time of frame 0 in the file, in microseconds
    bool isChain_ = false;   // true for joined files in which the times begin again
    int64_t linkStart_ = 0;  // the start of the current joined file, in frames

    LFFmpegPtr<AVFrame> frame_{LoadFFmpeg() ? ffmpeg.av_frame_alloc() : nullptr};
    LFFmpegPtr<SwrContext> converter_;
    AVSampleFormat format_ = AV_SAMPLE_FMT_NONE;  // the format of the converter's input
    int sampleRate_ = 0, channels_ = 0;
    std::vector<float> floats_;

    std::vector<int32_t> samples_;
    bool hasSamples_ = false;
    int64_t start_ = 0;       // the position of `samples_`
    int64_t position_ = 0;    // the position of the next samples to return
    bool startsAnew_ = true;  // true after a seek, when the next samples don't have to continue the last ones
};

}  // namespace

LSoundSource OpenMediaSound(const std::string& path, int stream) {
    auto decoder = std::make_unique<LFFmpegDecoder>();
    if (!decoder->Open(path, stream)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    const LDecodedSound sound = decoder->GetSound();
    return MakeDecoderSource(sound, std::move(decoder));
}
