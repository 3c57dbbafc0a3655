/*
 * Draws frames into off-screen buffers of an OpenGL context and copies them to images. A
 * LGLCurrentContextGuard locks its LGLContextLock, activates the context and notes the owner in
 * the thread's current; its destructor undoes this. Begin keeps such a guard in frame_, so the
 * lock and the context stay with the thread until ReadBack destroys it. Begin and ReadBack
 * therefore have to run on the same thread, and nested guards have to end in reverse order.
 */
#include "imaging/gl/context_lock.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <string>
#include <utility>

#include "imaging/gl/functions.h"
#include "imaging/ops/mirror.h"
#include "imaging/ops/premultiplied.h"

namespace {

thread_local LGLContextLock* current = nullptr;  // the owner of this thread's context

// An empty text without OpenGL.
std::string DescribeOpenGL(GLenum what) {
    // Declared before the guard, so that it outlives it. The text is copied into the result while
    // the context still exists, since OpenGL owns the original.
    LGLContextLock gl;
    const LGLCurrentContextGuard guard(gl);
    const auto* const text = guard ? reinterpret_cast<const char*>(GL().GetString(what)) : nullptr;
    return text ? text : "";
}

}  // namespace

LGLCurrentContextGuard::LGLCurrentContextGuard(LGLContextLock& gl) : gl_(gl), previous_(current) {
    gl_.lock_.lock();
    // A nested guard of the same object has nothing to switch; the recursive lock just counts it.
    // If activating fails below, current keeps its old value, which makes operator bool false.
    if (current == &gl_) return;
    if (!gl_.context_) gl_.context_ = platform::GlContext::create();
    if (gl_.context_ && gl_.context_->makeCurrent()) current = &gl_;
}

LGLCurrentContextGuard::~LGLCurrentContextGuard() {
    if (current != previous_) {
        if (previous_) {
            previous_->context_->makeCurrent();
        } else {
            gl_.context_->release();  // otherwise no other thread could use it
        }
        current = previous_;
    }
    // Comes last, because a context can be current in only one thread at a time, and a waiting
    // thread activates it once it has the lock.
    gl_.lock_.unlock();
}

LGLCurrentContextGuard::operator bool() const { return current == &gl_; }

bool LGLContextLock::Target::Create(LSize size, int samples) {
    const LGLFunctions& gl = GL();
    gl.GenFramebuffers(1, &frameBuffer);
    gl.BindFramebuffer(GL_FRAMEBUFFER, frameBuffer);

    gl.GenRenderbuffers(1, &colors);
    gl.BindRenderbuffer(GL_RENDERBUFFER, colors);
    gl.RenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_RGBA8, size.width, size.height);
    gl.FramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, colors);

    gl.GenRenderbuffers(1, &depth);
    gl.BindRenderbuffer(GL_RENDERBUFFER, depth);
    gl.RenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_DEPTH24_STENCIL8, size.width, size.height);
    gl.FramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, depth);

    if (CheckGLError() && gl.CheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE) return true;
    Release();
    return false;
}

void LGLContextLock::Target::Release() {
    const LGLFunctions& gl = GL();
    // OpenGL ignores the name 0 here, so an empty target can be released, too.
    gl.DeleteFramebuffers(1, &frameBuffer);
    gl.DeleteRenderbuffers(1, &colors);
    gl.DeleteRenderbuffers(1, &depth);
    *this = {};
}

bool LGLContextLock::CreateTargets(LSize size, int samples) {
    if (size == size_ && samples == samples_) return true;
    drawn_.Release();
    resolved_.Release();
    // If creating fails, the empty size makes the next call try again.
    size_ = {};
    CheckGLError();  // clears errors of callers

    GLint most = 0;
    GL().GetIntegerv(GL_MAX_SAMPLES, &most);
    const int possible = std::min(samples, most);
    const bool smooth = possible > 1 && resolved_.Create(size, 0) && drawn_.Create(size, possible);
    if (!smooth) {
        resolved_.Release();
        if (!drawn_.Create(size, 0)) return false;
    }
    size_ = size;
    // Stores the wanted number, not the possible one: if 4 are wanted and 2 possible, the next
    // call with 4 still finds the targets ready.
    samples_ = samples;
    return true;
}

bool LGLContextLock::Begin(const LImageFormat& format, int samples) {
    if (!format.IsValid() || format.GetType() != PixelBGRA32) return false;
    // Held locally until nothing can fail any more, so that an early return unlocks again. A Begin
    // inside a running frame fails and leaves that frame open.
    auto guard = std::make_unique<LGLCurrentContextGuard>(*this);
    if (!*guard || frame_ || !CreateTargets(format.GetSize(), samples)) return false;
    frame_ = std::move(guard);
    format_ = format;

    const LGLFunctions& gl = GL();
    gl.BindFramebuffer(GL_FRAMEBUFFER, drawn_.frameBuffer);
    gl.Viewport(0, 0, size_.width, size_.height);
    gl.Disable(GL_STENCIL_TEST);
    gl.ColorMask(true, true, true, true);
    gl.Enable(GL_DEPTH_TEST);
    gl.DepthFunc(GL_LEQUAL);
    gl.Enable(GL_BLEND);
    // Suits premultiplied colours, which already contain their alpha: half transparent red, 0.5,
    // over opaque blue gives red 0.5 and blue 1 * (1 - 0.5) = 0.5.
    gl.BlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    SetProjection({});
    Clear({0, 0, 0, 0});
    return true;
}

void LGLContextLock::SetProjection(const LMatrix& projection) {
    // The image is drawn upside down, since the lowest row of the frame buffer is read first.
    LMatrix upsideDown;
    upsideDown.m[1][1] = -1;
    const LGLFunctions& gl = GL();
    gl.MatrixMode(GL_PROJECTION);
    gl.LoadMatrixf((projection * upsideDown).m[0]);
    gl.MatrixMode(GL_MODELVIEW);
    gl.LoadIdentity();
}

void LGLContextLock::Clear(LGuiColorAlpha color) {
    const float alpha = static_cast<float>(color.alpha) / 255;
    const auto channel = [&](uint8_t value) { return static_cast<float>(value) / 255 * alpha; };
    GL().ClearColor(channel(color.red), channel(color.green), channel(color.blue), alpha);
    GL().Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

bool LGLContextLock::ReadBack(LImageBuffer& image) {
    const std::lock_guard lock(lock_);  // doesn't end the frame of another thread
    // Moved to a local variable, so that the frame ends on each return, before the lock above is
    // released.
    const auto frame = std::move(frame_);
    if (!frame) return false;
    const bool fits = image.HasPixels() && image.GetType() == PixelBGRA32 && image.GetSize() == size_;
    if ((!fits || image.GetStride() % 4 != 0) && !image.Create(format_)) return false;

    const LGLFunctions& gl = GL();
    // ReadPixels can't read buffers with several samples per pixel, so the blit first combines
    // them in resolved_.
    if (resolved_.frameBuffer) {
        gl.BindFramebuffer(GL_DRAW_FRAMEBUFFER, resolved_.frameBuffer);
        gl.BlitFramebuffer(0, 0, size_.width, size_.height, 0, 0, size_.width, size_.height, GL_COLOR_BUFFER_BIT,
                           GL_NEAREST);
        gl.BindFramebuffer(GL_READ_FRAMEBUFFER, resolved_.frameBuffer);
    }
    // Counted in pixels: a stride of 448 bytes is 112 pixels, hence the test for a multiple of 4
    // above.
    gl.PixelStorei(GL_PACK_ROW_LENGTH, static_cast<GLint>(image.GetStride() / 4));
    gl.ReadPixels(0, 0, size_.width, size_.height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, image.Row(0));
    if (!CheckGLError()) return false;
    if (image.GetFormat().IsBottomUp() && MirrorInPlaceByMode(LMirror::Vertical, image) != LResult::Done) return false;
    AdoptAlpha(image, LAlpha::Premultiplied);
    return true;
}

bool IsOpenGLAvailable() {
    static std::atomic<bool> worked = false;  // tried again after a failure, which may be temporary
    if (!worked) {
        LGLContextLock gl;
        LImageBuffer pixel;
        worked = gl.Begin(LImageFormat(PixelBGRA32, 1, 1)) && gl.ReadBack(pixel);
    }
    return worked;
}

LGLVersion GetOpenGLVersion() {
    LGLVersion version;
    // sscanf stops at the first mismatch, so missing numbers keep their 0, as do all three for an
    // empty text.
    std::sscanf(DescribeOpenGL(GL_VERSION).c_str(), "%d.%d.%d", &version.major, &version.minor, &version.patch);
    return version;
}

bool HasGraphicsCard() {
    const std::string renderer = DescribeOpenGL(GL_RENDERER);
    constexpr std::string_view kByProcessor[] = {"llvmpipe", "softpipe", "swrast", "Software Rasterizer",
                                                 "SwiftShader"};
    return !renderer.empty() && std::ranges::none_of(kByProcessor, [&](std::string_view name) {
        // Searches within the text, since drivers may add details to the name.
        return renderer.find(name) != std::string::npos;
    });
}
