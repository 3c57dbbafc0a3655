/*
 * Wraps a video source in nodes that change its frames on the way to the reader. Frames are
 * pulled: a node's ReadFrame reads from the source below it, works on the result and passes it up,
 * so nodes can be stacked. Pixel type, scaling and flattening handle one source frame per call,
 * while retiming keeps its own frame counter and may read several source frames, or none, for one
 * output frame. The functions at the end build the nodes, and return the source itself if it has
 * failed or nothing needs to change.
 */
#include "media/nodes.h"

#include <algorithm>
#include <cmath>

#include "imaging/kernels/mix.h"
#include "imaging/ops/crop_turn.h"
#include "imaging/ops/scale.h"

namespace {

class PixelFormatNode : public LMediaFilter {
public:
    PixelFormatNode(LMediaSourceRef source, LPixelType type) : LMediaFilter(std::move(source)) {
        // Replaces only the image part of the video format, so the frame rate stays. The pixel
        // aspect ratio belongs to the replaced part, so it must be set again afterwards.
        static_cast<LImageFormat&>(format_) = LImageFormat(type, format_.GetWidth(), format_.GetHeight());
        format_.SetPixelAspect(upstream_->GetFormat().GetPixelAspect());
    }

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) override {
        if (!LMediaFilter::ReadFrame(task, frame, timeoutMs)) return false;
        if (frame.image.GetType() == format_.GetType()) return true;
        // Uses the size and row order of the frame itself, which needn't match the format of the
        // source.
        LImageFormat wanted(format_.GetType(), frame.image.GetWidth(), frame.image.GetHeight());
        wanted.SetBottomUp(frame.image.GetFormat().IsBottomUp());
        LImageBuffer converted(wanted);
        if (!converted.HasPixels() || !converted.ConvertFrom(frame.image)) return false;
        frame.image = std::move(converted);
        return true;
    }
};

// Converts the source to a constant frame rate, and changes its speed or direction.
class RetimingNode : public LMediaFilter {
public:
    RetimingNode(LMediaSourceRef source, double rate, double speed) : LMediaFilter(std::move(source)), speed_(speed) {
        format_.frameRate = format_.variableRate = rate;
        format_.variable = false;
    }

    int64_t GetDuration() const override {
        const int64_t duration = upstream_->GetDuration();
        // The sign of the speed doesn't matter here: 10000 ms last 5000 ms at speed 2 and at -2.
        return duration == kUnknownDuration ? duration : std::llround(duration / std::abs(speed_));
    }

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) override {
        const int64_t time = TimeOf(number_), next = TimeOf(number_ + 1);
        if (IsFailed() || IsAtEnd() || !ShowAt(task, SourceTime(time), timeoutMs)) return false;
        // Readers may change a frame. So if a frame is needed again, a copy is returned.
        if (speed_ > 0 && hasNext_ && IsDue(next_, SourceTime(next))) {
            // The next output frame will already show `next_`, so the current picture can be given
            // away without a copy. ShowAt then moves `next_` into its place.
            frame.image.Swap(current_.image);
            hasCurrent_ = false;
        } else if (!frame.image.CopyFrom(current_.image)) {
            return false;
        }
        frame.time = time;
        // Taken from the next start, so that rounding leaves no gaps: at 29.97 frames a second,
        // frames begin at 0, 33, 66 and 100 ms and last 33, 33 and 34 ms.
        frame.duration = next - time;
        // Counted only after success, so a call that fails, for example because of a timeout, can
        // be repeated for the same frame.
        ++number_;
        return true;
    }

    bool Seek(int64_t milliseconds) override {
        // Truncation can give a number that is one too low, which the loop corrects. At 29.97
        // frames a second, 33 ms gives 0.989, thus 0, but frame 1 already begins at 33 ms.
        number_ = std::max<int64_t>(static_cast<int64_t>(milliseconds * format_.frameRate / 1000), 0);
        while (TimeOf(number_ + 1) <= milliseconds) ++number_;
        // The source itself is sought by the next ReadFrame, in ShowAt.
        sought_ = false;
        return !IsFailed();
    }

    bool IsAtEnd() const override {
        const int64_t duration = GetDuration();
        // If the duration is unknown, the end is reached only when no frame is left to show.
        // MayGoOn causes this by dropping the current one.
        return duration != kUnknownDuration ? TimeOf(number_) >= duration : sought_ && !hasCurrent_ && !hasNext_;
    }

private:
    static bool IsDue(const LVideoFrame& picture, int64_t time) { return picture.time <= time + kFrameTolerance; }

    int64_t TimeOf(int64_t number) const { return static_cast<int64_t>(number * 1000 / format_.frameRate); }
    // Maps output time to source time. At speed 2, 40 ms becomes 80 ms. At speed -2, a source of
    // 10000 ms starts at its last millisecond, so 40 ms becomes 9999 - 80 = 9919 ms. Backwards,
    // the duration must be known, which MakeSpeedNode ensures.
    int64_t SourceTime(int64_t time) const {
        if (speed_ > 0) return static_cast<int64_t>(time * speed_);
        return std::max<int64_t>(upstream_->GetDuration() - 1 - static_cast<int64_t>(time * -speed_), 0);
    }

    // Reads from the source until `current_` is the frame shown at `time`.
    bool ShowAt(LTaskContext& task, int64_t time, uint32_t timeoutMs) {
        // Played backwards, each output frame lies before the last one, so the source is sought
        // every time.
        if (!sought_ || speed_ < 0) {
            hasCurrent_ = hasNext_ = false;
            sought_ = upstream_->Seek(time);
            if (!sought_) return false;
        }
        // Reads one frame ahead, since only the start of `next_` tells whether `current_` is still
        // shown. Frames that are passed over at high speed are dropped here.
        while (!hasCurrent_ || !hasNext_ || IsDue(next_, time)) {
            if (hasNext_) {
                std::swap(current_, next_);
                hasCurrent_ = true;
                hasNext_ = false;
            }
            if (hasCurrent_ && speed_ < 0) return true;
            hasNext_ = upstream_->ReadFrame(task, next_, timeoutMs);
            // A failed read ends the video only if the source is at its end. Otherwise `current_`
            // is kept, and a later call goes on reading from there.
            if (!hasNext_) return hasCurrent_ && upstream_->IsAtEnd() && !upstream_->IsFailed() && MayGoOn(time);
        }
        return true;
    }

    // The last frame is shown until the video ends. If the end isn't known, it is shown only for its own duration.
    bool MayGoOn(int64_t time) {
        if (upstream_->GetDuration() != kUnknownDuration || time <= current_.time + current_.duration) return true;
        hasCurrent_ = false;
        return false;
    }

    const double speed_;
    int64_t number_ = 0;   // the number of the next frame
    bool sought_ = false;  // true if the source continues after the current frame
    LVideoFrame current_, next_;
    bool hasCurrent_ = false, hasNext_ = false;
};

class ScaleNode : public LMediaFilter {
public:
    ScaleNode(LMediaSourceRef source, LSize size, LResizeType type, LRational pixelAspect)
        : LMediaFilter(std::move(source)), type_(type) {
        format_.SetSize(size);
        format_.SetPixelAspect(pixelAspect);
        // Done on a copy, since ApplyPixelAspect changes the size.
        LImageFormat shown = format_;
        shown.ApplyPixelAspect();
        shown_ = shown.GetSize();
    }

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) override {
        if (!LMediaFilter::ReadFrame(task, source_, timeoutMs)) return false;
        frame.time = source_.time;
        frame.duration = source_.duration;
        return Fit(source_.image, frame.image);
    }

private:
    bool Fit(const LImageBuffer& image, LImageBuffer& fitted) const {
        const LSize size = format_.GetSize(), scaled = ScaledSize(image.GetFormat());
        fitted.Clear();
        if (scaled == size) {
            if (!ScaleTo(image, fitted, size, false)) return false;
        } else {
            // The offsets must be even, since in most pixel types two pixels share a colour value.
            const int left = (scaled.width - size.width) / 2 & ~1, top = (scaled.height - size.height) / 2 & ~1;
            // With Crop, the scaled picture is larger: 1280x720 for 720x576 square pixels becomes
            // 1024x576, and columns 152 to 872 are kept. With Bars it is smaller, so the offsets
            // are negative and the rectangle reaches beyond the picture.
            LImageBuffer whole;
            if (!ScaleTo(image, whole, scaled, false) ||
                CropTurnImage(fitted, whole, {left, top, left + size.width, top + size.height}, 0) != LResult::Done)
                return false;
        }
        fitted.SetPixelAspect(format_.GetPixelAspect());
        return true;
    }

    LSize ScaledSize(LImageFormat picture) const {
        const LSize size = format_.GetSize();
        picture.ApplyPixelAspect();
        const LSize shape = picture.GetSize();
        if (type_ == LResizeType::Stretch) return size;
        if (type_ == LResizeType::Bars) return ToOurPixels(FitSizeKeepingAspect(shape, shown_));
        const double scale = std::max(1.0 * shown_.width / shape.width, 1.0 * shown_.height / shape.height);
        const LSize scaled = ToOurPixels(
            {static_cast<int>(std::lround(shape.width * scale)), static_cast<int>(std::lround(shape.height * scale))});
        // Rounding twice can make a side one pixel too short, which would leave a thin bar.
        return {std::max(scaled.width, size.width), std::max(scaled.height, size.height)};
    }

    // Converts a size in square pixels to pixels of the output. If 720 output pixels are shown as
    // 768 square ones, a width of 384 becomes 360.
    LSize ToOurPixels(LSize square) const {
        const LSize size = format_.GetSize();
        return {static_cast<int>(std::lround(1.0 * square.width * size.width / shown_.width)),
                static_cast<int>(std::lround(1.0 * square.height * size.height / shown_.height))};
    }

    const LResizeType type_;
    LSize shown_;  // the size in square pixels
    LVideoFrame source_;
};

class ExportFrameNode : public LMediaFilter {
public:
    using LMediaFilter::LMediaFilter;
    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) override {
        if (!LMediaFilter::ReadFrame(task, frame, timeoutMs)) return false;
        FlattenAlpha(frame.image);
        return true;
    }
};

}  // namespace

LMediaSourceRef MakePixelFormatNode(LMediaSourceRef source, LPixelType type) {
    if (source->IsFailed() || source->GetFormat().GetType() == type) return source;
    return MakeCounted<PixelFormatNode>(std::move(source), type);
}

LMediaSourceRef MakeSpeedNode(LMediaSourceRef source, double speed) {
    // Speed 0, or playing backwards without a known duration, isn't possible. The source is then
    // returned at its normal speed.
    const bool canRun = speed > 0 || (speed < 0 && source->GetDuration() != kUnknownDuration);
    if (source->IsFailed() || speed == 1 || !canRun) return source;
    // Read before `source` is moved away. The frame rate stays the same: at speed 2, about every
    // second frame is skipped.
    const double rate = source->GetFormat().frameRate;
    return MakeCounted<RetimingNode>(std::move(source), rate, speed);
}

LMediaSourceRef CreateScaleNode(LMediaSourceRef source, LSize size, LResizeType type, LRational pixelAspect) {
    const LMediaVideoFormat& format = source->GetFormat();
    if (source->IsFailed() || (format.GetSize() == size && format.GetPixelAspect() == pixelAspect)) return source;
    return MakeCounted<ScaleNode>(std::move(source), size, type, pixelAspect);
}

LMediaSourceRef CreateExportFrameNode(LMediaSourceRef source) {
    if (source->IsFailed() || !HasAlpha(source->GetFormat().GetType())) return source;
    return MakeCounted<ExportFrameNode>(std::move(source));
}

LMediaSourceRef MapFrameRate(LMediaSourceRef source, double rate) {
    const LMediaVideoFormat& format = source->GetFormat();
    // A variable source is converted even if its nominal rate is already the wanted one.
    if (source->IsFailed() || (format.frameRate == rate && !format.variable)) return source;
    return MakeCounted<RetimingNode>(std::move(source), rate, 1);
}
