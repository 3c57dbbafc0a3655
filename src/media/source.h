// Films, and whatever else comes as one picture after the other: decoders, effects, conversions. Each node of a chain
// asks the one before it.
//
//   source->Seek(1500);
//   LVideoFrame frame;
//   while (source->ReadFrame(task, frame)) Show(frame.image, frame.time);
//
// When there is no picture, ask whether the task was stopped, then IsAtEnd, then IsFailed.
#pragma once

#include "corelib/base/counted.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"
#include "imaging/core/video_format.h"

// Belongs to whoever reads it: nodes change its pixels in place.
struct LVideoFrame {
    LImageBuffer image;
    int64_t time = 0, duration = 0;  // milliseconds; a duration of 0: not known
};

enum class LMediaStatus : uint8_t {
    Working = 0,
    Failed = 2,
    WrongPixels = 6,  // they can't be converted to what the node works on
    WrongSize = 7,
    NoComponent = 9,  // a codec is missing
    DiskFull = 10,
};

constexpr uint32_t kNoTimeout = 0xFFFFFFFF;
constexpr int64_t kUnknownDuration = 0x7FFFFFFF;
constexpr int64_t kFrameTolerance = 1;  // times are cut to whole milliseconds: a picture may be shown so much early

class LMediaSource : public LCounted {
public:
    virtual LMediaStatus GetStatus() const { return status_; }
    bool IsFailed() const { return GetStatus() != LMediaStatus::Working; }
    const LMediaVideoFormat& GetFormat() const { return format_; }
    virtual int64_t GetDuration() const { return duration_; }  // milliseconds; some learn it only at their end

    virtual bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs = kNoTimeout) = 0;
    virtual bool Seek(int64_t milliseconds) = 0;   // the next picture is the one that is shown then
    virtual bool CanSeek() const { return true; }  // false: going back means reading all of it again
    virtual bool IsAtEnd() const = 0;

protected:
    void Fail(LMediaStatus status);

    LMediaVideoFormat format_;
    int64_t duration_ = kUnknownDuration;

private:
    LMediaStatus status_ = LMediaStatus::Working;
};

using LMediaSourceRef = LCountedPtr<LMediaSource>;

// A node that changes what another one gives it. Left as it is, it changes nothing.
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

// What stands in for a film that can't be opened.
LMediaSourceRef GetNullMediaSource();

// The same picture at all times. Frames that are read one after the other are a millisecond apart.
LMediaSourceRef MakeStillImageSource(LImageBuffer image, int64_t duration = kUnknownDuration);
