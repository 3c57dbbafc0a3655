// Turns drawings into pixels. Both kinds give the same picture, but for the last bit and the edges of turned photos.
#pragma once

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
};
