// A video that can be read: a decoder, an effect, a conversion. Sources form chains, in which each one reads from the
// one before.
//
//   source->Seek(1500);
//   LVideoFrame frame;
//   while (source->ReadFrame(task, frame)) Show(frame.image, frame.time);
//
// If no frame comes, first check whether the task was stopped, then IsAtEnd, then IsFailed.
#pragma once

#include "corelib/base/counted.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"
#include "imaging/core/video_format.h"

// Belongs to its reader: nodes change its pixels in place.
struct LVideoFrame {
    LImageBuffer image;
    int64_t time = 0, duration = 0;  // milliseconds; a duration of 0: not known
};

enum class LMediaStatus : uint8_t {
    Working = 0,
    Failed = 2,
    WrongPixels = 6,  // they can't be converted to the node's pixel type
    WrongSize = 7,
    NoComponent = 9,  // a codec is missing
    DiskFull = 10,
};

constexpr uint32_t kNoTimeout = 0xFFFFFFFF;
constexpr int64_t kUnknownDuration = 0x7FFFFFFF;
// Times are cut to whole milliseconds, so a frame may be shown this much earlier.
constexpr int64_t kFrameTolerance = 1;

class LMediaSource : public LCounted {
public:
    virtual LMediaStatus GetStatus() const { return status_; }
    bool IsFailed() const { return GetStatus() != LMediaStatus::Working; }
    const LMediaVideoFormat& GetFormat() const { return format_; }
    virtual int64_t GetDuration() const { return duration_; }  // milliseconds; some sources know it only at their end

    virtual bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs = kNoTimeout) = 0;
    virtual bool Seek(int64_t milliseconds) = 0;   // the next frame is the one shown at that time
    virtual bool CanSeek() const { return true; }  // false: it can only be read from its start
    virtual bool IsAtEnd() const = 0;

protected:
    void Fail(LMediaStatus status);

    LMediaVideoFormat format_;
    int64_t duration_ = kUnknownDuration;

private:
    LMediaStatus status_ = LMediaStatus::Working;
};

using LMediaSourceRef = LCountedPtr<LMediaSource>;

// The base of nodes that change the frames of another source. By itself it changes nothing.
class LMediaFilter : public LMediaSource {
public:
    explicit LMediaFilter(LMediaSourceRef upstream);

    LMediaStatus GetStatus() const override;  // its own, else that of the node before it
    int64_t GetDuration() const override;     // likewise
    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs = kNoTimeout) override;
    bool Seek(int64_t milliseconds) override { return upstream_->Seek(milliseconds); }
    bool CanSeek() const override { return upstream_->CanSeek(); }
    bool IsAtEnd() const override { return upstream_->IsAtEnd(); }

protected:
    const LMediaSourceRef upstream_;
};

// Stands in for a video that can't be opened.
LMediaSourceRef GetNullMediaSource();

// A still image as a video. Its frames are a millisecond apart.
LMediaSourceRef MakeStillImageSource(LImageBuffer image, int64_t duration = kUnknownDuration);
