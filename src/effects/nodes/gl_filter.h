// The base of all nodes that draw their images with OpenGL: cut, zoomed or turned in space. Make them only where
// IsOpenGLAvailable().
#pragma once

#include "imaging/gl/texture.h"
#include "media/source.h"

class LVideoEffectFilterGL : public LMediaFilter {
public:
    explicit LVideoEffectFilterGL(LMediaSourceRef upstream);

    // An image that can't be drawn is tried again a few times, as long as the time allows; then there is none.
    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) final;

protected:
    // Draws the image anew, into a transparent frame as large as the node's format.
    virtual void RenderGL(LGLContextLock& gl, const LGLTexture& texture, int64_t time) = 0;

private:
    bool DrawFrame(LVideoFrame& frame);
};
