// A painter's inside. Shapes and pictures are painted by our own code, in any number of threads; Qt draws glyphs.
//
// For those who make painters, views:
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
    // The way `native` stands now becomes the painter's own space: the transform is the identity there, and the clip
    // never grows beyond this one. `native` outlives the painter and isn't used meanwhile.
    explicit Impl(QPainter& native);
    Impl(const PixelView& pixels, Point origin);
    Impl(const Impl& whole, int top, int bottom);  // for some of its rows, in another thread
    ~Impl();

    // Pixels and the place that they take among all pixels of the picture or window.
    struct Surface {
        LRectangle area;
        PixelView pixels;

        uint8_t* at(int x, int y) const {
            return pixels.data + (y - area.top) * pixels.stride + (x - area.left) * pixelBytes(pixels.layout);
        }
    };

    // How much of each pixel a clip lets through.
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
        std::shared_ptr<const Mask> mask;  // null: all of the clip
    };

    struct Layer {
        Surface below;
        std::vector<uint32_t> pixels;
        size_t saved;  // how many states were when it began, its own included
    };

    Affine toPixels() const { return base * state.transform; }

    void enter(const Surface& target);
    void save() { saved.push_back(state); }
    void restore();
    void beginLayer();
    void endLayer(double alpha, const Image* mask, const Affine& maskPlace);

    void fill(Outline outline, const Affine& toPixels, bool winding, Ink& ink, double opacity = 1);
    void fill(const LRectangle& pixels, Ink& ink, double opacity);
    void fill(Outline outline, bool winding, const Brush& brush);
    void fill(Rect area, const Brush& brush);
    template <class Fill>
    void withInk(const Brush& brush, Fill&& fill);
    // covers: one more factor for each pixel, or null.
    void put(int x, int y, int count, const uint32_t* colours, uint8_t cover, const uint8_t* covers, bool opaque);
    const uint8_t* clipMasks(const uint8_t* clip, int count, uint8_t cover, const uint8_t* masks);
    void putConverted(uint8_t* to, int count, const uint32_t* colours, uint8_t cover, const uint8_t* masks);
    void clipTo(const Path& path, bool winding, bool outside);
    void drawPicture(const PixelView& pixels, const Affine& place, Rect to, double alpha);
    void drawGlyphs(const LaidText& text, Colour colour);

#ifdef PLATFORM_DRIVER
    // Tests read what this thread writes, and where: in pixels of the surface. Null: nobody reads.
    using Reader = std::function<void(const QString& text, Rect place)>;
    static inline thread_local const Reader* reader = nullptr;
    void tellReader(const LaidText& text) const;
#endif

    QPainter* native = nullptr;
    QImage stand;   // where `native` gives no access to its pixels: painted here, drawn at the end
    QRegion dirty;  // more than one rectangle that Qt wants painted anew, and the mask of them
    std::shared_ptr<const Mask> dirtyMask;
    Surface surface;
    Affine base;  // from the painter's space to the pixels
    State state;
    std::vector<State> saved;
    std::vector<Layer> layers;
    SolidInk solid;
    GradientInk gradient;
    std::vector<uint32_t> row;
    std::vector<uint8_t> covers;
    std::unique_ptr<QPainter> glyphs;  // on the surface; made for the first text
    QImage glyphTarget;
};

}  // namespace platform
