// The base of all nodes that apply a video effect: each reads its pictures from the node before it and changes them in
// place. Its parameters are its own copy, asked for once a picture.
#pragma once

#include "media/source.h"

class LVideoEffectFilter32 : public LMediaFilter {
public:
    // `form`: of the colours that the effect works on. Where it doesn't matter, premultiplied ones save the renderer
    // two conversions.
    explicit LVideoEffectFilter32(LMediaSourceRef upstream, LAlpha form = LAlpha::Straight);
    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) final;

protected:
    // The picture is BGRA32. One that can't be changed stays as it was.
    virtual void ChangeFrame(LTaskContext& task, LVideoFrame& frame) = 0;

private:
    const LAlpha form_;
};
