#include "effects/nodes/effect_filter.h"

#include "media/nodes.h"

LVideoEffectFilter32::LVideoEffectFilter32(LMediaSourceRef upstream, LAlpha form)
    : LMediaFilter(MakePixelFormatNode(std::move(upstream), PixelBGRA32)), form_(form) {
    if (upstream_->IsFailed()) Fail(LMediaStatus::WrongPixels);
}

bool LVideoEffectFilter32::ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) {
    if (task.ShouldStop() || !LMediaFilter::ReadFrame(task, frame, timeoutMs) || !frame.image.HasPixels()) return false;
    if (form_ == LAlpha::Premultiplied) {
        frame.image.Premultiply();
    } else {
        frame.image.Unpremultiply();
    }
    ChangeFrame(task, frame);
    return !task.ShouldStop();
}
