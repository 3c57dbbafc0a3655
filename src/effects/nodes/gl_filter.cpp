/*
 * Reads an image from the node before, draws it with OpenGL through the subclass's RenderGL(), and
 * puts the result in its place. ReadFrame() repeats DrawFrame() after a failure. The frame keeps
 * its old image until a drawing has succeeded, so each attempt starts from the same one.
 */
#include "effects/nodes/gl_filter.h"

#include <chrono>

#include "media/nodes.h"

namespace {

constexpr int kAttempts = 5;

// All nodes share a context, since each frame gets new nodes. The context is never destroyed, because the driver may be
// unloaded first when the program ends.
LGLContextLock& SharedContext() {
    static LGLContextLock& shared = *new LGLContextLock;
    return shared;
}

}  // namespace

LVideoEffectFilterGL::LVideoEffectFilterGL(LMediaSourceRef upstream)
    : LMediaFilter(MakePixelFormatNode(std::move(upstream), PixelBGRA32)) {
    if (upstream_->IsFailed()) Fail(LMediaStatus::WrongPixels);
}

bool LVideoEffectFilterGL::ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t timeoutMs) {
    if (task.ShouldStop() || !LMediaFilter::ReadFrame(task, frame, timeoutMs) || !frame.image.HasPixels()) return false;
    // The clock starts after the image was read, so the timeout covers only the drawing. It is
    // checked after an attempt, so even a timeout of 0 allows one.
    const auto start = std::chrono::steady_clock::now();
    for (int attempt = 0; attempt < kAttempts; ++attempt) {
        if (DrawFrame(frame)) return !task.ShouldStop();
        const std::chrono::milliseconds timeout(timeoutMs);
        if (task.ShouldStop() || (timeoutMs != kNoTimeout && std::chrono::steady_clock::now() - start > timeout)) break;
    }
    return false;
}

bool LVideoEffectFilterGL::DrawFrame(LVideoFrame& frame) {
    LGLContextLock& gl = SharedContext();
    const LAlpha form = frame.image.IsPremultiplied() ? LAlpha::Premultiplied : LAlpha::Straight;
    if (!gl.Begin(LImageFormat(PixelBGRA32, format_.GetWidth(), format_.GetHeight(), form))) return false;
    LGLTexture texture(gl);
    const bool uploaded = texture.Upload(frame.image);
    if (uploaded) RenderGL(gl, texture, frame.time);
    LImageBuffer drawn;
    // ReadBack() stands first so that it is called after each successful Begin(), even if the
    // upload failed.
    if (!gl.ReadBack(drawn) || !uploaded) return false;
    frame.image = std::move(drawn);
    return true;
}
