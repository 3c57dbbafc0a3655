/*
 * Converts the upstream to BGRA32, then lets ChangeFrame alter each frame that was read and has
 * pixels.
 */
#include "effects/nodes/effect_filter.h"

#include "media/nodes.h"

LVideoEffectFilter32::LVideoEffectFilter32(LMediaSourceRef upstream)
    : LMediaFilter(MakePixelFormatNode(std::move(upstream), PixelBGRA32)) {
    if (upstream_->IsFailed()) Fail(LMediaStatus::WrongPixels);
}

bool LVideoEffectFilter32::ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) {
    if (task.ShouldStop() || !LMediaFilter::ReadFrame(task, frame, timeoutMs) || !frame.image.HasPixels()) return false;
    ChangeFrame(task, frame);
    // A stop during ChangeFrame may leave the frame half changed.
    return !task.ShouldStop();
}
