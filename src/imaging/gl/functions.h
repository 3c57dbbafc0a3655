// OpenGL's functions, which are looked up when the first one is needed, so that the program starts without OpenGL, too.
//
//     const LGLFunctions& gl = GL();
//     gl.Enable(GL_STENCIL_TEST);
#pragma once

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <GL/glext.h>

#include "platform/gl.h"

// Each member is a pointer named like its function without the gl, and is filled when the struct
// is constructed. A function has to be listed here before code can call it through GL().
struct LGLFunctions {
// The type comes from the declaration in the headers, which for newer functions needs
// GL_GLEXT_PROTOTYPES. decltype doesn't evaluate its operand, so this doesn't link the program to
// the function.
#define L_GL_FUNCTION(name) \
    decltype(&gl##name) name = reinterpret_cast<decltype(&gl##name)>(platform::glFunction("gl" #name))
    L_GL_FUNCTION(Begin);
    L_GL_FUNCTION(BindFramebuffer);
    L_GL_FUNCTION(BindRenderbuffer);
    L_GL_FUNCTION(BindTexture);
    L_GL_FUNCTION(BlendFunc);
    L_GL_FUNCTION(BlitFramebuffer);
    L_GL_FUNCTION(CheckFramebufferStatus);
    L_GL_FUNCTION(Clear);
    L_GL_FUNCTION(ClearColor);
    L_GL_FUNCTION(ClearStencil);
    L_GL_FUNCTION(Color4d);
    L_GL_FUNCTION(ColorMask);
    L_GL_FUNCTION(DeleteFramebuffers);
    L_GL_FUNCTION(DeleteRenderbuffers);
    L_GL_FUNCTION(DeleteTextures);
    L_GL_FUNCTION(DepthFunc);
    L_GL_FUNCTION(Disable);
    L_GL_FUNCTION(Enable);
    L_GL_FUNCTION(End);
    L_GL_FUNCTION(FramebufferRenderbuffer);
    L_GL_FUNCTION(GenFramebuffers);
    L_GL_FUNCTION(GenRenderbuffers);
    L_GL_FUNCTION(GenTextures);
    L_GL_FUNCTION(GetError);
    L_GL_FUNCTION(GetIntegerv);
    L_GL_FUNCTION(GetString);
    L_GL_FUNCTION(LoadIdentity);
    L_GL_FUNCTION(LoadMatrixf);
    L_GL_FUNCTION(MatrixMode);
    L_GL_FUNCTION(PixelStorei);
    L_GL_FUNCTION(ReadPixels);
    L_GL_FUNCTION(RenderbufferStorageMultisample);
    L_GL_FUNCTION(StencilFunc);
    L_GL_FUNCTION(StencilOp);
    L_GL_FUNCTION(TexCoord2d);
    L_GL_FUNCTION(TexImage2D);
    L_GL_FUNCTION(TexParameteri);
    L_GL_FUNCTION(Vertex2d);
    L_GL_FUNCTION(Vertex3d);
    L_GL_FUNCTION(Viewport);
#undef L_GL_FUNCTION
};

// The static is constructed once, on the first call, even if several threads call at the same
// time. DescribeOpenGL and Begin get here after their guard has activated a context, which some
// platforms need for the lookup.
inline const LGLFunctions& GL() {
    static const LGLFunctions functions;
    return functions;
}

// True if there was no error since the last call.
inline bool CheckGLError() { return GL().GetError() == GL_NO_ERROR; }
