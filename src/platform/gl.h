// OpenGL without a window: a compatibility-profile context with no drawable; draw into frame buffers of your own. [any]
#pragma once

#include <memory>

namespace platform {

// Current on one thread at a time: release it before another one takes it.
class GlContext {
public:
    static std::unique_ptr<GlContext> create();  // null: this machine has no OpenGL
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

void* glFunction(const char* name);  // null: unknown

}  // namespace platform
