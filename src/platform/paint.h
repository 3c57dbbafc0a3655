// Drawing into memory and into views. Callable from any thread, but use each painter on one thread only, and never two
// painters on the same pixels.
//
// A large image can be painted in bands, on several threads. Give each band a painter with a PixelView of its rows, and
// with the band's top left as `origin`. Then make the same calls on all of them. The pixels are the same as from a
// single painter.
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

    // For gradients. Stops can come in any order. Colours continue beyond the first and the last stop; two stops at the
    // same position make a hard edge. A linear gradient has position 0 at `from` and 1 at `to`. A radial one has
    // position 1 in its centre, `from`, and 0 on the ellipse with the radii rx and ry.
    std::vector<Stop> stops;
    Point from, to;
    double rx = 0, ry = 0;
    bool premultiplied = false;  // if true, colours are premultiplied before they are mixed

    // For patterns: `image` is repeated in all directions.
    Image image;
    // Maps a pattern to the surface; the painter's transform has no effect on it. Maps a gradient to the coordinates of
    // what is painted, for example to turn an ellipse.
    Affine place;

    static Brush solid(Colour c) { return {.colour = c}; }
};

class Painter {
public:
    // Draws directly into the pixels; `origin` is the point at their top left. At first, edges are smooth, alpha is 1
    // and the blend mode is Over.
    explicit Painter(const PixelView& pixels, Point origin = {});
    ~Painter();
    Painter(const Painter&) = delete;
    Painter& operator=(const Painter&) = delete;
    bool valid() const;

    void save();  // saves all settings below, including clips
    void restore();
    Affine transform() const;
    void setTransform(const Affine& transform);
    void concat(const Affine& transform);
    void setAlpha(double alpha);
    void setAntialias(bool on);
    void setSmooth(bool on);  // if true, scaled images are interpolated
    enum Blend { Over, Copy, Difference };
    void setBlend(Blend blend);

    void clip(Rect area);  // only what lies inside all clips is drawn
    void clip(const Path& path, bool winding);
    void clipOut(const Path& path);
    void beginLayer();  // everything up to endLayer is drawn as one image
    // Draws the layer with this opacity and, if there is a mask, through its alpha. `maskPlace` maps the mask to the
    // surface, as `place` does for patterns, but the mask isn't repeated.
    void endLayer(double alpha, const Image* mask = nullptr, const Affine& maskPlace = {});

    void fill(Rect area, const Brush& brush);
    void fill(const Path& path, bool winding, const Brush& brush);
    void stroke(const Path& path, const Stroke& stroke, const Brush& brush);
    void clear(Rect area);
    void draw(const Image& image, Rect to, Rect from = {},
              double alpha = 1);  // `from` is in points of the image; if empty, the whole image is drawn
    void draw(const PixelView& pixels, Rect to, double alpha = 1);
    void draw(const TextLayout& text, Point topLeft);

    struct Impl;
    explicit Painter(std::unique_ptr<Impl> impl);  // for the painters of views

private:
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform
