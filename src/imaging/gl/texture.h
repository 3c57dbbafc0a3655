// An image on the graphics card, to be drawn into frames of one context. The context has to outlive it.
#pragma once

#include <vector>

#include "imaging/gl/context_lock.h"
#include "imaging/ops/scale.h"

// A part of an image, upwards from its lower left corner: by default all of it. Or where it is drawn to.
struct LGLArea {
    double left = 0, bottom = 0, right = 1, top = 1;
};

struct LGLPoint {
    double x = 0, y = 0, z = 0;
};

class LGLTexture {
public:
    // Images wider or higher than a tile become several textures; 0: as large as the driver can.
    explicit LGLTexture(LGLContextLock& gl, int tileSize = 0) : gl_(gl), tileSize_(tileSize) {}
    ~LGLTexture() { Release(); }
    LGLTexture(const LGLTexture&) = delete;
    LGLTexture& operator=(const LGLTexture&) = delete;

    // Any type that converts to BGRA32. `mode`: how pixels look when they are drawn larger.
    bool Upload(const LImageBuffer& image, LScaleMode mode = LScaleMode::Smooth);
    void Release();

    // Within a frame, in the coordinates of its projection. Where y points down, `to` has the larger one at the bottom.
    void Draw(const LGLArea& part, const LGLArea& to, double opacity = 1) const;
    // Onto any four corners: of the part's lower edge the left and the right end, then those of its upper edge.
    void DrawQuad(const LGLArea& part, const LGLPoint (&corners)[4], double opacity = 1) const;

private:
    struct Tile {
        uint32_t texture;
        LRectangle shown;  // in pixels, rows as they lie in memory
        LRectangle held;   // with the neighbours that smooth drawing looks at
    };
    std::vector<Tile> CutIntoTiles() const;
    bool UploadTile(Tile& tile, const LImageBuffer& image, LScaleMode mode) const;

    LGLContextLock& gl_;
    const int tileSize_;
    LImageFormat format_;
    std::vector<Tile> tiles_;
};
