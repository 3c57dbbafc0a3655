#include "render/frame_job.h"

bool MVFrameJob::Run(LTaskContext& task) {
    isDone_ = drawing_.Finish(task) && !task.ShouldStop() && painter_.Paint(drawing_, *frame_);
    drawing_.Clear();
    return isDone_;
}

bool MVFrameJob::FinishObject(LTaskContext& task, const ObjectWithEffects& object, MVMatrix& place,
                              MVDrawing::Picture& picture) {
    const MVMatrix toFrame = {.m30 = static_cast<double>(object.area.left),
                              .m31 = static_cast<double>(object.area.top)};
    const int olderShown = olderShown_;
    if (object.showsOlder) {
        picture = {object.older.image, object.opacity};
        place = object.older.matrix;
        place.Invert();
        place = place * object.render.matrix * toFrame;
        ++olderShown_;
        if (object.isRendering) return true;
    }

    MVObjectRender render = object.render;
    auto image = std::make_shared<LImageBuffer>();
    if (!object.content->Finish(task) || !MVPainterBitmap().Paint(*object.content, *image)) return false;
    render.image = image;
    const bool isFinal = olderShown_ == olderShown + object.showsOlder;  // true if it contains no older images
    if (object.showsOlder) {
        if (isFinal) results_.push_back({object.place, std::move(render), object.effects});
        return true;
    }

    if (!object.effects->Apply(task, *image)) {
        // If the effects fail, the object is shown without them.
        if (task.ShouldStop() || !MVPainterBitmap().Paint(*object.content, *image)) return false;
    }
    picture = {image, object.opacity};
    place = toFrame;
    if (isFinal) results_.push_back({object.place, std::move(render), nullptr});
    return true;
}
