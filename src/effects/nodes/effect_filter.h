// The base classes of all nodes that apply a video effect. A node reads images from the node before it and changes
// them. It has its own copy of the effect's settings, and reads their values once for each image.
#pragma once

#include "corelib/base/result.h"
#include "media/source.h"

class LVideoEffectFilter : public LMediaFilter {
public:
    // `form`: the alpha form in which the effect gets its images. If both work, Premultiplied saves the renderer two
    // conversions.
    explicit LVideoEffectFilter(LMediaSourceRef upstream, LAlpha form = LAlpha::Straight)
        : LMediaFilter(std::move(upstream)), form_(form) {}
    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) final;

protected:
    // The image has the pixel type of the video. Results other than Done mean that there is no image; an effect that
    // has nothing to change returns Done, too. The task ignores progress, since one frame is only a small part of it.
    virtual LResult ChangeFrame(LTaskContext& task, LVideoFrame& frame) = 0;

private:
    const LAlpha form_;
};

// For effects that need BGRA32.
class LVideoEffectFilter32 : public LVideoEffectFilter {
public:
    explicit LVideoEffectFilter32(LMediaSourceRef upstream, LAlpha form = LAlpha::Straight);
};
