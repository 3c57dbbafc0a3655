#include "media/ffmpeg/input.h"

#include <algorithm>
#include <filesystem>
#include <string_view>
#include <thread>
#include <utility>

#include "corelib/files/file.h"
#include "media/cut_off.h"
#include "media/ffmpeg/hardware_decoder.h"
#include "media/ffmpeg/joined_parts.h"
#include "media/ffmpeg/picture.h"
#include "media/open.h"

namespace {

constexpr int64_t kMaxSide = 16384;
constexpr int kMaxChannels = 64, kMaxSampleRate = 10'000'000;  // damaged files may claim to have more
constexpr int64_t kMaxThreads = 8, kPixelsPerThread = 640 * 360;
constexpr int kMaxErrorsAtEnd = 1000;
constexpr int64_t kLateStart = AV_TIME_BASE;
constexpr int64_t kLongestGap = 24 * 3600;   // in seconds, between two packets
constexpr int64_t kLongestSoundPacket = 60;  // in seconds; damaged packets may claim to be longer
constexpr AVRational kMicroseconds = {1, AV_TIME_BASE};

// Opening a pipe or a terminal could block for ever, and devices may have no end.
bool IsRegularFile(const std::string& path) {
    std::error_code isMissing;
    return std::filesystem::is_regular_file(path, isMissing);
}

// Opens only the file itself. Otherwise a playlist could make FFmpeg open any of the user's files.
int OpenFirst(AVFormatContext* file, AVIOContext** opened, const char* url, int flags, AVDictionary** options) {
    if (!std::exchange(file->opaque, nullptr)) return AVERROR(EPERM);
    return ffmpeg.avio_open2(opened, url, flags, &file->interrupt_callback, options);
}

bool IsReasonable(const AVCodecParameters& stream) {
    if (stream.codec_type == AVMEDIA_TYPE_VIDEO)
        return stream.width > 0 && stream.height > 0 && stream.width <= kMaxSide && stream.height <= kMaxSide;
    const int rate = stream.sample_rate, channels = stream.ch_layout.nb_channels;
    return rate > 0 && rate <= kMaxSampleRate && channels > 0 && channels <= kMaxChannels;
}

// FFmpeg reads the samples of some files with the wrong byte order or size, which is loud noise: big-endian WAVE files,
// and little-endian AIFF files that don't have 16 bits. Our own readers know both.
bool IsMisread(const std::string& path, const AVFormatContext& file) {
    const std::string_view format = file.iformat->name;
    if (format == "wav") {
        LFile wave;
        char head[4] = {};
        return wave.Open(path, LFile::Read) && wave.ReadBytes(head, 4) == 4 && std::string_view(head, 4) == "RIFX";
    }
    if (format != "aiff" || file.nb_streams == 0) return false;
    const AVCodecParameters& sound = *file.streams[0]->codecpar;
    return sound.codec_id == AV_CODEC_ID_PCM_S16LE && sound.bits_per_coded_sample != 16;
}

// Prefers the libvpx decoders for videos with alpha, because FFmpeg's own decoders of VP8 and VP9 ignore it.
const AVCodec* FindDecoder(const AVStream& stream) {
    const AVCodecID id = stream.codecpar->codec_id;
    const AVDictionaryEntry* const alpha = ffmpeg.av_dict_get(stream.metadata, "alpha_mode", nullptr, 0);
    const AVCodec* decoder = nullptr;
    if (alpha && std::string_view(alpha->value) == "1") {
        if (id == AV_CODEC_ID_VP8) decoder = ffmpeg.avcodec_find_decoder_by_name("libvpx");
        if (id == AV_CODEC_ID_VP9) decoder = ffmpeg.avcodec_find_decoder_by_name("libvpx-vp9");
    }
    return decoder ? decoder : ffmpeg.avcodec_find_decoder(id);
}

// A file that was cut out of a longer recording may keep the original times. Some of these files store their end time
// in place of their length.
bool MayTellItsEnd(const AVFormatContext& file) {
    return file.start_time != AV_NOPTS_VALUE && file.start_time > kLateStart &&
           file.duration_estimation_method != AVFMT_DURATION_FROM_PTS;
}

// Reads the last packets of the file to find its end. Returns nothing if the file doesn't support seeking.
std::optional<int64_t> ReadEnd(const std::string& path, int stream) {
    const LInputFile file = OpenInputFile(path);
    const LFFmpegPtr<AVPacket> packet(ffmpeg.av_packet_alloc());
    if (!file || !packet || stream >= static_cast<int>(file->nb_streams)) return {};
    if (file->duration <= 0 || file->duration > INT64_MAX - file->start_time) return {};
    const AVRational base = file->streams[stream]->time_base;
    const int64_t behind = ffmpeg.av_rescale_q(file->start_time + file->duration, kMicroseconds, base);
    if (ffmpeg.av_seek_frame(file.get(), stream, behind, AVSEEK_FLAG_BACKWARD) < 0) return {};
    std::optional<int64_t> end;
    for (; ffmpeg.av_read_frame(file.get(), packet.get()) >= 0; ffmpeg.av_packet_unref(packet.get())) {
        if (packet->stream_index != stream || packet->pts == AV_NOPTS_VALUE) continue;
        end = std::max(end.value_or(0), ToMicroseconds(packet->pts + packet->duration, base));
    }
    return end;
}

// Damaged files may claim to last for days. The file is then small for its length, so it can quickly be read
// completely.
bool IsSmallForItsLength(const AVFormatContext& file) {
    return ffmpeg.avio_size(file.pb) < file.duration / AV_TIME_BASE * kFewBytesPerSecond;
}

}  // namespace

bool EnsureFFmpegComponent() { return LoadFFmpeg(); }

int64_t ProbeMediaDurationMs(const std::string& path) {
    const LInputFile file = OpenInputFile(path);
    if (!file || file->duration <= 0) return 0;
    if (!MayTellItsEnd(*file) && !LJoinedParts::Find(path, *file) && !IsCutOff(path, file->iformat->name) &&
        !IsSmallForItsLength(*file))
        return file->duration / 1000;
    const AVStream* const video = FindStream(*file, AVMEDIA_TYPE_VIDEO);
    const LTimeSpan span = MeasureTimeSpan(path, video ? video->index : 0);
    return (span.end - span.start) / 1000;
}

bool HoldsVideoOrSound(const std::string& path) {
    AVIOContext* file = nullptr;
    if (!LoadFFmpeg() || !IsRegularFile(path) ||
        ffmpeg.avio_open2(&file, ("file:" + path).c_str(), AVIO_FLAG_READ, nullptr, nullptr) < 0)
        return false;
    const AVInputFormat* format = nullptr;
    const int score = ffmpeg.av_probe_input_buffer2(file, &format, "", nullptr, 0, 0);
    ffmpeg.avio_closep(&file);
    // Formats whose name ends with "_pipe" are images.
    return score > AVPROBE_SCORE_RETRY && !std::string_view(format->name).ends_with("_pipe");
}

LInputFile OpenInputFile(const std::string& path) {
    if (!LoadFFmpeg() || !IsRegularFile(path)) return nullptr;
    AVFormatContext* opening = ffmpeg.avformat_alloc_context();
    if (!opening) return nullptr;
    opening->opaque = opening;
    opening->io_open = OpenFirst;
    // The path needs the prefix "file:", since it may contain a colon. If opening fails, FFmpeg frees the context.
    if (ffmpeg.avformat_open_input(&opening, ("file:" + path).c_str(), nullptr, nullptr) < 0) return nullptr;
    LInputFile file(opening);
    // FFmpeg's decoder for WebP ends the program if an image is damaged. The image codecs read these files.
    const auto isWebP = [](const AVStream* stream) { return stream->codecpar->codec_id == AV_CODEC_ID_WEBP; };
    if (std::any_of(file->streams, file->streams + file->nb_streams, isWebP)) return nullptr;
    if (IsMisread(path, *file)) return nullptr;
    if (ffmpeg.avformat_find_stream_info(file.get(), nullptr) < 0) return nullptr;
    return file;
}

AVStream* FindStream(AVFormatContext& file, AVMediaType type, int index) {
    const int found = ffmpeg.av_find_best_stream(&file, type, index, -1, nullptr, 0);
    if (found < 0) return nullptr;
    AVStream* const stream = file.streams[found];
    const bool isCover = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
    return !isCover && IsReasonable(*stream->codecpar) ? stream : nullptr;
}

int64_t ToMicroseconds(int64_t time, AVRational base) {
    // Damaged files may contain any times. Within this limit, sums of two times fit into 64 bits.
    constexpr int64_t limit = INT64_MAX / 4;
    return std::clamp(ffmpeg.av_rescale_q(time, base, kMicroseconds), -limit, limit);
}

bool IsOgg(const AVFormatContext& file) { return std::string_view(file.iformat->name) == "ogg"; }

std::optional<LTimeSpan> GetTimeSpan(const std::string& path, const AVFormatContext& file) {
    if (LJoinedParts::Find(path, file) || IsCutOff(path, file.iformat->name)) return {};
    if (file.duration <= 0 || file.duration_estimation_method == AVFMT_DURATION_FROM_BITRATE) return {};
    if (IsSmallForItsLength(file)) return {};
    const int64_t start = file.start_time == AV_NOPTS_VALUE ? 0 : file.start_time;
    if (MayTellItsEnd(file)) return {};
    return LTimeSpan{start, start + file.duration};
}

LTimeSpan MeasureTimeSpan(const std::string& path, int stream) {
    const LInputFile file = OpenInputFile(path);
    if (!file || stream >= static_cast<int>(file->nb_streams)) return {};
    if (const auto parts = LJoinedParts::Find(path, *file)) return parts->GetTimeSpan();
    const AVStream& measured = *file->streams[stream];
    const bool isSound = measured.codecpar->codec_type == AVMEDIA_TYPE_AUDIO;
    if (!isSound && MayTellItsEnd(*file) && measured.start_time != AV_NOPTS_VALUE) {
        if (const auto end = ReadEnd(path, stream))
            return {ToMicroseconds(measured.start_time, measured.time_base), *end};
    }
    const bool mayRestart = isSound && IsOgg(*file);
    const int64_t second = ffmpeg.av_rescale_q(AV_TIME_BASE, kMicroseconds, measured.time_base);
    const LFFmpegPtr<AVPacket> packet(ffmpeg.av_packet_alloc());
    int64_t start = INT64_MAX, end = INT64_MIN, unstamped = 0, earlierFiles = 0;
    for (; ffmpeg.av_read_frame(file.get(), packet.get()) >= 0; ffmpeg.av_packet_unref(packet.get())) {
        if (packet->stream_index != stream) continue;
        int64_t time = packet->pts != AV_NOPTS_VALUE ? packet->pts : packet->dts;
        // The duration of the last packet in an Ogg file may be negative because of a cut, which is read as a huge
        // number.
        const bool isLikely = !isSound || packet->duration <= kLongestSoundPacket * second;
        const int64_t duration = isLikely ? packet->duration : 0;
        unstamped += duration;
        if (time == AV_NOPTS_VALUE) continue;
        time += earlierFiles;
        if (mayRestart && end != INT64_MIN && time < end - second / 4) {
            earlierFiles += end - time;
            time = end;
        }
        if (end != INT64_MIN && time - kLongestGap * second > end) continue;  // a damaged time
        start = std::min(start, time);
        end = std::max(end, time + duration);
    }
    if (start > end) return {0, ToMicroseconds(unstamped, measured.time_base)};
    // Limits gaps between packets according to the file's size. Otherwise a few damaged bytes could produce days of
    // silence.
    const int64_t silence = ffmpeg.avio_size(file->pb) / kFewBytesPerSecond * second;
    if (isSound) end = std::min(end, start + unstamped + silence);
    return {ToMicroseconds(start, measured.time_base), ToMicroseconds(end, measured.time_base), earlierFiles > 0};
}

bool LStreamDecoder::Open(const std::string& path, AVMediaType type, int index) {
    path_ = path;
    type_ = type;
    atEnd_ = needsKey_ = false;
    firstWanted_ = INT64_MIN;
    first_ = nullptr;
    codec_ = nullptr;
    file_ = OpenInputFile(path);
    stream_ = file_ ? FindStream(*file_, type, index) : nullptr;
    if (!stream_) return false;
    index_ = stream_->index;
    for (unsigned i = 0; i < file_->nb_streams; ++i) {
        if (file_->streams[i] != stream_) file_->streams[i]->discard = AVDISCARD_ALL;
    }
    parts_ = LJoinedParts::Find(path, *file_);
    place_ = 0;
    packet_.reset(ffmpeg.av_packet_alloc());
    if (!packet_ || !OpenCodec()) {
        codec_ = nullptr;
        return false;
    }
    if (!isOnCard_) return true;
    // Many drivers only fail at the first frame.
    first_.reset(ffmpeg.av_frame_alloc());
    if (first_ && DecodeFrame(*first_)) return true;
    hasCardFailed_ = true;
    return Open(path, type, index);
}

bool LStreamDecoder::OpenCodec() {
    const AVCodec* const decoder = FindDecoder(*stream_);
    if (!decoder) return false;
    codec_.reset(ffmpeg.avcodec_alloc_context3(decoder));
    if (!codec_ || ffmpeg.avcodec_parameters_to_context(codec_.get(), stream_->codecpar) < 0) return false;
    codec_->pkt_timebase = stream_->time_base;
    codec_->max_pixels = kMaxSide * kMaxSide / 2;
    // Each thread delays the output by one frame, which makes seeking slower. Small frames are decoded faster without
    // threads.
    const int64_t useful = int64_t{codec_->width} * codec_->height / kPixelsPerThread + 1;
    const int64_t cores = std::max<int64_t>(std::thread::hardware_concurrency(), 1);
    codec_->thread_count = static_cast<int>(std::min({useful, cores, kMaxThreads}));
    isOnCard_ = !hasCardFailed_ && UseGraphicsCard(*codec_);
    return ffmpeg.avcodec_open2(codec_.get(), decoder, nullptr) >= 0;
}

bool LStreamDecoder::Reopen() { return Open(path_, type_, index_); }

bool LStreamDecoder::ReadFrame(AVFrame& frame) {
    if (!codec_) return false;  // Reopen has failed
    if (!first_) return DecodeFrame(frame);
    ffmpeg.av_frame_unref(&frame);
    ffmpeg.av_frame_move_ref(&frame, first_.get());
    first_ = nullptr;
    return true;
}

bool LStreamDecoder::DecodeFrame(AVFrame& frame) {
    for (int errors = 0; errors < kMaxErrorsAtEnd && !HasLostCard(); errors += atEnd_) {
        int result = ffmpeg.avcodec_receive_frame(codec_.get(), &frame);
        if (result == 0 && isOnCard_ && !FetchFrame(*codec_, frame)) result = AVERROR_EXTERNAL;
        if (result == 0) {
            if (frame.colorspace == AVCOL_SPC_UNSPECIFIED && HasFixedColorMatrix(codec_->codec_id))
                frame.colorspace = AVCOL_SPC_SMPTE170M;
            return true;
        }
        if (result == AVERROR_EOF) return false;
        if (result == AVERROR(EAGAIN)) result = SendPacket();
        // The processor skips damaged packets. If the card decodes, it may be the one that has failed.
        if (result < 0 && isOnCard_) hasCardFailed_ = true;
    }
    return false;
}

bool LStreamDecoder::IsWanted(const AVPacket& packet) const {
    return packet.stream_index == stream_->index && (!needsKey_ || packet.flags & AV_PKT_FLAG_KEY);
}

int LStreamDecoder::SendPacket() {
    do {
        ffmpeg.av_packet_unref(packet_.get());
        atEnd_ = ffmpeg.av_read_frame(file_.get(), packet_.get()) < 0;
    } while (!atEnd_ && !IsWanted(*packet_));
    needsKey_ = false;
    if (parts_ && !atEnd_) CorrectTimes();
    if (codec_->codec_id == AV_CODEC_ID_GIF && !atEnd_) palettes_.Separate(*packet_);
    const bool isSkipped =
        !atEnd_ && packet_->pts != AV_NOPTS_VALUE && ToMicroseconds(packet_->pts, stream_->time_base) < firstWanted_;
    codec_->skip_frame = isSkipped ? AVDISCARD_NONREF : AVDISCARD_DEFAULT;
    const int result = ffmpeg.avcodec_send_packet(codec_.get(), atEnd_ ? nullptr : packet_.get());
    ffmpeg.av_packet_unref(packet_.get());
    return result;
}

void LStreamDecoder::CorrectTimes() {
    if (packet_->pos >= 0) place_ = packet_->pos;
    const int64_t delay = ffmpeg.av_rescale_q(parts_->GetDelay(place_), kMicroseconds, stream_->time_base);
    if (packet_->pts != AV_NOPTS_VALUE) packet_->pts += delay;
    if (packet_->dts != AV_NOPTS_VALUE) packet_->dts += delay;
}

std::optional<int64_t> LStreamDecoder::GetTime(const AVFrame& frame) const {
    if (frame.best_effort_timestamp == AV_NOPTS_VALUE) return {};
    return ToMicroseconds(frame.best_effort_timestamp, stream_->time_base);
}

bool LStreamDecoder::SeekBefore(int64_t time) {
    if (!codec_) return false;  // Reopen has failed
    if (parts_) place_ = parts_->FindPlaceBefore(time);
    const int64_t target = parts_ ? place_ : ffmpeg.av_rescale_q(time, kMicroseconds, stream_->time_base);
    const int how = parts_ ? AVSEEK_FLAG_BYTE : AVSEEK_FLAG_BACKWARD;
    if (ffmpeg.av_seek_frame(file_.get(), stream_->index, target, how) < 0) return false;
    if (!HasLostCard()) {
        ffmpeg.avcodec_flush_buffers(codec_.get());
    } else if (!OpenCodec()) {
        return false;
    }
    first_ = nullptr;
    atEnd_ = false;
    // In MPEG streams, the position may lie between key frames. Other decoders wait for the next one themselves.
    needsKey_ = codec_->codec_id == AV_CODEC_ID_HEVC || codec_->codec_id == AV_CODEC_ID_MPEG4;
    firstWanted_ = INT64_MIN;  // may still be set if the last seek was stopped
    return true;
}
