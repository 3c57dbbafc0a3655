// Turns a composition at a time into a picture.
//
//   MVManagerRender render;
//   MVMatrix view;
//   view.SetUnitsToPixels(size, composition.GetAspect());
//   LImageBuffer frame;
//   if (!render.RenderFrame(task, composition, time, view, size, frame)) ...   stopped, or no memory
//
// It reads the composition at once, before it asks the task for the first time: what events change meanwhile does no
// harm. On other threads than the main one give it a private copy (MVProject::MakePrivateCopy), or leave only the
// second half of the work to them:
//
//   job = render.BeginPreview(composition, time, view, size);
//   thread.StartThread([job](LTaskContext& task) { job->Run(task); });
//   ...
//   if (auto frame = render.EndPreview(*job)) ...
#pragma once

#include <array>
#include <optional>

#include "model/composition.h"
#include "paint/brush.h"
#include "render/effect_threads.h"
#include "render/frame_cache.h"
#include "render/frame_job.h"

class MVObjectShape;
class MVObjectText;

// What is shown behind transparent pictures of that size.
LGuiBrush TransparencyGrid(LSize size);

// What may be kept in memory, in bytes.
struct MVRenderLimits {
    size_t frames, others;

    static MVRenderLimits FromSettings();
    static MVRenderLimits ForMemory(size_t frames, size_t others, uint64_t physical);  // what such a machine can spare
};

class MVManagerRender {
public:
    explicit MVManagerRender(std::unique_ptr<MVPainter> painter = std::make_unique<MVPainterBitmap>(),
                             MVRenderLimits limits = MVRenderLimits::FromSettings());

    // The view leads from composition units to the pixels of the frame, which becomes BGRA32 and premultiplied.
    bool RenderFrame(LTaskContext& task, const MVSourceComposition& composition, int64_t time, const MVMatrix& view,
                     LSize size, LImageBuffer& frame);
    // The same in two halves, as with previews.
    std::shared_ptr<MVFrameJob> BeginFrame(const MVSourceComposition& composition, int64_t time, const MVMatrix& view,
                                           LSize size, std::shared_ptr<LImageBuffer> frame);
    bool EndFrame(MVFrameJob& job);

    // One object by itself with its effects and masks, but at full opacity, for whoever moves pictures on their own.
    // `place` leads from its pixels to those of the frame, outside of which it isn't drawn. Null: nothing is seen of
    // it, it was stopped, or there is no memory. Call it without effect threads.
    std::shared_ptr<const LImageBuffer> RenderObjectEffects(LTaskContext& task, const MVObject& object, double time,
                                                            const MVMatrix& view, LSize size, MVMatrix& place);

    // For the canvas: the same, from memory where it can be; a scene without background lies on the grid. Null:
    // stopped, or no memory.
    std::shared_ptr<const LImageBuffer> RenderPreview(LTaskContext& task, const MVSourceComposition& composition,
                                                      int64_t time, const MVMatrix& view, LSize size);
    std::shared_ptr<const LImageBuffer> FindPreview(const MVSourceComposition& composition, int64_t time,
                                                    const MVMatrix& view, LSize size);  // null: not in memory
    // `through`: another time, at which the scene shines through.
    std::shared_ptr<MVFrameJob> BeginPreview(const MVSourceComposition& composition, int64_t time, const MVMatrix& view,
                                             LSize size, std::optional<int64_t> through = {});
    std::shared_ptr<const LImageBuffer> EndPreview(MVFrameJob& job);  // keeps what was learnt, also by a stopped one

    // With them, objects whose effects take long are shown as they were until the threads are done. Then
    // `onRendersArrived` asks for the frame again. Without them every frame is final, and previews are kept: for films,
    // and for playing from memory.
    void SetEffectThreads(bool on);
    void SetSmoothPictures(bool on) { smoothsPictures_ = on; }  // the preview's setting is where it starts
    std::function<void()> onRendersArrived;
    bool IsBusy() const { return !threads_.IsIdle(); }
    bool LacksMemory() const { return cache_.IsTooSmall(); }  // what it could keep is rendered again and again
    bool LacksMemoryFor(MVSerial object) const { return cache_.IsTooSmallFor(object); }
    MVFrameCache& Frames() { return frames_; }

    // To be called after each edit of the scene. Both also forget the kept frames.
    void MarkObjectChanged(MVSerial object);  // 0: all of them, as after undo
    void Clear();                             // also files that may have changed

private:
    // How what is being drawn is seen.
    struct View {
        MVMatrix toPixels;
        double opacity = 1;
        uint64_t shownBy = 0;  // as in MVObjectPlace
        double speed = 1;      // at which others play the composition that is drawn
    };

    std::shared_ptr<MVFrameJob> Begin(LSize size, std::shared_ptr<LImageBuffer> frame);
    // `behind`: what is seen through the composition.
    void DrawComposition(MVDrawing& drawing, const MVSourceComposition& composition, int64_t time, const View& view,
                         const std::optional<LGuiBrush>& behind);
    void DrawBackground(MVDrawing& drawing, const MVSourceComposition& composition, const MVMatrix& view);
    void DrawObjects(MVDrawing& drawing, const MVSourceComposition& composition, double time, const View& view);
    void DrawObject(MVDrawing& drawing, const MVObject& object, double time, const View& view);  // its own time

    void DrawObjectWithEffects(MVDrawing& drawing, const MVObject& object, double time, const View& view);

    // Without its effects and masks, at the opacity of the view.
    void DrawPlainObject(MVDrawing& drawing, const MVObject& object, double time, const View& view);
    // From here on the view leads from the object to the pixels.
    void DrawNestedComposition(MVDrawing& drawing, const MVObject& object, double time, const View& view);
    void DrawImageObject(MVDrawing& drawing, const MVObject& object, double time, const View& view);
    void DrawShapeObject(MVDrawing& drawing, const MVObjectShape& shape, double time, const View& view);
    void DrawTextObject(MVDrawing& drawing, const MVObjectText& text, double time, const View& view);
    struct Outline;
    template <class GetFill>
    void DrawOutline(MVDrawing& drawing, const MVObject& object, double time, const Outline& outline, GetFill getFill,
                     const View& view);

    std::unique_ptr<MVPainter> painter_;
    MVManagerRenderCache cache_;
    MVPathParts parts_;
    MVFrameCache frames_;
    std::array<std::shared_ptr<LImageBuffer>, 2> previews_;  // the last ones: their memory is used again
    std::vector<std::shared_ptr<MVFrameJob>> jobs_;          // begun and not ended; the last one is being read
    MVEffectThreads threads_;
    bool usesThreads_ = true;
    bool smoothsPictures_;
    std::shared_ptr<const MVEmbeddedImage> backgroundImage_;  // the last one, ready to be painted:
    platform::Image backgroundTile_;
};
