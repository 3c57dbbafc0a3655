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

    // Returns `count` colours, from pixel x of row y on. They are valid until the next call. The colour of a pixel
    // doesn't depend on where the row starts, so that images painted in bands have no seams.
    virtual const uint32_t* row(int x, int y, int count) = 0;
    virtual bool opaque() const { return false; }   // true if all colours are opaque
    virtual bool endless() const { return false; }  // true if there are colours outside the shape, too

    static constexpr int kSpare = 15;  // so many pixels after a row may be overwritten, since vectors have sixteen

protected:
    uint32_t* room(int count) {
        count += kSpare;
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
    bool endless() const override { return true; }
    void setColour(const Colour& colour);  // reuses the memory for rows

private:
    uint32_t colour_;
    int filled_ = 0;
};

// Linear and radial gradients. An object can be used for many gradients, to reuse its memory.
class GradientInk : public Ink {
public:
    // The colours of a ramp: from, from + change, from + 2 change ... In levels, in the order blue, green, red, alpha.
    // `from` has half a level more, since the colours will be rounded down.
    struct Mix {
        float from[4], change[4];
        uint32_t left, right;  // the colours of pixels on either side of the ramp
    };

    // toPixels: maps the shape's space to pixels.
    void setBrush(const Brush& brush, const Affine& toPixels, double alpha);

    const uint32_t* row(int x, int y, int count) override;
    bool opaque() const override { return opaque_; }
    bool endless() const override { return true; }

private:
    void makeRamp(const Brush& brush, double lengthInPixels, double alpha);
    uint32_t before() const { return ramp_.front(); }
    uint32_t after() const { return ramp_.back(); }
    void setEven(uint32_t colour);
    void fillLine(uint32_t* to, int64_t at, int count) const;
    void radialRow(uint32_t* to, int x, int y, int count);
    int firstBeyond(int64_t at, int64_t limit, int count) const;

    enum { Even, Linear, Radial } kind_ = Even;
    bool opaque_ = false;
    uint32_t even_ = 0;

    // The 2^rampBits_ colours for positions from 0 to 1. There is one more colour at each end, for positions outside.
    std::vector<uint32_t> ramp_;
    int rampBits_ = 0;
    std::vector<Brush::Stop> stops_;  // sorted by position

    // Most linear gradients have two colours. Their colours are computed for each pixel, without a ramp.
    bool isPlain_ = false;
    Mix mix_ = {};

    int64_t dx_ = 0;  // for linear gradients: the position at a pixel's centre is dx_ x + dy_ y + start_
    double dy_ = 0, start_ = 0;
    Affine toCircle_;  // for radial gradients: maps the rim to the unit circle
    std::vector<int> steps_;
};

// Paints with the pixels of an image, which has to outlive the ink. toPixels maps them to the pixels of the target.
// Only pixels inside `seen` may be requested. Outside of the image, tiled images repeat; others continue with the
// pixels at their edge. Tiled images have to be BgraPremultiplied. Other images are averaged first if they are drawn at
// less than half their size.
std::unique_ptr<Ink> imageInk(const PixelView& image, const Affine& toPixels, const LRectangle& seen, bool tiled,
                              bool smooth);

}  // namespace platform
