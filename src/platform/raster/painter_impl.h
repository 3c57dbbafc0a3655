// The inside of a painter. Shapes and images are painted by our own code, on any thread; Qt draws glyphs.
//
// Views make painters like this:
//
//   void paintEvent(QPaintEvent*) {
//       QPainter native(this);
//       Painter painter(std::make_unique<Painter::Impl>(native));
//       ...
//   }
#pragma once

#include <QImage>
#include <QPainter>
#include <QRegion>
#include <functional>
#include <memory>
#include <vector>

#include "corelib/base/geometry.h"
#include "platform/paint.h"
#include "platform/raster/blend.h"
#include "platform/raster/ink.h"
#include "platform/raster/path_impl.h"

namespace platform {

class LaidText;

struct Painter::Impl {
    // Starts with the transform and clip of `native`. For users of the painter, this transform is the identity, and the
    // clip can only become smaller. `native` has to outlive this object, and can't be used while it exists.
    explicit Impl(QPainter& native);
    Impl(const PixelView& pixels, Point origin);
    Impl(const Impl& whole, int top, int bottom);  // paints only some rows of `whole`, on another thread
    ~Impl();

    // Pixels, and their place in the whole image or window.
    struct Surface {
        LRectangle area;
        PixelView pixels;

        uint8_t* at(int x, int y) const {
            return pixels.data + (y - area.top) * pixels.stride + (x - area.left) * pixelBytes(pixels.layout);
        }
    };

    // How much of each pixel a clip leaves visible.
    struct Mask {
        explicit Mask(const LRectangle& pixels, uint8_t all = 0)
            : area(pixels), cover(size_t(pixels.Width()) * size_t(pixels.Height()), all) {}

        uint8_t* at(int x, int y) {
            return cover.data() + size_t(y - area.top) * size_t(area.Width()) + (x - area.left);
        }
        const uint8_t* at(int x, int y) const { return const_cast<Mask*>(this)->at(x, y); }

        LRectangle area;
        std::vector<uint8_t> cover;
    };

    struct State {
        Affine transform;
        double alpha = 1;
        bool antialias = true, smooth = true;
        Blend blend = Over;
        LRectangle clip;
        std::shared_ptr<const Mask> mask;  // null if everything inside `clip` is visible
    };

    struct Layer {
        Surface below;
        std::vector<uint32_t> pixels;
        size_t saved;  // the number of saved states when the layer began, including its own
    };

    Affine toPixels() const { return state.transform * base; }
    // At a scale such as 1.5, an edge on a whole point may lie in the middle of a pixel, where it would be blurred.
    // These move such edges between two pixels. `line` is the width of a line around the shape, in points.
    bool fitsEdges() const;
    double lineWidth(double line) const;  // in pixels
    Affine toPixels(Rect shape, double line = 0) const;
    Path inPixels(const Path& path, double line = 0) const;  // moves each figure of the path

    void enter(const Surface& target);
    void save() { saved.push_back(state); }
    void restore();
    void beginLayer();
    void endLayer(double alpha, const Image* mask, const Affine& maskPlace);

    void fill(Outline outline, const Affine& toPixels, bool winding, Ink& ink, double opacity = 1);
    void fill(const LRectangle& pixels, Ink& ink, double opacity);
    void fill(Outline outline, bool winding, const Brush& brush);
    void fillInPixels(const Path& path, bool winding, const Brush& brush);
    void fill(Rect area, const Brush& brush);
    template <class Fill>
    void withInk(const Brush& brush, Fill&& fill);
    // cover: the opacity, up to 255. covers: another opacity for each pixel, or null.
    void put(int x, int y, int count, const uint32_t* colours, uint8_t cover, const uint8_t* covers, bool opaque);
    const uint8_t* clipMasks(const uint8_t* clip, int count, uint8_t cover, const uint8_t* masks);
    void putConverted(uint8_t* to, int count, const uint32_t* colours, uint8_t cover, const uint8_t* masks);
    void clipTo(const Path& path, bool winding, bool outside);
    void drawPixels(const PixelView& pixels, const Affine& place, Rect to, double alpha);
    void drawGlyphs(const LaidText& text, Colour colour);

#ifdef PLATFORM_DRIVER
    // Called with each text that this thread paints, and its place in pixels of the surface. Only for tests; may be
    // null.
    using Reader = std::function<void(const QString& text, Rect place)>;
    static inline thread_local const Reader* reader = nullptr;
    void tellReader(const LaidText& text) const;
#endif

    QPainter* native = nullptr;
    QImage stand;   // used if the pixels of `native` aren't accessible; drawn to `native` at the end
    QRegion dirty;  // the area that Qt wants repainted; dirtyMask is its mask if it has several rectangles
    std::shared_ptr<const Mask> dirtyMask;
    Surface surface;
    Affine base;           // maps the painter's space to pixels
    double viewScale = 1;  // the pixels of a point in the view that is painted
    Point viewEnd;         // its lower right corner, in pixels
    State state;
    std::vector<State> saved;
    std::vector<Layer> layers;
    SolidInk solid;
    GradientInk gradient;
    std::vector<uint32_t> row;
    std::vector<uint8_t> covers;
    std::unique_ptr<QPainter> glyphs;  // Qt's painter for letters on the surface, made for the first text
    QImage glyphTarget;
};

}  // namespace platform
