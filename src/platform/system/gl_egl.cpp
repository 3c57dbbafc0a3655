#include "platform/gl.h"

#include <array>
#include <utility>

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <dlfcn.h>

namespace platform {

namespace {

template <class Function>
Function eglFunction(const char* name) {
    return reinterpret_cast<Function>(eglGetProcAddress(name));
}

// Opens the first graphics card that works without a screen. Drivers list rendering by the processor last.
EGLDisplay openDisplay() {
    const auto queryDevices = eglFunction<PFNEGLQUERYDEVICESEXTPROC>("eglQueryDevicesEXT");
    const auto platformDisplay = eglFunction<PFNEGLGETPLATFORMDISPLAYEXTPROC>("eglGetPlatformDisplayEXT");
    if (!platformDisplay) return EGL_NO_DISPLAY;

    std::array<EGLDeviceEXT, 16> devices;
    EGLint count = 0;
    if (!queryDevices || !queryDevices(devices.size(), devices.data(), &count)) count = 0;
    for (EGLint i = 0; i < count; ++i) {
        const EGLDisplay display = platformDisplay(EGL_PLATFORM_DEVICE_EXT, devices[static_cast<size_t>(i)], nullptr);
        if (display != EGL_NO_DISPLAY && eglInitialize(display, nullptr, nullptr)) return display;
    }
    const EGLDisplay display = platformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    return display != EGL_NO_DISPLAY && eglInitialize(display, nullptr, nullptr) ? display : EGL_NO_DISPLAY;
}

// Stays open until the program ends, since contexts on any thread may use it.
EGLDisplay display() {
    static const EGLDisplay opened = openDisplay();
    return opened;
}

}  // namespace

struct GlContext::Impl {
    EGLContext context;

    // EGL has a current context for each API, such as OpenGL or OpenGL ES. Each thread has to choose the API first.
    EGLContext current() const {
        eglBindAPI(EGL_OPENGL_API);
        return eglGetCurrentContext();
    }

    ~Impl() {
        if (current() == context) eglMakeCurrent(display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        eglDestroyContext(display(), context);
    }
};

GlContext::GlContext(std::unique_ptr<Impl> impl) : impl_(std::move(impl)) {}
GlContext::~GlContext() = default;

std::unique_ptr<GlContext> GlContext::create() {
    if (display() == EGL_NO_DISPLAY || !eglBindAPI(EGL_OPENGL_API)) return nullptr;
    // Without attributes, the driver chooses the newest version that still has the old functions.
    const EGLContext context = eglCreateContext(display(), EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, nullptr);
    if (context == EGL_NO_CONTEXT) return nullptr;
    return std::unique_ptr<GlContext>(new GlContext(std::unique_ptr<Impl>(new Impl{context})));
}

bool GlContext::makeCurrent() {
    return isCurrent() || eglMakeCurrent(display(), EGL_NO_SURFACE, EGL_NO_SURFACE, impl_->context);
}

bool GlContext::isCurrent() const { return impl_->current() == impl_->context; }

void GlContext::release() {
    if (isCurrent()) eglMakeCurrent(display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

void GlContext::flush() {
    static const auto glFlush = reinterpret_cast<void (*)()>(glFunction("glFlush"));
    if (isCurrent()) glFlush();
}

void* glFunction(const char* name) {
    // eglGetProcAddress returns a pointer for every name that begins with "gl", even if there is no such function.
    static void* const library = dlopen("libGL.so.1", RTLD_LAZY | RTLD_LOCAL);
    return library ? dlsym(library, name) : reinterpret_cast<void*>(eglGetProcAddress(name));
}

}  // namespace platform
