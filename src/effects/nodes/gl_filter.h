// The base class of all nodes that draw with OpenGL: they cut, zoom or turn images. Create them only if
// IsOpenGLAvailable().
#pragma once

#include "imaging/gl/texture.h"
#include "media/source.h"

class LVideoEffectFilterGL : public LMediaFilter {
public:
    explicit LVideoEffectFilterGL(LMediaSourceRef upstream);

    // If drawing fails, it is tried a few more times, as long as the time allows.
    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) final;

protected:
    // Draws the image into a transparent frame that has the size of the node's format.
    virtual void RenderGL(LGLContextLock& gl, const LGLTexture& texture, int64_t time) = 0;

private:
    bool DrawFrame(LVideoFrame& frame);
};
