// Draws frames with OpenGL, without a window. Any thread may use it, but only one at a time, from Begin to ReadBack.
//
//     if (!gl.Begin(image.GetFormat())) return false;
//     LGLTexture texture(gl);
//     if (texture.Upload(image)) texture.Draw({}, {-1, -1, 1, 1});
//     return gl.ReadBack(image);
//
// All colours are premultiplied. Straight images are converted when they are uploaded or read back.
#pragma once

#include <memory>
#include <mutex>

#include "corelib/base/color.h"
#include "imaging/core/image_buffer.h"
#include "imaging/gl/matrix.h"
#include "platform/gl.h"

bool IsOpenGLAvailable();

struct LGLVersion {
    int major = 0, minor = 0, patch = 0;  // 0.0.0 without OpenGL
};
LGLVersion GetOpenGLVersion();
bool HasGraphicsCard();  // false if the processor does OpenGL's work

class LGLContextLock;

// Activates the context for OpenGL calls outside of a frame. Its destructor activates the thread's previous context
// again.
class LGLCurrentContextGuard {
public:
    explicit LGLCurrentContextGuard(LGLContextLock& gl);
    ~LGLCurrentContextGuard();
    LGLCurrentContextGuard(const LGLCurrentContextGuard&) = delete;
    LGLCurrentContextGuard& operator=(const LGLCurrentContextGuard&) = delete;

    explicit operator bool() const;  // false without a context

private:
    LGLContextLock& gl_;
    LGLContextLock* const previous_;
};

class LGLContextLock {
public:
    LGLContextLock() = default;
    LGLContextLock(const LGLContextLock&) = delete;
    LGLContextLock& operator=(const LGLContextLock&) = delete;

    // Begins a transparent frame of the format, which has to be BGRA32, with OpenGL's state reset. With 4 samples edges
    // are smooth. Waits while another thread draws. False if it failed.
    bool Begin(const LImageFormat& format, int samples = 0);

    // Maps coordinates for drawing to those of the frame, which go from -1 to 1, with y up. Initially the identity.
    void SetProjection(const LMatrix& projection);
    void Clear(LGuiColorAlpha color);

    // Ends the frame. An image of the same size keeps its form of alpha; any other one gets the format given to Begin.
    // False if OpenGL reported an error, or there was no frame.
    bool ReadBack(LImageBuffer& image);

private:
    friend class LGLCurrentContextGuard;

    struct Target {
        uint32_t frameBuffer = 0, colors = 0, depth = 0;
        bool Create(LSize size, int samples);
        void Release();
    };
    bool CreateTargets(LSize size, int samples);

    std::recursive_mutex lock_;
    std::unique_ptr<platform::GlContext> context_;  // created when it is first needed
    std::unique_ptr<LGLCurrentContextGuard> frame_;
    LImageFormat format_;
    Target drawn_, resolved_;  // pixels are read from resolved_, which has one sample per pixel
    LSize size_;               // of the targets
    int samples_ = 0;
};
