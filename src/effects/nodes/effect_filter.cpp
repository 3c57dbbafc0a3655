/*
 * Reads an image from the node before, brings its alpha into the form that the effect asked for,
 * and lets ChangeFrame() work on it.
 */
#include "effects/nodes/effect_filter.h"

#include "media/nodes.h"

bool LVideoEffectFilter::ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) {
    if (task.ShouldStop() || !LMediaFilter::ReadFrame(task, frame, timeoutMs) || !frame.image.HasPixels()) return false;
    if (form_ == LAlpha::Premultiplied) {
        frame.image.Premultiply();
    } else {
        frame.image.Unpremultiply();
    }
    LQuietTaskContext quiet(task);
    // Done alone isn't enough: an image is also dropped if the task was stopped meanwhile.
    return ChangeFrame(quiet, frame) == LResult::Done && !task.ShouldStop();
}

LVideoEffectFilter32::LVideoEffectFilter32(LMediaSourceRef upstream, LAlpha form)
    : LVideoEffectFilter(MakePixelFormatNode(std::move(upstream), PixelBGRA32), form) {
    if (upstream_->IsFailed()) Fail(LMediaStatus::WrongPixels);
}
