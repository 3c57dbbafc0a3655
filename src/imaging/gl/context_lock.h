// Draws frames with OpenGL, without a window. One thread at a time has the context, from Begin to ReadBack; the next
// one to come may be any.
//
//     if (!gl.Begin(image.GetFormat())) return false;
//     LGLTexture texture(gl);
//     if (texture.Upload(image)) texture.Draw({}, {-1, -1, 1, 1});
//     return gl.ReadBack(image);
//
// Colours are premultiplied all the way, and blended so: straight images are changed on their way in and out.
#pragma once

#include <memory>
#include <mutex>

#include "corelib/base/color.h"
#include "imaging/core/image_buffer.h"
#include "imaging/gl/matrix.h"
#include "platform/gl.h"

bool IsOpenGLAvailable();

struct LGLVersion {
    int major = 0, minor = 0, patch = 0;  // 0.0.0: there is no OpenGL
};
LGLVersion GetOpenGLVersion();

class LGLContextLock;

// For OpenGL calls outside a frame: takes the context, and gives the thread back the one that it had.
class LGLCurrentContextGuard {
public:
    explicit LGLCurrentContextGuard(LGLContextLock& gl);
    ~LGLCurrentContextGuard();
    LGLCurrentContextGuard(const LGLCurrentContextGuard&) = delete;
    LGLCurrentContextGuard& operator=(const LGLCurrentContextGuard&) = delete;

    explicit operator bool() const;  // false: there is no context

private:
    LGLContextLock& gl_;
    LGLContextLock* const previous_;
};

class LGLContextLock {
public:
    LGLContextLock() = default;
    LGLContextLock(const LGLContextLock&) = delete;
    LGLContextLock& operator=(const LGLContextLock&) = delete;

    // A transparent frame of the format, which has to be BGRA32; no state of an earlier one stays. With 4 samples a
    // pixel edges are smooth. Waits while another thread draws. False: nothing was begun.
    bool Begin(const LImageFormat& format, int samples = 0);

    // From the coordinates that are drawn with to those of the frame, which reaches from -1 to 1, upwards. A new frame
    // has the identity.
    void SetProjection(const LMatrix& projection);
    void Clear(LGuiColorAlpha color);

    // Ends the frame. An image of its size is filled in the form of alpha that it has; any other becomes one of the
    // format given to Begin. False when OpenGL failed meanwhile, or there was no frame.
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
    std::unique_ptr<platform::GlContext> context_;  // made when first needed
    std::unique_ptr<LGLCurrentContextGuard> frame_;
    LImageFormat format_;
    Target drawn_, resolved_;  // the second one without samples, to read from
    LSize size_;               // of the targets
    int samples_ = 0;
};
