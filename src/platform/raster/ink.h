// What a shape is filled with: the colours of a row of pixels, as 0xAARRGGBB multiplied by their alpha.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "corelib/base/geometry.h"
#include "platform/paint.h"

namespace platform {

class Ink {
public:
    virtual ~Ink() = default;

    // `count` colours from pixel x of row y on; valid until the next call. They depend on the pixel alone, not on
    // where a row is entered, so that pictures painted in bands have no seams.
    virtual const uint32_t* row(int x, int y, int count) = 0;
    virtual bool opaque() const { return false; }  // every colour is

protected:
    uint32_t* room(int count) {
        if (room_.size() < static_cast<size_t>(count)) room_.resize(static_cast<size_t>(count));
        return room_.data();
    }

private:
    std::vector<uint32_t> room_;
};

class SolidInk : public Ink {
public:
    explicit SolidInk(uint32_t colour = 0) : colour_(colour) {}
    explicit SolidInk(const Colour& colour);

    const uint32_t* row(int x, int y, int count) override;
    bool opaque() const override { return colour_ >> 24 == 255; }
    void setColour(const Colour& colour);  // keeps the memory of its rows

private:
    uint32_t colour_;
    int filled_ = 0;
};

// Of a linear or radial gradient. toPixels: from the shape's space to the pixels.
std::unique_ptr<Ink> gradientInk(const Brush& brush, const Affine& toPixels, double alpha);

// Of a picture that outlives the ink. toPixels: from its own pixels to the target's, of which only those in `seen` will
// be asked for. Beyond its sides it starts again when tiled, else its last pixels go on. A tiled one is
// BgraPremultiplied; others, drawn at under half their size, are averaged first.
std::unique_ptr<Ink> pictureInk(const PixelView& picture, const Affine& toPixels, const LRectangle& seen, bool tiled,
                                bool smooth);

}  // namespace platform
