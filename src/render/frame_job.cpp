/*
 * Paints a frame whose objects have been read. Objects with effects are painted separately first,
 * and their images also stay in the job for EndFrame.
 */
#include "render/frame_job.h"

bool MVFrameJob::Run(LTaskContext& task) {
    isDone_ = drawing_.Finish(task) && !task.ShouldStop() && painter_.Paint(drawing_, *frame_);
    // Also done after a stop or failure, since the job may outlive its frame.
    drawing_.Clear();
    return isDone_;
}

bool MVFrameJob::FinishObject(LTaskContext& task, ObjectWithEffects& object, MVMatrix& place, MVDrawing::Image& shown) {
    if (!object.content.Finish(task) || !object.miniature.Finish(task)) return false;
    // It has no new image, so EndFrame skips it.
    if (object.showsOlder && !object.isFinal) return true;  // another frame follows when the objects inside are done
    const auto image = std::make_shared<LImageBuffer>();
    if (!MVPainterBitmap().Paint(object.content, *image)) return false;
    if (!object.miniature.IsEmpty()) {
        LImageBuffer miniature;
        if (!MVPainterBitmap().Paint(object.miniature, miniature)) return false;
        object.effects->SetMiniature(std::move(miniature), object.miniatureScale);
        object.miniature.Clear();
    }
    if (!object.showsOlder) {
        // Apply works on the image itself, so after a failure it is painted anew.
        if (!object.effects->Apply(task, *image)) {
            // If the effects fail, the object is shown without them.
            if (task.ShouldStop() || !MVPainterBitmap().Paint(object.content, *image)) return false;
        }
        shown = {image, object.opacity};
        place = {.tx = static_cast<double>(object.area.left), .ty = static_cast<double>(object.area.top)};
    }
    // If an older image is shown, this one still lacks its effects, which EndFrame leaves to the
    // effect threads.
    object.render.image = image;
    object.content.Clear();  // images of the objects inside
    return true;
}
