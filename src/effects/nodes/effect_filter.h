// The bases of all nodes that apply a video effect: each reads its images from the node before it and changes them.
// Its parameters are its own copy, asked for once an image.
#pragma once

#include "corelib/base/result.h"
#include "media/source.h"

class LVideoEffectFilter : public LMediaFilter {
public:
    // `form`: of the colours that the effect works on. Where it doesn't matter, premultiplied ones save the renderer
    // two conversions.
    explicit LVideoEffectFilter(LMediaSourceRef upstream, LAlpha form = LAlpha::Straight)
        : LMediaFilter(std::move(upstream)), form_(form) {}
    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) final;

protected:
    // Images have the type of the video. Unless it is done there is no image: what merely has nothing to do is
    // done, too. The task hears of no progress, as a frame is a small part of whatever is going on.
    virtual LResult ChangeFrame(LTaskContext& task, LVideoFrame& frame) = 0;

private:
    const LAlpha form_;
};

// For effects that need BGRA32.
class LVideoEffectFilter32 : public LVideoEffectFilter {
public:
    explicit LVideoEffectFilter32(LMediaSourceRef upstream, LAlpha form = LAlpha::Straight);
};
