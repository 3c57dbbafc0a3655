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
    virtual bool opaque() const { return false; }   // every colour is
    virtual bool endless() const { return false; }  // has colours beside the shape as well

    static constexpr int kSpare = 7;  // pixels behind a row, into which vectors of eight may write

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
    void setColour(const Colour& colour);  // keeps the memory of its rows

private:
    uint32_t colour_;
    int filled_ = 0;
};

// Of linear and radial gradients. Keeps the memory of the last one for the next.
class GradientInk : public Ink {
public:
    // The colours of a ramp: from, from + change, from + 2 change ... in 1/256 levels of blue, red, green and alpha.
    struct Mix {
        uint16_t from[4], change[4];
        uint32_t before, after;  // colours beside it
    };

    // toPixels: from the shape's space to the pixels.
    void setBrush(const Brush& brush, const Affine& toPixels, double alpha);

    const uint32_t* row(int x, int y, int count) override;
    bool opaque() const override { return opaque_; }
    bool endless() const override { return true; }

private:
    void makeRamp(const Brush& brush, double lengthInPixels, double alpha);
    uint32_t before() const { return ramp_.front(); }
    uint32_t after() const { return ramp_.back(); }
    void setEven(uint32_t colour);
    const uint32_t* sharedRow(int x, int y, int count);
    void fillLine(uint32_t* to, int64_t at, int count) const;
    void fillInside(uint32_t* to, int64_t at, int count) const;
    void radialRow(uint32_t* to, int x, int y, int count);
    int firstBeyond(int64_t at, int64_t limit, int count) const;

    enum { Even, Linear, Radial } kind_ = Even;
    bool opaque_ = false;
    uint32_t even_ = 0;

    // The colours from 0 to 1, in a power of two of steps, and one more on each side for what lies outside.
    std::vector<uint32_t> ramp_;
    int rampBits_ = 0;
    std::vector<Brush::Stop> stops_;  // in order
    float steepest_ = 0;              // how many levels a channel changes from 0 to 1 at most, at that pace

    // Most linear ones lead from one colour to another. These need no ramp: its colours are mixed where they are
    // wanted.
    bool isPlain_ = false;
    Mix mix_ = {};

    int64_t dx_ = 0;  // linear: the part at a pixel's centre is dx x + dy y + start
    double dy_ = 0, start_ = 0;
    // Of gentle gradients, where the colours of two neighbours, and two steps of the ramp, differ by less than half a
    // level: all rows are parts of this line, which goes from one end of the ramp to the other, with a margin on both
    // sides.
    bool isGentle_ = false;
    std::vector<uint32_t> line_;
    int lineLength_ = 0, margin_ = 0;
    Affine toCircle_;  // radial: the rim is the circle of radius 1 around 0
    std::vector<int> steps_;
};

// Of a picture that outlives the ink. toPixels: from its own pixels to the target's, of which only those in `seen` will
// be asked for. Beyond its sides it starts again when tiled, else its last pixels go on. A tiled one is
// BgraPremultiplied; others, drawn at under half their size, are averaged first.
std::unique_ptr<Ink> pictureInk(const PixelView& picture, const Affine& toPixels, const LRectangle& seen, bool tiled,
                                bool smooth);

}  // namespace platform
