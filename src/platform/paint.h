// Drawing into memory and into views. [any]: one painter a thread, each on its own pixels.
//
// A large image is painted in bands: one painter for each, on a PixelView of its rows, with the band's top left as
// its origin, and the same calls. The pixels are the same as from one painter.
#pragma once

#include <memory>
#include <vector>

#include "platform/geometry.h"
#include "platform/image.h"
#include "platform/path.h"

namespace platform {

class TextLayout;

struct Brush {
    enum Kind { Solid, Linear, Radial, Pattern };
    struct Stop {
        double at;
        Colour colour;
    };

    Kind kind = Solid;
    Colour colour;

    // Gradients. Stops come in any order and number; both ends extend; two at one place make a hard edge. Linear: 0 at
    // `from`, 1 at `to`. Radial: 1 in the centre `from`, 0 on the rim of radii rx, ry.
    std::vector<Stop> stops;
    Point from, to;
    double rx = 0, ry = 0;
    bool premultiplied = false;  // mix the colours multiplied by their alpha

    // Pattern: tiles of `image`, anchored to the surface through `place`, whatever the painter's transform.
    Image image;
    Affine place;

    static Brush solid(Colour c) { return {.colour = c}; }
};

class Painter {
public:
    // Draws straight into the pixels; smooth edges, alpha 1, Over. `origin`: the point that their top left shows.
    explicit Painter(const PixelView& pixels, Point origin = {});
    ~Painter();
    Painter(const Painter&) = delete;
    Painter& operator=(const Painter&) = delete;
    bool valid() const;

    void save();  // everything below, clips included
    void restore();
    Affine transform() const;
    void setTransform(const Affine& transform);
    void concat(const Affine& transform);
    void setAlpha(double alpha);
    void setAntialias(bool on);
    void setSmooth(bool on);  // how images are scaled
    enum Blend { Over, Copy, Difference };
    void setBlend(Blend blend);

    void clip(Rect area);  // clips intersect
    void clip(const Path& path, bool winding);
    void clipOut(const Path& path);
    void beginLayer();  // what follows is drawn as one image ...
    // ... through the alpha of the mask, which is placed like a pattern but isn't repeated.
    void endLayer(double alpha, const Image* mask = nullptr, const Affine& maskPlace = {});

    void fill(Rect area, const Brush& brush);
    void fill(const Path& path, bool winding, const Brush& brush);
    void stroke(const Path& path, const Stroke& stroke, const Brush& brush);
    void clear(Rect area);
    void draw(const Image& image, Rect to, Rect from = {},
              double alpha = 1);  // from: in points of the image; empty: all
    void draw(const PixelView& pixels, Rect to, double alpha = 1);
    void draw(const TextLayout& text, Point topLeft);

    struct Impl;
    explicit Painter(std::unique_ptr<Impl> impl);  // of a view

private:
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform
