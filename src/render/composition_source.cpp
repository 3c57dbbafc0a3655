/*
 * Renders a composition as a sequence of video frames, several at a time. ReadFrame hands the next
 * frames to a ring of renderers, each with its own thread, then waits for the one with the frame
 * that is due and takes its image. So frames come out in order although they are painted side by
 * side. Seek only changes the number of the next frame; a renderer drops its old frame when it is
 * given another one.
 */
#include "render/composition_source.h"

#include "corelib/settings/settings.h"
#include "corelib/threads/thread.h"
#include "model/time_math.h"

namespace {

constexpr double kUsualFrameRate = 30;
constexpr size_t kAtOnce = 3;  // frames, since a single one rarely keeps all cores busy

// The largest centred area with the composition's aspect ratio.
MVMatrix PlaceInMiddle(LSize size, double aspect) {
    MVMatrix place;
    // The scale is the height of the area in pixels: an aspect of 2 in 1920 x 1080 gives min(960,
    // 1080) = 960, so 60 rows stay empty above and below.
    place.a = place.d = std::min(size.width / aspect, 1.0 * size.height);
    place.tx = size.width / 2.0;
    place.ty = size.height / 2.0;
    return place;
}

// Paints one frame at a time on its own thread.
class FrameRenderer {
public:
    explicit FrameRenderer(const std::shared_ptr<MVManagerRenderCache>& cache)
        : render_(std::make_unique<MVPainterBitmap>(), {}, cache) {
        render_.SetEffectThreads(false);
        render_.SetSmoothImages(ReadSettingInt("Settings", "InterpolationModeExport", 1) != 0);
    }
    ~FrameRenderer() { Drop(); }

    void SetFrameRate(double frameRate) { render_.SetFrameRate(frameRate); }

    void Begin(const MVSourceComposition& composition, int64_t number, int64_t time, const MVMatrix& view, LSize size) {
        // ReadFrame asks for the same frames again with each call, so one that is already begun
        // must go on undisturbed.
        if (number == number_) return;
        Drop();
        number_ = number;
        job_ = render_.BeginFrame(composition, time, view, size, image_);
        thread_.StartThread([job = job_](LTaskContext& task) { job->Run(task); });
    }

    LWait Wait(LTaskContext& task) { return task.WaitSignal(thread_.Finished()); }

    // Waits for the frame. The old memory of `frame` is used for the next one.
    bool End(LImageBuffer& frame) {
        const bool isDone = render_.EndFrame(*std::exchange(job_, nullptr));
        // Lets Begin accept the same number again, as after seeking back to a frame that was
        // taken.
        number_ = -1;
        if (isDone) std::swap(frame, *image_);
        return isDone;
    }

private:
    void Drop() {
        // The thread has to end before the job does, since it runs the job, which paints into
        // `image_`.
        thread_.StopAndWait();
        if (job_) render_.EndFrame(*std::exchange(job_, nullptr));
    }

    MVManagerRender render_;
    const std::shared_ptr<LImageBuffer> image_ = std::make_shared<LImageBuffer>();
    int64_t number_ = -1;  // of the frame that was begun
    std::shared_ptr<MVFrameJob> job_;
    LThread thread_;
};

class MVCompositionVideoSource : public LMediaSource {
public:
    MVCompositionVideoSource(std::shared_ptr<const MVSourceComposition> composition, const LMediaVideoFormat& format)
        : composition_(std::move(composition)), view_(PlaceInMiddle(format.GetSize(), composition_->GetAspect())) {
        format_ = format;
        // Only packed RGB types other than BGRA32 are converted. A request for anything else, such
        // as a YUV type, gets premultiplied BGRA32, and `format_` says so.
        const bool isRendered = !IsPackedRgb(format.GetType()) || format.GetType() == PixelBGRA32;
        static_cast<LImageFormat&>(format_) =
            isRendered ? LImageFormat(PixelBGRA32, format.GetWidth(), format.GetHeight(), LAlpha::Premultiplied)
                       : LImageFormat(format.GetType(), format.GetWidth(), format.GetHeight());
        format_.SetPixelAspect(format.GetPixelAspect());
        if (!(format_.frameRate > 0)) format_.frameRate = format_.variableRate = kUsualFrameRate;
        // Another frame for a single millisecond would make the film longer.
        duration_ = std::max<int64_t>(OnNearFrame(composition_->duration, composition_->format.frameRate), 1);
        for (FrameRenderer& renderer : renderers_) renderer.SetFrameRate(format_.frameRate);
    }

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t) override {
        if (IsFailed() || IsAtEnd() || task.ShouldStop()) return false;
        // After frame 0 is taken, this covers 1, 2 and 3: the first two are already begun, and 3
        // goes to the renderer that frame 0 has freed, since 3 % 3 is 0.
        for (int64_t i = next_; i < next_ + std::ssize(renderers_) && TimeOf(i) < duration_; ++i) {
            RendererOf(i).Begin(*composition_, i, TimeOf(i), view_, format_.GetSize());
        }
        FrameRenderer& renderer = RendererOf(next_);
        // A stopped wait isn't a failure: `next_` stays, so the next call waits for the same
        // frame.
        if (renderer.Wait(task) == LWait::Stopped) return false;
        if (!Take(renderer, frame.image)) {
            Fail(LMediaStatus::Failed);
            return false;
        }
        frame.time = TimeOf(next_);
        frame.duration = TimeOf(++next_) - frame.time;
        return true;
    }

    bool Seek(int64_t milliseconds) override {
        next_ = FrameSeenAt(milliseconds, format_.frameRate);
        return !IsFailed();
    }

    bool IsAtEnd() const override { return TimeOf(next_) >= duration_; }

private:
    int64_t TimeOf(int64_t number) const { return TimeOfFrame(number, format_.frameRate); }
    FrameRenderer& RendererOf(int64_t number) { return renderers_[static_cast<size_t>(number) % kAtOnce]; }

    bool Take(FrameRenderer& renderer, LImageBuffer& image) {
        const bool isRendered = format_.GetType() == PixelBGRA32;
        // BGRA32 goes directly into the caller's image, whose old memory the renderer then reuses.
        // Other types need a second buffer, because their alpha is made straight before they are
        // converted.
        LImageBuffer& target = isRendered ? image : rendered_;
        if (!renderer.End(target)) return false;
        target.SetPixelAspect(format_.GetPixelAspect());
        if (isRendered) return true;
        target.Unpremultiply();
        return image.Create(format_) && image.ConvertFrom(target);
    }

    const std::shared_ptr<const MVSourceComposition> composition_;
    const MVMatrix view_;
    int64_t next_ = 0;  // the next frame to be read
    LImageBuffer rendered_;
    // They share decoded images and open videos.
    const std::shared_ptr<MVManagerRenderCache> cache_ =
        std::make_shared<MVManagerRenderCache>(MVRenderLimits::FromSettings().others);
    // Declared last: they are built with `cache_`, and are destroyed first, so their threads end
    // while the cache and the composition still exist.
    std::array<FrameRenderer, kAtOnce> renderers_ = {FrameRenderer(cache_), FrameRenderer(cache_),
                                                     FrameRenderer(cache_)};
};

}  // namespace

LMediaSourceRef CreateCompositionVideoSource(std::shared_ptr<const MVSourceComposition> composition,
                                             const LMediaVideoFormat& format) {
    return MakeCounted<MVCompositionVideoSource>(std::move(composition), format);
}
