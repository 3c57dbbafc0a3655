// OpenGL without a window. The context has the compatibility profile, but no surface to draw on: draw into your own
// framebuffer objects. Callable from any thread.
#pragma once

#include <memory>

namespace platform {

// A context is current on only one thread at a time. Call release() there before another thread calls makeCurrent().
class GlContext {
public:
    static std::unique_ptr<GlContext> create();  // null if the machine has no OpenGL
    ~GlContext();

    bool makeCurrent();
    bool isCurrent() const;
    void release();
    void flush();

private:
    struct Impl;
    explicit GlContext(std::unique_ptr<Impl> impl);
    std::unique_ptr<Impl> impl_;
};

void* glFunction(const char* name);  // null if there is no such function

}  // namespace platform
