// Reads videos from files. Seeking is accurate to the frame.
#include <algorithm>
#include <cmath>

#include "media/ffmpeg/fields.h"
#include "media/ffmpeg/input.h"
#include "media/ffmpeg/picture.h"
#include "media/open.h"

namespace {

constexpr int64_t kSecond = 1'000'000;
constexpr int64_t kWorthSeeking = 2 * kSecond;  // positions closer than this are reached by decoding
constexpr int64_t kFurtherBack = 8 * kSecond;   // how far to seek back to find a lost frame
constexpr int kPicturesToSettle = 16;  // the number of frames after a seek during which decoders may lose frames
constexpr int kUnsettledPictures = 4;  // frames to skip after a seek in MPEG streams, because their times may be wrong
constexpr int64_t kTolerance = kFrameTolerance * 1000;

// A decoded frame. `start` is in microseconds from the first frame of the video.
struct Picture {
    LFFmpegPtr<AVFrame> frame{LoadFFmpeg() ? ffmpeg.av_frame_alloc() : nullptr};
    int64_t start = 0;
    bool isThere = false;
};

class LVideoReader : public LMediaSource {
public:
    LVideoReader(const std::string& path, bool readOnly) : converter_(readOnly) {
        if (!next_.frame || !current_.frame || !decoder_.Open(path, AVMEDIA_TYPE_VIDEO) || !Start(path))
            Fail(LoadFFmpeg() ? LMediaStatus::Failed : LMediaStatus::NoComponent);
    }

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t) override {
        if (IsFailed()) return false;
        if (!FindPicture(task)) return false;
        RemoveCombs(*current_.frame, next_.isThere ? next_.frame.get() : nullptr);
        if (!converter_.Convert(*current_.frame, frame.image)) return false;
        frame.time = current_.start / 1000;
        const int64_t end = next_.isThere ? next_.start : std::max(current_.start + frameUs_, duration_ * 1000);
        frame.duration = end / 1000 - frame.time;
        return true;
    }

    bool Seek(int64_t milliseconds) override { return SeekExactly(static_cast<double>(milliseconds)); }
    bool SeekExactly(double milliseconds) override {
        wanted_ = std::llround(std::max(milliseconds, 0.0) * 1000) + kTolerance;
        return !IsFailed();
    }

    bool CanSeek() const override { return hasTimes_; }
    bool IsAtEnd() const override { return wanted_ < 0 && !next_.isThere; }

private:
    bool Start(const std::string& path) {
        const AVStream& stream = decoder_.GetStream();
        const double rate = av_q2d(ffmpeg.av_guess_frame_rate(&decoder_.GetFile(), &decoder_.GetStream(), nullptr));
        const double average = av_q2d(stream.avg_frame_rate);
        format_.frameRate = rate > 0 && rate <= kMaxRate ? rate : 30;
        format_.variable = average > 0 && std::abs(average - format_.frameRate) > format_.frameRate * 0.01;
        format_.variableRate = format_.frameRate;
        const double highest = av_q2d(stream.r_frame_rate);
        if (format_.variable && highest > format_.frameRate && highest <= kMaxRate) format_.variableRate = highest;
        frameUs_ = std::llround(kSecond / format_.frameRate);
        if (decoder_.GetFile().iformat->flags & AVFMT_TS_DISCONT) unsettled_ = kUnsettledPictures;
        lastStart_ = -frameUs_;

        if (!Decode()) return false;
        const AVRational aspect =
            ffmpeg.av_guess_sample_aspect_ratio(&decoder_.GetFile(), &decoder_.GetStream(), next_.frame.get());
        converter_.Start(*next_.frame, {aspect.num, aspect.den}, GetOrientation(stream));
        static_cast<LImageFormat&>(format_) = converter_.GetFormat();

        const std::optional<LTimeSpan> known = GetTimeSpan(path, decoder_.GetFile());
        const LTimeSpan span = known ? *known : MeasureTimeSpan(path, stream.index);
        int64_t end = span.end;
        // MP4 files round their length up to milliseconds. What follows the clip would then begin behind its frame.
        if (stream.duration > 0 && stream.start_time != AV_NOPTS_VALUE) {
            const int64_t exact =
                ToMicroseconds(stream.start_time, stream.time_base) + ToMicroseconds(stream.duration, stream.time_base);
            if (exact < end && exact > end - 1000) end = exact;
        }
        duration_ = std::max<int64_t>((end - format_.startUs) / 1000, 0);
        return true;
    }

    // Decodes the next frame into `next_`.
    bool Decode() {
        next_.isThere = decoder_.ReadFrame(*next_.frame);
        if (!next_.isThere) return false;
        const std::optional<int64_t> time = decoder_.GetTime(*next_.frame);
        if (!hasStart_) {
            hasStart_ = true;
            hasTimes_ = time.has_value();
            format_.startUs = time.value_or(0);
        }
        next_.start = time ? *time - format_.startUs : lastStart_ + frameUs_;
        lastStart_ = next_.start;
        ++picturesSinceSeek_;
        return true;
    }

    void Advance() {
        std::swap(current_, next_);
        Decode();
    }

    // If the graphics card fails, the processor decodes the same frame.
    bool FindPicture(LTaskContext& task) {
        const int64_t wanted = wanted_ < 0 && next_.isThere ? std::max<int64_t>(next_.start, 0) : wanted_;
        const bool isFound = TryToFindPicture(task);
        if (!decoder_.HasLostCard()) return isFound;
        current_.isThere = next_.isThere = false;
        wanted_ = wanted;
        return TryToFindPicture(task);
    }

    bool TryToFindPicture(LTaskContext& task) {
        if (wanted_ < 0) {
            if (!next_.isThere) return false;
            Advance();
            return true;
        }
        const Picture& held = current_.isThere ? current_ : next_;
        const bool isAhead = held.isThere && held.start <= wanted_ && wanted_ <= lastStart_ + kWorthSeeking;
        const bool isLast = current_.isThere && !next_.isThere && current_.start <= wanted_;  // it stays until the end
        if (!isAhead && !isLast && !SeekBefore(wanted_)) return false;
        const bool skips = !format_.variable && next_.isThere && next_.start < wanted_ - 2 * frameUs_;
        if (!DecodeUntil(task, wanted_, skips)) return false;
        if (IsPictureLost(wanted_, skips) && (!SeekBefore(wanted_, kFurtherBack) || !DecodeUntil(task, wanted_, false)))
            return false;
        wanted_ = -1;
        return current_.isThere;
    }

    // Seeks and decodes one frame that is shown at least `back` microseconds before `time`. If this isn't possible,
    // decodes the first frame of the video.
    bool SeekBefore(int64_t time, int64_t back = 0) {
        current_.isThere = false;
        for (; hasTimes_ && time > back; back = std::max(2 * back, kSecond)) {
            if (!decoder_.SeekBefore(format_.startUs + time - back)) break;
            picturesSinceSeek_ = 0;
            for (int i = 0; i < unsettled_; ++i) Decode();
            if (Decode() && next_.start <= time) return true;
        }
        lastStart_ = -frameUs_;
        picturesSinceSeek_ = kPicturesToSettle;
        if (decoder_.Reopen() && Decode()) return true;
        Fail(LMediaStatus::Failed);
        return false;
    }

    // Decodes until `current_` is the frame shown at `time`. With `skips`, earlier frames may be left out if no other
    // frame needs them. Returns false if the task was stopped.
    bool DecodeUntil(LTaskContext& task, int64_t time, bool skips) {
        decoder_.SetFirstWanted(skips ? format_.startUs + time - 2 * frameUs_ : INT64_MIN);
        while (next_.isThere && (next_.start <= time || !current_.isThere)) {
            if (task.ShouldStop()) return false;
            Advance();
        }
        decoder_.SetFirstWanted(INT64_MIN);
        return true;
    }

    // True if frames seem to be missing between `current_` and the next one. Decoders may lose some after a seek. If
    // the rate varies although the file doesn't say so, a skipped frame may be the one that is shown at `time`.
    bool IsPictureLost(int64_t time, bool hasSkipped) const {
        if (format_.variable || (!hasSkipped && picturesSinceSeek_ >= kPicturesToSettle)) return false;
        const int64_t end = next_.isThere ? next_.start : hasSkipped ? time : current_.start;
        return end - current_.start > frameUs_ * 3 / 2;
    }

    static constexpr double kMaxRate = 1000;

    LStreamDecoder decoder_;
    LPictureConverter converter_;
    int64_t frameUs_ = 0;
    bool hasStart_ = false, hasTimes_ = false;  // hasTimes_ is false if the frames of the file have no times

    int unsettled_ = 0;  // the number of frames after a seek whose times may be wrong

    Picture current_, next_;
    int64_t lastStart_ = 0;  // the start of the last decoded frame
    int picturesSinceSeek_ = kPicturesToSettle;
    int64_t wanted_ = kTolerance;  // in microseconds; negative if the next frame is wanted
};

}  // namespace

LMediaSourceRef OpenMediaSource(const std::string& path, bool readOnly) {
    return MakeCounted<LVideoReader>(path, readOnly);
}
