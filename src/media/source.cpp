/*
 * Supplies two simple sources to begin a chain, one that has failed from the start and one that
 * repeats a picture, and the forwarding on which filters build. A filter hands reads and seeks to
 * the node before it, while its status and duration come from there only if it has none of its
 * own. The format is copied once, at construction, so a later change upstream doesn't reach it.
 */
#include "media/source.h"

namespace {

class LNullMediaSource : public LMediaSource {
public:
    LNullMediaSource() { Fail(LMediaStatus::Failed); }
    bool ReadFrame(LTaskContext&, LVideoFrame&, uint32_t) override { return false; }
    bool Seek(int64_t) override { return false; }
    bool IsAtEnd() const override { return true; }
};

class LStillImageSource : public LMediaSource {
public:
    LStillImageSource(LImageBuffer image, int64_t duration) : image_(std::move(image)) {
        format_ = LMediaVideoFormat(image_.GetFormat());
        duration_ = duration;
        // Comes last, since Fail also clears the format that was set above.
        if (!image_.HasPixels()) Fail(LMediaStatus::Failed);
    }

    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        if (IsFailed() || IsAtEnd() || !frame.image.CopyFrom(image_)) return false;
        frame.time = time_++;
        frame.duration = 1;
        return true;
    }
    bool Seek(int64_t milliseconds) override {
        time_ = milliseconds;
        return !IsFailed();
    }
    // With a duration of 40, the frames have the times 0 to 39.
    bool IsAtEnd() const override { return time_ >= duration_; }

private:
    const LImageBuffer image_;
    int64_t time_ = 0;
};

}  // namespace

void LMediaSource::Fail(LMediaStatus status) {
    status_ = status;
    format_ = {};
}

LMediaFilter::LMediaFilter(LMediaSourceRef upstream) : upstream_(std::move(upstream)) {
    format_ = upstream_->GetFormat();
}

int64_t LMediaFilter::GetDuration() const {
    return duration_ == kUnknownDuration ? upstream_->GetDuration() : duration_;
}

LMediaStatus LMediaFilter::GetStatus() const {
    // Names the base class, since a virtual call would come back here without end.
    const LMediaStatus own = LMediaSource::GetStatus();
    return own == LMediaStatus::Working ? upstream_->GetStatus() : own;
}

bool LMediaFilter::ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) {
    return upstream_->ReadFrame(task, frame, timeoutMs);
}

LMediaSourceRef GetNullMediaSource() {
    static const LMediaSourceRef shared = MakeCounted<LNullMediaSource>();
    return shared;
}

LMediaSourceRef MakeStillImageSource(LImageBuffer image, int64_t duration) {
    return MakeCounted<LStillImageSource>(std::move(image), duration);
}
