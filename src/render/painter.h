// Turns drawings into pixels. Both kinds give the same picture, but for the last bit and the edges of turned photos.
#pragma once

#include <map>
#include <span>

#include "imaging/gl/texture.h"
#include "render/drawing.h"

class MVPainter {
public:
    virtual ~MVPainter() = default;

    // The target becomes BGRA32, premultiplied, and as large as the drawing. False for lack of memory.
    virtual bool Paint(const MVDrawing& drawing, LImageBuffer& target) = 0;
};

// By all cores.
class MVPainterBitmap : public MVPainter {
public:
    bool Paint(const MVDrawing& drawing, LImageBuffer& target) override;

    // Some steps of a drawing, as they are seen in an area of it.
    static bool PaintSteps(MVDrawing::Steps steps, const LRectangle& area, LImageBuffer& target);
};

// Photos by the graphics card, everything else by the bitmap painter; that one does it all where there is no OpenGL.
class MVPainterOpenGL : public MVPainter {
public:
    bool Paint(const MVDrawing& drawing, LImageBuffer& target) override;

private:
    struct Photo {
        std::weak_ptr<const LImageBuffer> image;
        std::unique_ptr<LGLTexture> texture;
        bool isSmooth = true, isUsed = true;
    };

    bool DrawSteps(MVDrawing::Steps steps);
    bool DrawByBitmap(MVDrawing::Steps steps);
    bool DrawPicture(const MVDrawing::Step& step, const MVDrawing::Picture& picture);
    bool DrawClipped(const MVDrawing::Step& step, const MVDrawing::Group& group);
    void SetPlace(const MVMatrix& place);

    LGLContextLock gl_;
    std::map<const LImageBuffer*, Photo> photos_;  // those of the last frame
    LSize size_;
    int clips_ = 0;
};
