#include "render/composition_source.h"

#include "corelib/settings/settings.h"
#include "model/time_math.h"

namespace {

constexpr double kUsualFrameRate = 30;

// The largest place in the middle that has the composition's shape.
MVMatrix placeInMiddle(LSize size, double aspect) {
    MVMatrix place;
    place.m00 = place.m11 = std::min(size.width / aspect, 1.0 * size.height);
    place.m30 = size.width / 2.0;
    place.m31 = size.height / 2.0;
    return place;
}

class MVCompositionVideoSource : public LMediaSource {
public:
    MVCompositionVideoSource(std::shared_ptr<const MVSourceComposition> composition, const LMediaVideoFormat& format,
                             std::unique_ptr<MVPainter> painter)
        : composition_(std::move(composition)),
          view_(placeInMiddle(format.GetSize(), composition_->GetAspect())),
          render_(std::move(painter)) {
        format_ = format;
        const bool isRendered = !IsPackedRgb(format.GetType()) || format.GetType() == PixelBGRA32;
        static_cast<LImageFormat&>(format_) =
            isRendered ? LImageFormat(PixelBGRA32, format.GetWidth(), format.GetHeight(), LAlpha::Premultiplied)
                       : LImageFormat(format.GetType(), format.GetWidth(), format.GetHeight());
        format_.SetPixelAspect(format.GetPixelAspect());
        if (!(format_.frameRate > 0)) format_.frameRate = format_.variableRate = kUsualFrameRate;
        duration_ = composition_->duration;
        render_.SetEffectThreads(false);
        render_.SetSmoothPictures(ReadSettingInt("Settings", "InterpolationModeExport", 1) != 0);
    }

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t) override {
        if (IsFailed() || IsAtEnd()) return false;
        frame.time = TimeOfFrame(next_, format_.frameRate);
        frame.duration = TimeOfFrame(next_ + 1, format_.frameRate) - frame.time;
        if (!Render(task, frame)) {
            if (!task.ShouldStop()) Fail(LMediaStatus::Failed);
            return false;
        }
        ++next_;
        return true;
    }

    bool Seek(int64_t milliseconds) override {
        next_ = FrameSeenAt(milliseconds, format_.frameRate);
        return !IsFailed();
    }

    bool IsAtEnd() const override { return TimeOfFrame(next_, format_.frameRate) >= duration_; }

private:
    bool Render(LTaskContext& task, LVideoFrame& frame) {
        const bool isRendered = format_.GetType() == PixelBGRA32;
        LImageBuffer& target = isRendered ? frame.image : rendered_;
        if (!render_.RenderFrame(task, *composition_, frame.time, view_, format_.GetSize(), target)) return false;
        target.SetPixelAspect(format_.GetPixelAspect());
        if (isRendered) return true;
        target.Unpremultiply();
        return frame.image.Create(format_) && frame.image.ConvertFrom(target);
    }

    const std::shared_ptr<const MVSourceComposition> composition_;
    const MVMatrix view_;
    MVManagerRender render_;
    int64_t next_ = 0;  // the frame that is read next
    LImageBuffer rendered_;
};

}  // namespace

LMediaSourceRef CreateCompositionVideoSource(std::shared_ptr<const MVSourceComposition> composition,
                                             const LMediaVideoFormat& format, std::unique_ptr<MVPainter> painter) {
    return MakeCounted<MVCompositionVideoSource>(std::move(composition), format, std::move(painter));
}
