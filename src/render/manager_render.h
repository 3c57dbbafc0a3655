// Renders a composition at a time.
//
//   MVManagerRender render;
//   const MVMatrix view = GetUnitsToPixels(size, composition.GetAspect());
//   LImageBuffer frame;
//   if (!render.RenderFrame(task, composition, time, view, size, frame)) ...   stopped, or no memory
//
// The composition is read completely before the task is asked for the first time, so changes by events do no harm. On
// other threads render a private copy (MVProject::MakePrivateCopy), or move only the second half of the work there:
//
//   job = render.BeginPreview(composition, time, view, size);
//   thread.StartThread([job](LTaskContext& task) { job->Run(task); });
//   ...
//   if (auto frame = render.EndPreview(*job)) ...
#pragma once

#include <array>
#include <optional>

#include "corelib/threads/thread.h"
#include "model/composition.h"
#include "paint/brush.h"
#include "render/effect_threads.h"
#include "render/frame_cache.h"
#include "render/frame_job.h"

class MVObjectShape;
class MVObjectText;

// The chequered background behind transparent images of that size.
LGuiBrush TransparencyGrid(LSize size);

// Limits for cached data, in bytes.
struct MVRenderLimits {
    size_t frames, others;

    static MVRenderLimits FromSettings();
    // Limited by the machine's memory.
    static MVRenderLimits ForMemory(size_t frames, size_t others, uint64_t physical);
};

class MVManagerRender {
public:
    // Renderers that are used on the same thread may share a cache. Otherwise it has a new one.
    explicit MVManagerRender(std::unique_ptr<MVPainter> painter = std::make_unique<MVPainterBitmap>(),
                             MVRenderLimits limits = MVRenderLimits::FromSettings(),
                             std::shared_ptr<MVManagerRenderCache> cache = nullptr);

    // `view` maps composition units to the pixels of the frame, which becomes premultiplied BGRA32.
    bool RenderFrame(LTaskContext& task, const MVSourceComposition& composition, int64_t time, const MVMatrix& view,
                     LSize size, LImageBuffer& frame);
    // The first half of RenderFrame; then call Run of the job.
    std::shared_ptr<MVFrameJob> BeginFrame(const MVSourceComposition& composition, int64_t time, const MVMatrix& view,
                                           LSize size, std::shared_ptr<LImageBuffer> frame);
    bool EndFrame(MVFrameJob& job);

    // Renders one object with its effects and masks at full opacity, for exports that move images themselves.
    // `place` leads from its pixels to those of the frame, outside of which it isn't drawn. Null: nothing is seen of
    // it, it was stopped, or there is no memory. Call it without effect threads.
    std::shared_ptr<const LImageBuffer> RenderObjectEffects(LTaskContext& task, const MVObject& object, double time,
                                                            const MVMatrix& view, LSize size, MVMatrix& place);

    // For the canvas: uses cached frames, and shows the chequered grid behind compositions without background. Null:
    // stopped, or out of memory.
    std::shared_ptr<const LImageBuffer> RenderPreview(LTaskContext& task, const MVSourceComposition& composition,
                                                      int64_t time, const MVMatrix& view, LSize size);
    std::shared_ptr<const LImageBuffer> FindPreview(const MVSourceComposition& composition, int64_t time,
                                                    const MVMatrix& view, LSize size);  // null: not in memory
    // `through`: another time, at which the composition is shown behind this one (onion skin).
    std::shared_ptr<MVFrameJob> BeginPreview(const MVSourceComposition& composition, int64_t time, const MVMatrix& view,
                                             LSize size, std::optional<int64_t> through = {});
    std::shared_ptr<const LImageBuffer> EndPreview(MVFrameJob& job);  // also keeps the results of a stopped job

    // While a composition plays: decodes the photos that it will show at `time`, on a thread of its own. Large ones
    // take longer than a frame may.
    void ReadAhead(const MVSourceComposition& composition, int64_t time, const MVMatrix& view, LSize size);

    // With them, objects whose effects take long are shown as they were until the threads are done. Then
    // `onRendersArrived` asks for the frame again. Without them every frame is final, and previews are kept: for
    // videos, and for playing from memory.
    void SetEffectThreads(bool on);
    void SetSmoothImages(bool on) { smoothsImages_ = on; }           // initially the setting for previews
    void SetFrameRate(double frameRate) { frameRate_ = frameRate; }  // of a film; unset for the canvas
    std::function<void()> onRendersArrived;
    bool IsBusy() const { return !threads_.IsIdle(); }
    bool LacksMemory() const { return cache_->IsTooSmall(); }  // results that don't fit are rendered for each frame
    bool LacksMemoryFor(MVSerial object) const { return cache_->IsTooSmallFor(object); }
    MVFrameCache& Frames() { return frames_; }

    // Call one of these after each edit of the composition. Both also drop cached frames.
    void MarkObjectChanged(MVSerial object);  // 0: all objects, as after undo
    void Clear();                             // also drops files that may have changed

private:
    // The view of the object or composition that is being drawn.
    struct View {
        MVMatrix toPixels;
        double opacity = 1;
        uint64_t shownBy = 0;  // see MVObjectPlace
        double speed = 1;      // the speed at which outer objects play this composition, in any direction
    };

    std::shared_ptr<MVFrameJob> Begin(LSize size, std::shared_ptr<LImageBuffer> frame);
    // `behind`: true if the composition is shown through another one.
    void DrawComposition(MVDrawing& drawing, const MVSourceComposition& composition, int64_t time, const View& view,
                         const std::optional<LGuiBrush>& behind);
    void DrawBackground(MVDrawing& drawing, const MVSourceComposition& composition, const MVMatrix& view);
    void DrawBackgroundImage(MVDrawing& drawing, const std::shared_ptr<const MVEmbeddedImage>& image,
                             const MVRectangle& area);
    void DrawObjects(MVDrawing& drawing, const MVSourceComposition& composition, double time, const View& view);
    void DrawObject(MVDrawing& drawing, const MVObject& object, double time, const View& view);  // its own time

    void DrawObjectWithEffects(MVDrawing& drawing, const MVObject& object, double time, const View& view);
    // The whole object, small and upright, for effects that go by its colours.
    MVDrawing DrawMiniature(const MVObject& object, const MVRectangle& bounds, double time, const View& view);

    // Draws it without effects and masks, at the opacity of the view.
    void DrawPlainObject(MVDrawing& drawing, const MVObject& object, double time, const View& view);
    // Here `view` maps the object to pixels.
    void DrawNestedComposition(MVDrawing& drawing, const MVObject& object, double time, const View& view);
    void DrawImageObject(MVDrawing& drawing, const MVObject& object, double time, const View& view);
    void DrawShapeObject(MVDrawing& drawing, const MVObjectShape& shape, double time, const View& view);
    void DrawTextObject(MVDrawing& drawing, const MVObjectText& text, double time, const View& view);
    struct Outline;
    struct Outlines;
    template <class GetFill>
    void DrawOutlines(MVDrawing& drawing, const MVObject& object, const Outlines& outlines, GetFill getFill,
                      const View& view);

    std::unique_ptr<MVPainter> painter_;
    const std::shared_ptr<MVManagerRenderCache> cache_;
    MVPathParts parts_;
    MVFrameCache frames_;
    std::array<std::shared_ptr<LImageBuffer>, 2> previews_;  // the latest ones, to reuse their memory
    std::vector<std::shared_ptr<MVFrameJob>> jobs_;          // unfinished jobs; the last one is being read
    MVEffectThreads threads_;
    LThread ahead_;  // reads `filesAhead_`
    std::vector<std::shared_ptr<MVMediaFile>> filesAhead_;
    int64_t timeAhead_ = 0;
    bool usesThreads_ = true;
    bool smoothsImages_;
    double frameRate_ = 0;                                    // 0: that of the composition
    std::shared_ptr<const MVEmbeddedImage> backgroundImage_;  // the last one, ready to be painted:
    platform::Image backgroundTile_;
    double backgroundScale_ = 1;  // of the tile
};
