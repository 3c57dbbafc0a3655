/*
 * Checks that an OpenGL context works without a window and belongs to one thread at a time. One
 * test draws into a render buffer of 2 by 1 pixels and reads it back. The other passes a context
 * between threads, which needs a release by its holder before the next thread can take it.
 */
#include "platform/gl.h"

#include <array>
#include <string>
#include <thread>

#include <GL/gl.h>
#include <GL/glext.h>
#include <gtest/gtest.h>

using platform::GlContext;

namespace {

// Looks a function up by name and casts it. The caller must give the exact signature, since
// nothing checks it.
template <class Function>
Function gl(const char* name) {
    const auto found = reinterpret_cast<Function>(platform::glFunction(name));
    EXPECT_TRUE(found) << name;
    return found;
}

}  // namespace

// Uses old and new OpenGL functions in one context, which draws into its own frame buffer.
TEST(Gl, DrawsWithoutAWindow) {
    const auto context = GlContext::create();
    ASSERT_TRUE(context);
    ASSERT_TRUE(context->makeCurrent());

    GLuint frameBuffer = 0, colours = 0;
    gl<PFNGLGENFRAMEBUFFERSPROC>("glGenFramebuffers")(1, &frameBuffer);
    gl<PFNGLBINDFRAMEBUFFERPROC>("glBindFramebuffer")(GL_FRAMEBUFFER, frameBuffer);
    gl<PFNGLGENRENDERBUFFERSPROC>("glGenRenderbuffers")(1, &colours);
    gl<PFNGLBINDRENDERBUFFERPROC>("glBindRenderbuffer")(GL_RENDERBUFFER, colours);
    gl<PFNGLRENDERBUFFERSTORAGEPROC>("glRenderbufferStorage")(GL_RENDERBUFFER, GL_RGBA8, 2, 1);
    gl<PFNGLFRAMEBUFFERRENDERBUFFERPROC>("glFramebufferRenderbuffer")(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0,
                                                                      GL_RENDERBUFFER, colours);
    gl<void (*)(GLint, GLint, GLsizei, GLsizei)>("glViewport")(0, 0, 2, 1);
    gl<void (*)(GLbitfield)>("glClear")(GL_COLOR_BUFFER_BIT);
    gl<void (*)(GLfloat, GLfloat, GLfloat, GLfloat)>("glColor4f")(1, 0.2F, 0, 1);
    // Covers x from 0 to 1, the right half of the view, which is the second pixel.
    gl<void (*)(GLfloat, GLfloat, GLfloat, GLfloat)>("glRectf")(0, -1, 1, 1);

    std::array<uint8_t, 8> pixels{};
    gl<void (*)(GLint, GLint, GLsizei, GLsizei, GLenum, GLenum, void*)>("glReadPixels")(
        0, 0, 2, 1, GL_BGRA, GL_UNSIGNED_BYTE, pixels.data());
    // The first pixel keeps the default clear colour, all zeros. The second is in BGRA order:
    // green is 0.2 * 255 = 51, red and alpha are 255.
    EXPECT_EQ(pixels, (std::array<uint8_t, 8>{0, 0, 0, 0, 0, 51, 255, 255}));
    EXPECT_EQ(platform::glFunction("glNoSuchFunction"), nullptr);
}

TEST(Gl, OneThreadAtATime) {
    const auto context = GlContext::create();
    ASSERT_TRUE(context && context->makeCurrent());
    const auto elsewhere = [&] {
        bool taken = false;
        std::thread([&] {
            taken = context->makeCurrent();
            EXPECT_EQ(context->isCurrent(), taken);
            // A thread must let go of the context before it ends, or the next one could not take
            // it.
            context->release();
        }).join();
        return taken;
    };
    EXPECT_FALSE(elsewhere());
    context->release();
    EXPECT_FALSE(context->isCurrent());
    EXPECT_TRUE(elsewhere());
    EXPECT_TRUE(context->makeCurrent());

    const auto second = GlContext::create();
    ASSERT_TRUE(second && second->makeCurrent());
    EXPECT_FALSE(context->isCurrent());
}
