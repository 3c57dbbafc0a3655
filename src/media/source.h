// A video that can be read: a decoder, an effect, a conversion. Sources form chains, in which each source reads from
// the previous one.
//
//   source->Seek(1500);
//   LVideoFrame frame;
//   while (source->ReadFrame(task, frame)) Show(frame.image, frame.time);
//
// If ReadFrame returns false, check in this order: whether the task was stopped, IsAtEnd, IsFailed.
#pragma once

#include <cmath>

#include "corelib/base/counted.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"
#include "imaging/core/video_format.h"

// The reader owns the frame, so nodes can change its pixels in place.
struct LVideoFrame {
    LImageBuffer image;
    int64_t time = 0, duration = 0;  // in milliseconds; a duration of 0 is unknown
};

enum class LMediaStatus : uint8_t {
    Working = 0,
    Failed = 2,
    WrongPixels = 6,  // the frames can't be converted to the pixel type of the node
    WrongSize = 7,
    NoComponent = 9,  // a codec or library is missing
    DiskFull = 10,
};

constexpr uint32_t kNoTimeout = 0xFFFFFFFF;
constexpr int64_t kUnknownDuration = 0x7FFFFFFF;
// In milliseconds. Times are rounded down to whole milliseconds, so a frame may begin this much earlier than its exact
// time.
constexpr int64_t kFrameTolerance = 1;

class LMediaSource : public LCounted {
public:
    virtual LMediaStatus GetStatus() const { return status_; }
    bool IsFailed() const { return GetStatus() != LMediaStatus::Working; }
    const LMediaVideoFormat& GetFormat() const { return format_; }
    // In milliseconds; some sources know it only after reading everything.
    virtual int64_t GetDuration() const { return duration_; }

    virtual bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs = kNoTimeout) = 0;
    virtual bool Seek(int64_t milliseconds) = 0;  // the next ReadFrame returns the frame that is shown at this time
    // The same for a time between two whole milliseconds. Only readers of files tell them apart.
    virtual bool SeekExactly(double milliseconds) { return Seek(std::llround(milliseconds)); }
    virtual bool CanSeek() const { return true; }  // if false, the video can only be read from its start
    virtual bool IsAtEnd() const = 0;

protected:
    void Fail(LMediaStatus status);

    LMediaVideoFormat format_;
    int64_t duration_ = kUnknownDuration;

private:
    LMediaStatus status_ = LMediaStatus::Working;
};

using LMediaSourceRef = LCountedPtr<LMediaSource>;

// The base class of nodes that change the frames of another source. It forwards everything unchanged.
class LMediaFilter : public LMediaSource {
public:
    explicit LMediaFilter(LMediaSourceRef upstream);

    LMediaStatus GetStatus() const override;  // the node's own error, or else the status of the previous node
    int64_t GetDuration() const override;  // the node's own duration if it is known, or else that of the previous node
    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs = kNoTimeout) override;
    bool Seek(int64_t milliseconds) override { return upstream_->Seek(milliseconds); }
    bool CanSeek() const override { return upstream_->CanSeek(); }
    bool IsAtEnd() const override { return upstream_->IsAtEnd(); }

protected:
    const LMediaSourceRef upstream_;
};

// Returns the source for videos that can't be opened.
LMediaSourceRef GetNullMediaSource();

// Returns a still image as a video, with a frame for each millisecond.
LMediaSourceRef MakeStillImageSource(LImageBuffer image, int64_t duration = kUnknownDuration);
