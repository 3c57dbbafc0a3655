#include "media/ffmpeg/video_file.h"

#include <cmath>
#include <cstring>

#include "corelib/log/log.h"
#include "media/ffmpeg/files.h"
#include "media/ffmpeg/sound_encoder.h"
#include "media/ffmpeg/subtitle_encoder.h"
#include "media/ffmpeg/video_encoder.h"

namespace {

bool HasSamePixels(const LImageBuffer& a, const LImageBuffer& b) {
    const LImageFormat& format = a.GetFormat();
    if (!a.HasPixels() || !b.HasPixels() || !format.SameType(b.GetFormat()) || !format.SameSize(b.GetFormat()))
        return false;
    for (int plane = 0; plane < format.PlaneCount(); ++plane) {
        for (int y = 0; y < format.PlaneHeight(plane); ++y)
            if (memcmp(a.Row(y, plane), b.Row(y, plane), format.PlaneRowBytes(plane)) != 0) return false;
    }
    return true;
}

// The file that both writers share.
class LFFmpegOutput : public LCounted {
public:
    LFFmpegOutput(const std::string& path, const LVideoPlan& plan);
    ~LFFmpegOutput() override { Close(); }

    LMediaStatus GetStatus() const {
        return status_ == LMediaStatus::Failed && isDiskFull_ ? LMediaStatus::DiskFull : status_;
    }
    bool HasSound() const { return sound_ != nullptr; }
    bool IsInFirstPass() const { return video_ && video_->IsInFirstPass(); }

    bool WriteImage(const LImageBuffer& image, int64_t number, bool isKey);
    bool WriteSamples(const int32_t* samples, int64_t frames);
    bool WriteSubtitle(size_t track, const LSubtitleEntry& entry);
    bool FinishSound();
    LResult Finish(LTaskContext& task);  // also finishes the video stream
    void Abort();

private:
    struct SubtitleStream {
        std::unique_ptr<LSubtitleEncoder> encoder;
        AVStream* stream = nullptr;
    };

    bool Open(const std::string& path, const LVideoPlan& plan);
    AVStream* AddStream(const AVCodecContext& encoder);
    bool AddSubtitles(const LVideoPlan& plan);
    bool WritePacket(AVPacket& packet, const AVCodecContext& encoder, const AVStream& stream);
    LTakePacket TakeVideo();
    LTakePacket TakeSound();
    bool WriteTrailer();
    void Close();
    // Stores errors in the status, so that all later calls fail.
    bool Require(bool success) {
        if (!success) status_ = LMediaStatus::Failed;
        return success;
    }

    LMediaStatus status_ = LMediaStatus::Failed;
    std::unique_ptr<LFFmpegFiles> files_ = std::make_unique<LFFmpegFiles>();
    AVFormatContext* container_ = nullptr;
    bool hasHeader_ = false;  // true after writing the header and before writing the trailer
    bool isDiskFull_ = false;
    std::unique_ptr<LFFmpegVideoEncoder> video_;
    std::unique_ptr<LAudioConverter> sound_;
    AVStream *videoStream_ = nullptr, *soundStream_ = nullptr;
    std::vector<SubtitleStream> subtitles_;
};
using LFFmpegOutputRef = LCountedPtr<LFFmpegOutput>;

class LFFmpegVideoWriter : public LVideoWriter {
public:
    LFFmpegVideoWriter(LFFmpegOutputRef output, const LVideoEncoding& encoding)
        : output_(std::move(output)),
          groupPictures_(std::max(encoding.keyFrameInterval, 1)),
          isVariable_(encoding.isVariable) {
        format_ = encoding.format;
    }

    LMediaStatus GetStatus() const override { return output_->GetStatus(); }
    void SetChapters(const std::vector<int64_t>& times) override;
    bool WriteFrame(LTaskContext&, const LVideoFrame& frame) override;
    bool WriteSubtitle(size_t track, const LSubtitleEntry& entry) override {
        return IsInFirstPass() || output_->WriteSubtitle(track, entry);
    }
    bool IsInFirstPass() const override { return output_->IsInFirstPass(); }
    LResult Finish(LTaskContext& task) override {
        // The video ends with its last frame, even if nothing moves there.
        if (written_ < last_ && !output_->WriteImage(shown_, last_, false)) return LResult::Failed;
        last_ = written_ = -1;
        group_ = 0;
        return output_->Finish(task);
    }
    void Abort() override { output_->Abort(); }

private:
    bool BeginsGroup(int64_t number);
    bool CanBeLeftOut(const LImageBuffer& image, int64_t number);

    const LFFmpegOutputRef output_;
    const int groupPictures_;
    const bool isVariable_;
    int64_t last_ = -1;              // the number of the last frame
    int64_t written_ = -1;           // the number of the last frame that wasn't left out
    LImageBuffer shown_;             // its image, if the frame rate is variable
    int64_t group_ = 0;              // the number of the frame with which the current group began
    std::vector<int64_t> chapters_;  // the numbers of the frames at which chapters begin
};

class LFFmpegAudioWriter : public LSoundWriter {
public:
    LFFmpegAudioWriter(LFFmpegOutputRef output, const LSoundEncoding& encoding)
        : LSoundWriter(encoding.sampleRate, encoding.channels), output_(std::move(output)) {}

    void Write(const int32_t* samples, int64_t frames) override {
        if (IsFailed()) return;
        if (!output_->WriteSamples(samples, frames)) SetFailed();
        framesWritten_ += frames;
    }
    bool Finish() override {
        if (!IsFailed() && !output_->FinishSound()) SetFailed();
        return !IsFailed();
    }

private:
    const LFFmpegOutputRef output_;
};

}  // namespace

LFFmpegOutput::LFFmpegOutput(const std::string& path, const LVideoPlan& plan) {
    if (!LoadFFmpeg()) {
        status_ = LMediaStatus::NoComponent;
    } else if (Open(path, plan)) {
        status_ = LMediaStatus::Working;
    } else {
        Abort();
    }
}

bool LFFmpegOutput::Open(const std::string& path, const LVideoPlan& plan) {
    ffmpeg.avformat_alloc_output_context2(&container_, nullptr, plan.container.c_str(), path.c_str());
    if (!container_) return false;
    container_->max_delay = 700'000;       // in microseconds; how far players of program streams read ahead
    container_->max_interleave_delta = 0;  // 0 keeps packets in order, even if one encoder is slow
    video_ = std::make_unique<LFFmpegVideoEncoder>(plan.video, *container_->oformat);
    if (!plan.sound.encoder.empty()) sound_ = std::make_unique<LAudioConverter>(plan.sound, *container_->oformat);
    status_ = video_->GetStatus() != LMediaStatus::Working || !sound_ ? video_->GetStatus() : sound_->GetStatus();
    if (status_ != LMediaStatus::Working) return false;

    status_ = LMediaStatus::Failed;
    videoStream_ = AddStream(video_->Context());
    if (sound_) soundStream_ = AddStream(sound_->Context());
    if (!videoStream_ || (sound_ && !soundStream_)) return false;
    videoStream_->avg_frame_rate = videoStream_->r_frame_rate = video_->Context().framerate;
    videoStream_->sample_aspect_ratio = video_->Context().sample_aspect_ratio;
    if (!AddSubtitles(plan) || !files_->Open(*container_, path, plan.fileLimit)) return false;

    AVDictionary* options = nullptr;
    ffmpeg.av_dict_parse_string(&options, plan.options.c_str(), "=", ":", 0);
    const int result = ffmpeg.avformat_write_header(container_, &options);
    ffmpeg.av_dict_free(&options);
    if (result < 0) LogMessage("FFmpeg: %s: %s", plan.container, DescribeFFmpegError(result));
    return hasHeader_ = result >= 0;
}

AVStream* LFFmpegOutput::AddStream(const AVCodecContext& encoder) {
    AVStream* const stream = ffmpeg.avformat_new_stream(container_, nullptr);
    if (!stream || ffmpeg.avcodec_parameters_from_context(stream->codecpar, &encoder) < 0) return nullptr;
    stream->time_base = encoder.time_base;
    // MPEG containers need this data, which includes the size of the player's buffer.
    for (int i = 0; i < encoder.nb_coded_side_data; ++i) {
        const AVPacketSideData& data = encoder.coded_side_data[i];
        uint8_t* const copy = ffmpeg.av_stream_new_side_data(stream, data.type, data.size);
        if (!copy) return nullptr;
        std::copy_n(data.data, data.size, copy);
    }
    return stream;
}

bool LFFmpegOutput::AddSubtitles(const LVideoPlan& plan) {
    // A subtitle track may have no packets for minutes. Other tracks wait for it at most this long.
    constexpr int64_t kMostWaitUs = 10'000'000;
    if (!plan.subtitles.empty()) container_->max_interleave_delta = kMostWaitUs;
    for (const LSubtitleEncoding& encoding : plan.subtitles) {
        SubtitleStream& track = subtitles_.emplace_back();
        track.encoder = std::make_unique<LSubtitleEncoder>(encoding, *container_->oformat);
        status_ = track.encoder->GetStatus();
        if (status_ != LMediaStatus::Working) return false;
        status_ = LMediaStatus::Failed;
        track.stream = AddStream(track.encoder->Context());
        if (!track.stream) return false;
        if (!encoding.language.empty())
            ffmpeg.av_dict_set(&track.stream->metadata, "language", encoding.language.c_str(), 0);
        if (!encoding.name.empty()) ffmpeg.av_dict_set(&track.stream->metadata, "title", encoding.name.c_str(), 0);
    }
    return true;
}

bool LFFmpegOutput::WriteImage(const LImageBuffer& image, int64_t number, bool isKey) {
    return status_ == LMediaStatus::Working && Require(video_->Encode(image, number, isKey, TakeVideo()));
}

bool LFFmpegOutput::WriteSubtitle(size_t track, const LSubtitleEntry& entry) {
    if (status_ != LMediaStatus::Working) return false;
    if (track >= subtitles_.size()) return true;  // this track exists only in later clips
    const auto& [encoder, stream] = subtitles_[track];
    return Require(
        encoder->Encode(entry, [&](AVPacket& packet) { return WritePacket(packet, encoder->Context(), *stream); }));
}

bool LFFmpegOutput::WriteSamples(const int32_t* samples, int64_t frames) {
    return status_ == LMediaStatus::Working && Require(sound_->EncodeSamples(samples, frames, TakeSound()));
}

bool LFFmpegOutput::FinishSound() { return status_ == LMediaStatus::Working && Require(sound_->Finish(TakeSound())); }

LResult LFFmpegOutput::Finish(LTaskContext& task) {
    if (IsInFirstPass()) {
        return Require(video_->Finish({}) && video_->BeginToEncode()) ? LResult::Done : LResult::Failed;
    }
    files_->StopWith(task);
    const bool isWhole =
        status_ == LMediaStatus::Working && video_->Finish(TakeVideo()) && WriteTrailer() && files_->Commit();
    Close();
    if (Require(isWhole)) return LResult::Done;
    return task.ShouldStop() ? LResult::Cancelled : LResult::Failed;
}

bool LFFmpegOutput::WriteTrailer() {
    hasHeader_ = false;
    return ffmpeg.av_write_trailer(container_) >= 0;
}

void LFFmpegOutput::Abort() {
    Close();
    if (status_ == LMediaStatus::Working) status_ = LMediaStatus::Failed;
}

void LFFmpegOutput::Close() {
    if (hasHeader_) {  // the trailer is written even after errors, since some containers would leak memory without it
        files_->Reject();
        WriteTrailer();
    }
    if (container_) ffmpeg.avformat_free_context(container_);
    container_ = nullptr;
    isDiskFull_ |= files_->IsDiskFull();
    files_ = std::make_unique<LFFmpegFiles>();  // replacing the object deletes incomplete files
}

bool LFFmpegOutput::WritePacket(AVPacket& packet, const AVCodecContext& encoder, const AVStream& stream) {
    ffmpeg.av_packet_rescale_ts(&packet, encoder.time_base, stream.time_base);
    packet.stream_index = stream.index;
    return ffmpeg.av_interleaved_write_frame(container_, &packet) >= 0;
}

LTakePacket LFFmpegOutput::TakeVideo() {
    return [this](AVPacket& packet) {
        if (packet.duration == 0) packet.duration = 1;
        return WritePacket(packet, video_->Context(), *videoStream_);
    };
}

LTakePacket LFFmpegOutput::TakeSound() {
    return [this](AVPacket& packet) { return WritePacket(packet, sound_->Context(), *soundStream_); };
}

bool LFFmpegVideoWriter::WriteFrame(LTaskContext&, const LVideoFrame& frame) {
    const auto number = static_cast<int64_t>(std::llround(static_cast<double>(frame.time) * format_.frameRate / 1000));
    if (number <= last_) return !IsFailed();  // skipped, since the file has a lower frame rate than the video
    // The first frame must start at 0, so it may be written twice.
    if (last_ < 0 && number > 0 && !output_->WriteImage(frame.image, 0, true)) return false;
    const bool isKey = BeginsGroup(number);
    last_ = number;
    if (isKey || !CanBeLeftOut(frame.image, number)) {
        if (!output_->WriteImage(frame.image, number, isKey)) return false;
        written_ = number;
    }
    finalTime_ = std::llround(static_cast<double>(number + 1) * 1000 / format_.frameRate);
    return true;
}

// Never leaves out two frames in a row, since players expect at least half of the frame rate.
bool LFFmpegVideoWriter::CanBeLeftOut(const LImageBuffer& image, int64_t number) {
    if (!isVariable_) return false;
    if (number == written_ + 1 && HasSamePixels(image, shown_)) return true;
    shown_.CopyFrom(image);
    return false;
}

void LFFmpegVideoWriter::SetChapters(const std::vector<int64_t>& times) {
    chapters_.clear();
    for (const int64_t time : times)  // rounded up, since times of frames are rounded down to whole milliseconds
        chapters_.push_back(std::llround(std::ceil(static_cast<double>(time) * format_.frameRate / 1000 - 0.001)));
}

// Tells whether a new group of frames begins. The time until the next chapter is divided evenly, so that no group is
// too short for a unit of a DVD.
bool LFFmpegVideoWriter::BeginsGroup(int64_t number) {
    if (chapters_.empty()) return false;   // without chapters, the encoder decides where groups begin
    constexpr double kShortestUnit = 0.4;  // in seconds
    int64_t length = groupPictures_;
    if (const auto chapter = std::ranges::upper_bound(chapters_, group_); chapter != chapters_.end()) {
        const int64_t pictures = *chapter - group_, groups = (pictures + groupPictures_ - 1) / groupPictures_;
        length = (pictures + groups - 1) / groups;
    }
    length = std::max(length, static_cast<int64_t>(std::ceil(kShortestUnit * format_.frameRate)));
    if (number < group_ + length) return false;
    group_ = number;
    return true;
}

LVideoFile CreateVideoFile(const std::string& path, const LVideoPlan& plan) {
    const auto output = MakeCounted<LFFmpegOutput>(path, plan);
    return {MakeCounted<LFFmpegVideoWriter>(output, plan.video),
            output->HasSound() ? LSoundWriterRef(MakeCounted<LFFmpegAudioWriter>(output, plan.sound))
                               : MakeNullSoundWriter()};
}

bool HasEncoder(const std::string& name) {
    return !name.empty() && LoadFFmpeg() && ffmpeg.avcodec_find_encoder_by_name(name.c_str()) != nullptr;
}
