// Paints drawings. Both painters give the same image, except for rounding and the edges of rotated photos.
#pragma once

#include <map>
#include <span>

#include "imaging/gl/texture.h"
#include "render/drawing.h"

class MVPainter {
public:
    virtual ~MVPainter() = default;

    // The target becomes premultiplied BGRA32 with the drawing's size. False: out of memory.
    virtual bool Paint(const MVDrawing& drawing, LImageBuffer& target) = 0;
};

// Paints on all cores.
class MVPainterBitmap : public MVPainter {
public:
    bool Paint(const MVDrawing& drawing, LImageBuffer& target) override;

    // Paints some steps of a drawing within an area.
    static bool PaintSteps(MVDrawing::Steps steps, const LRectangle& area, LImageBuffer& target);
};

// Paints photos with the graphics card, and everything else with the bitmap painter. Without OpenGL that one paints
// everything.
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
    bool DrawImage(const MVDrawing::Step& step, const MVDrawing::Image& image);
    bool DrawClipped(const MVDrawing::Step& step, const MVDrawing::Group& group);
    void SetPlace(const MVMatrix& place);

    LGLContextLock gl_;
    std::map<const LImageBuffer*, Photo> photos_;  // the photos of the last frame
    LSize size_;
    int clips_ = 0;
};
