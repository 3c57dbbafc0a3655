// An image on the graphics card, for frames of one context, which has to outlive it.
#pragma once

#include <vector>

#include "imaging/gl/context_lock.h"
#include "imaging/ops/scale.h"

// An area of an image, by default all of it, or the area where it is drawn. y points up.
struct LGLArea {
    double left = 0, bottom = 0, right = 1, top = 1;
};

struct LGLPoint {
    double x = 0, y = 0, z = 0;
};

class LGLTexture {
public:
    // Larger images are split into several textures. A size of 0 means the limit of the driver.
    explicit LGLTexture(LGLContextLock& gl, int tileSize = 0) : gl_(gl), tileSize_(tileSize) {}
    ~LGLTexture() { Release(); }
    LGLTexture(const LGLTexture&) = delete;
    LGLTexture& operator=(const LGLTexture&) = delete;

    // For any type that converts to BGRA32. `mode`: how the image looks if it is enlarged.
    bool Upload(const LImageBuffer& image, LScaleMode mode = LScaleMode::Smooth);
    void Release();

    // Call it within a frame. `to`: in the coordinates of its projection; if y points down there, `bottom` is the
    // larger.
    void Draw(const LGLArea& part, const LGLArea& to, double opacity = 1) const;
    // Draws to any four corners: lower left, lower right, upper left, upper right.
    void DrawQuad(const LGLArea& part, const LGLPoint (&corners)[4], double opacity = 1) const;

private:
    struct Tile {
        uint32_t texture;
        LRectangle shown;  // in pixels, with rows in the order of memory
        LRectangle held;   // with the neighbours that smooth drawing needs
    };
    std::vector<Tile> CutIntoTiles() const;
    bool UploadTile(Tile& tile, const LImageBuffer& image, LScaleMode mode) const;

    LGLContextLock& gl_;
    const int tileSize_;
    LImageFormat format_;
    std::vector<Tile> tiles_;
};
