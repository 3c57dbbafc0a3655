#include <QPaintEngine>
#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <optional>
#include <utility>

#include "corelib/threads/parallel.h"
#include "platform/raster/blend.h"
#include "platform/raster/coverage.h"
#include "platform/raster/image_impl.h"
#include "platform/raster/painter_impl.h"
#include "platform/raster/path_impl.h"
#include "platform/raster/text_impl.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

constexpr double kSmallestGlyphs = 4, kLargestGlyphs = 200;  // in pixels; letters of other sizes are filled as outlines
constexpr int64_t kPixelsAlone = 200'000;                    // images that cover more pixels are drawn by all threads
constexpr double kThinLine = 2;                              // in points; thin lines are equally thin everywhere

Rect rectOf(const LRectangle& r) { return {double(r.left), double(r.top), double(r.Width()), double(r.Height())}; }

// Limits the value before the cast, which would be undefined for numbers beyond an int. Two
// limited values differ by at most 2e9, so widths still fit into an int. NaN fails the comparison
// and becomes the lower limit.
int toPixel(double value) { return value > -1e9 ? static_cast<int>(std::min(value, 1e9)) : -1'000'000'000; }

// Returns all pixels that the rectangle touches.
LRectangle touched(Rect r) {
    // Rounds outwards: sides at 1.2 and 3.1 become 1 and 4, so partly covered pixels are included.
    return {toPixel(std::floor(r.x)), toPixel(std::floor(r.y)), toPixel(std::ceil(r.right())),
            toPixel(std::ceil(r.bottom()))};
}

LRectangle nearest(Rect r) {
    return {toPixel(std::round(r.x)), toPixel(std::round(r.y)), toPixel(std::round(r.right())),
            toPixel(std::round(r.bottom()))};
}

// QRect::right() is the last column inside the rectangle, while the right side here is the one
// after it, so the width is added instead.
LRectangle pixelsOf(const QRect& r) { return {r.left(), r.top(), r.left() + r.width(), r.top() + r.height()}; }

// The comparison is exact. Mirrored transforms pass, but a quarter turn doesn't, though it keeps
// sides parallel to the pixels.
bool isUpright(const Affine& m) { return m.b == 0 && m.c == 0; }

constexpr double kRounding = 1.0 / 512;  // what computing places may add or take away, in pixels
bool isWhole(double value) { return std::abs(value - std::round(value)) < kRounding; }
// With std::round, edges computed as 2.499 and 2.5 would end at 2 and 3. Here both become 3, and
// -2.5 becomes -2, so equal edges land together wherever they are.
double toWhole(double value) { return std::floor(value + 0.5 + kRounding); }  // always the same way from the middle

// Returns the pixels that the rectangle covers, if its sides lie exactly between pixels.
std::optional<LRectangle> wholePixels(const Affine& place, Rect r) {
    // The box of a rotated rectangle may have whole sides too, so the transform must also be
    // upright before the box can stand for the shape.
    const Rect box = boxOf(place, r);
    const bool fits = isWhole(box.x) && isWhole(box.y) && isWhole(box.right()) && isWhole(box.bottom());
    return isUpright(place) && fits ? std::optional(nearest(box)) : std::nullopt;
}

// Gives 3 for a scale of 2 by 3, and 1 for a pure rotation, where the single numbers would be too
// small.
double largestScale(const Affine& m) { return std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d)); }

// A curve takes three elements, and the kind is read from the first. The place of a 'Z' isn't
// used.
void addMapped(Path& to, std::span<const Path::Element> elements, const Affine& place) {
    for (size_t i = 0; i < elements.size(); ++i) {
        const auto at = [&](size_t next) { return place.map(elements[i + next].p); };
        switch (elements[i].kind) {
            case 'M': to.moveTo(at(0)); break;
            case 'L': to.lineTo(at(0)); break;
            case 'C':
                to.curveTo(at(0), at(1), at(2));
                i += 2;
                break;
            case 'Z': to.close(); break;
        }
    }
}

Affine scaling(double by) { return {by, 0, 0, by, 0, 0}; }

// The pixels of a layer, multiplied by the alpha of a mask if there is one.
class LayerInk : public Ink {
public:
    // Keeps a reference, so the pixels must outlive the ink. They must be stored row by row for
    // exactly this area.
    LayerInk(const std::vector<uint32_t>& pixels, const LRectangle& area, Ink* mask)
        : pixels_(pixels), area_(area), mask_(mask) {}

    const uint32_t* row(int x, int y, int count) override {
        // There is no range check. Callers stay inside the area because endLayer() brings back the
        // clip from which the layer's area was made.
        const uint32_t* const from = pixels_.data() + ptrdiff_t(y - area_.top) * area_.Width() + (x - area_.left);
        // Without a mask the layer's own memory is returned, so no row is copied.
        if (!mask_) return from;
        const uint32_t* const mask = mask_->row(x, y, count);
        uint32_t* const to = room(count);
        for (int i = 0; i < count; ++i) to[i] = scaled(from[i], mask[i] >> 24);
        return to;
    }

private:
    const std::vector<uint32_t>& pixels_;
    LRectangle area_;
    Ink* mask_;
};

}  // namespace

// Painter::Impl

Painter::Impl::Impl(const PixelView& pixels, Point origin) {
    // Surface positions are whole numbers in the caller's space, and base takes up the fraction.
    // With an origin of 10.25, left is 10 and tx is -0.25, so the point 10.25 lands on the left
    // side of the first column.
    const int left = toPixel(std::floor(origin.x)), top = toPixel(std::floor(origin.y));
    base = {.tx = left - origin.x, .ty = top - origin.y};
    if (!pixels.data || pixels.width < 1 || pixels.height < 1) return;
    enter({{left, top, left + pixels.width, top + pixels.height}, pixels});
}

Painter::Impl::Impl(QPainter& painter) : native(&painter) {
    QPaintEngine* const engine = painter.paintEngine();
    // A Qt painter that isn't active has no engine. The surface then stays unset and stand stays
    // null, so the destructor leaves the Qt painter alone.
    if (!engine) return;
    base = fromQt(painter.deviceTransform());
    QPaintDevice* const device = engine->paintDevice();
    viewScale = device->devicePixelRatio();
    // The engine may paint on the buffer of a whole window while the painter's device is one
    // widget. The end of the view therefore comes from the widget, and the clip starts with the
    // size of the buffer.
    viewEnd = base.map({double(painter.device()->width()), double(painter.device()->height())});
    LRectangle clip = {0, 0, device->width(), device->height()};
    // Qt gives its clip in the painter's logical coordinates, so it is mapped to pixels first. The
    // system clip below is in pixels already.
    if (painter.hasClipping()) clip = clip.Intersected(nearest(boxOf(base, fromQt(painter.clipBoundingRect()))));
    dirty = engine->systemClip();
    if (!dirty.isEmpty()) clip = clip.Intersected(pixelsOf(dirty.boundingRect()));
    if (clip.IsEmpty()) return;

    const QImage* const image = device->devType() == QInternal::Image ? static_cast<QImage*>(device) : nullptr;
    const QImage::Format format = image ? image->format() : QImage::Format_Invalid;
    if (format == QImage::Format_ARGB32_Premultiplied || format == QImage::Format_RGB32) {
        PixelView pixels = viewOf(*image);  // writable: Qt copied shared pixels when it began to paint
        if (format == QImage::Format_RGB32) pixels.layout = PixelView::Bgrx;
        enter({{0, 0, pixels.width, pixels.height}, pixels});
        // Has to follow enter(), which sets the clip to the whole image.
        state.clip = clip;
    } else {
        // Covers just the clip, but its area keeps the device's coordinates, so base is right for
        // both kinds of surface. A new QImage has undefined contents and must be cleared.
        stand = QImage(clip.Width(), clip.Height(), QImage::Format_ARGB32_Premultiplied);
        stand.fill(0);
        enter({clip, viewOf(stand)});
    }
    // A single rectangle equals its bounding box, which is already part of the clip.
    if (dirty.rectCount() < 2) return;

    // Starts at 0, so the gaps between the rectangles stay hidden.
    const auto mask = std::make_shared<Mask>(clip);
    for (const QRect& rect : dirty) {
        const LRectangle part = clip.Intersected(pixelsOf(rect));
        if (part.IsEmpty()) continue;
        for (int y = part.top; y < part.bottom; ++y) std::fill_n(mask->at(part.left, y), part.Width(), uint8_t(255));
    }
    // Both pointers share one mask. drawGlyphs() compares them to see whether another clip has
    // been added since.
    state.mask = dirtyMask = mask;
}

// Leaves out native, stand, layers and saved states, so the destructor of a part draws nothing.
// The surface and the mask are shared: parts that run at the same time need separate rows, and the
// mask may only be read.
Painter::Impl::Impl(const Impl& whole, int top, int bottom)
    : surface(whole.surface), base(whole.base), viewScale(whole.viewScale), viewEnd(whole.viewEnd), state(whole.state) {
    state.clip.top = std::max(state.clip.top, top);
    state.clip.bottom = std::min(state.clip.bottom, bottom);
}

Painter::Impl::~Impl() {
    // The Qt painter must end before the image that it paints on. glyphTarget is declared after
    // glyphs and would otherwise be destroyed first. This also finishes the letters before stand
    // is drawn.
    glyphs.reset();
    if (stand.isNull()) return;
    const double scale = native->device()->devicePixelRatio();
    // Makes one pixel of the image one pixel of the device; otherwise Qt would enlarge it on a
    // scaled screen.
    stand.setDevicePixelRatio(scale);
    native->save();
    native->resetTransform();  // keeps the origin of a widget in its window
    const QPointF place(surface.area.left, surface.area.top);
    // The corner is known in device pixels but drawImage() takes points, so it is mapped back. At
    // a ratio of 2 and without an offset, pixel 40 becomes point 20.
    native->drawImage(native->deviceTransform().inverted().map(place), stand);
    native->restore();
}

// At a whole scale such as 2, whole points are whole pixels anyway. Painters made for plain pixels
// keep a viewScale of 1, so their edges aren't moved.
bool Painter::Impl::fitsEdges() const { return !isWhole(viewScale) && isUpright(toPixels()); }

double Painter::Impl::lineWidth(double line) const {
    const double pixels = line * toPixels().d;
    return isWhole(line) && line > 0 ? std::max(1.0, std::floor(pixels + 1e-6)) : pixels;
}

Affine Painter::Impl::toPixels(Rect shape, double line) const {
    const Affine place = toPixels();
    if (!fitsEdges()) return place;
    const double width = lineWidth(line);
    // Returns the scale and the translation for one direction. The view lies from `start` to `end`. Edges are moved if
    // they lie on whole points of the window, or whole pixels of the view.
    const auto fit = [&](double at, double length, double scale, double translation, double start, double end) {
        // These are the outer sides, so half of the line is added at each end.
        const double from = (at - line / 2) * scale + translation, to = from + (length + line) * scale;
        // The steps below need `from` to lie before `to`, which isn't so for mirrored shapes.
        if (scale <= 0) return std::pair(scale, translation);
        const auto isEdge = [&](double pixel) { return isWhole(pixel / viewScale) || isWhole(pixel - start); };
        const bool fitsFrom = isEdge(from), fitsTo = isEdge(to);
        double first = fitsFrom ? toWhole(from) : from, last = fitsTo ? toWhole(to) : to;
        // Rounding both sides would make equal lines differ. At 1.5, a line from 1 to 2 would
        // cover pixels 2 to 3, and one from 2 to 3 would cover 3 to 5. So one side is rounded and
        // the width is taken from lineWidth(), which gives 1 pixel for both.
        const bool isThin = fitsFrom && fitsTo && length + line <= kThinLine;
        if (isThin && std::abs(to - end) < 0.5) {
            first = last - lineWidth(length + line);  // leaves no gap at the edge of the view
        } else if (isThin) {
            last = first + lineWidth(length + line);
        }
        // For a shape from 1 to 4 at a scale of 1.5, the sides 1.5 and 6 become 2 and 6. The scale
        // is then 4 / 3 and the translation 2 / 3, which maps 1 to 2 and 4 to 6. A shape without
        // length gives no scale, so it is just moved.
        const double fitted = length > 0 ? (last - first - width) / length : scale;
        return std::pair(fitted, first + width / 2 - at * fitted);
    };
    const auto [a, tx] = fit(shape.x, shape.w, place.a, place.tx, base.tx, viewEnd.x);
    const auto [d, ty] = fit(shape.y, shape.h, place.d, place.ty, base.ty, viewEnd.y);
    return {a, 0, 0, d, tx, ty};
}

// Each figure is fitted by its own box. With one box for the whole path, the sides of inner
// figures could still lie within pixels.
Path Painter::Impl::inPixels(const Path& path, double line) const {
    Path result;
    const auto all = path.elements();
    for (size_t i = 0, end; i < all.size(); i = end) {
        end = i + 1;
        while (end < all.size() && all[end].kind != 'M') ++end;
        Path figure;
        // Copied unchanged, since the box is needed in points before the figure can be mapped.
        addMapped(figure, all.subspan(i, end - i), {});
        addMapped(result, figure.elements(), toPixels(figure.box(), line));
    }
    return result;
}

// From now on, everything is painted on `target`.
void Painter::Impl::enter(const Surface& target) {
    // The Qt painter belongs to the old surface; the next text opens one on the new surface. Clip
    // and mask are replaced too, so a caller that needs them again must save the state first.
    glyphs.reset();
    surface = target;
    state.clip = target.area;
    state.mask = nullptr;
}

// Expects a run inside the clip, as nothing is checked here. The mask reaches at least as far as
// the clip, because later clips can only shrink it.
void Painter::Impl::put(int x, int y, int count, const uint32_t* colours, uint8_t cover, const uint8_t* masks,
                        bool opaque) {
    if (state.mask) {
        masks = clipMasks(state.mask->at(x, y), count, cover, masks);
        // The opacity is now part of the masks and mustn't be applied a second time.
        cover = 255;
    }
    uint8_t* const to = surface.at(x, y);
    const PixelView::Layout layout = surface.pixels.layout;
    const bool direct = layout == PixelView::BgraPremultiplied || (layout == PixelView::Bgrx && state.blend == Over);
    // The direct ways treat the pixels as 32-bit words, which need an address divisible by 4.
    if (!direct || reinterpret_cast<uintptr_t>(to) % 4 != 0) {
        putConverted(to, count, colours, cover, masks);
    } else if (opaque && cover == 255 && !masks && state.blend != Difference) {
        // Opaque ink at full cover replaces what is below, so no blending is needed. Difference
        // depends on the old pixels and is left out.
        std::memcpy(to, colours, static_cast<size_t>(count) * 4);
    } else {
        blendRow(reinterpret_cast<uint32_t*>(to), colours, count, cover, masks, state.blend);
    }
}

// Multiplies clip, opacity and masks: three values of 128 give 64 and then 32. The result may be
// the clip itself or a shared buffer, which stays valid until the next call.
const uint8_t* Painter::Impl::clipMasks(const uint8_t* clip, int count, uint8_t cover, const uint8_t* masks) {
    if (!masks && cover == 255) return clip;
    if (covers.size() < static_cast<size_t>(count)) covers.resize(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) {
        const uint32_t part = masks ? divide255(uint32_t(masks[i]) * cover) : cover;
        covers[static_cast<size_t>(i)] = static_cast<uint8_t>(divide255(part * clip[i]));
    }
    return covers.data();
}

void Painter::Impl::putConverted(uint8_t* to, int count, const uint32_t* colours, uint8_t cover, const uint8_t* masks) {
    if (row.size() < static_cast<size_t>(count)) row.resize(static_cast<size_t>(count));
    const PixelView::Layout layout = surface.pixels.layout;
    const int bytes = pixelBytes(layout);
    for (int i = 0; i < count; ++i) {  // skips uncovered pixels, since converting straight colours twice loses a little
        // The inner loop stops at an uncovered pixel and the outer one steps over it. Masks of 0,
        // 9, 9, 0, 5 give the runs 1 to 2 and 4 to 4.
        const int first = i;
        while (i < count && (!masks || masks[i] > 0)) ++i;
        if (i == first) continue;
        loadRow(row.data(), to + first * bytes, i - first, layout);
        blendRow(row.data(), colours + first, i - first, cover, masks ? masks + first : nullptr, state.blend);
        storeRow(to + first * bytes, row.data(), i - first, layout);
    }
}

void Painter::Impl::fill(Outline outline, const Affine& place, bool winding, Ink& ink, double opacity) {
    // Rounds to the nearest step, so 0.5 becomes 128.
    const auto part = static_cast<uint32_t>(std::clamp(opacity, 0.0, 1.0) * 255 + 0.5);
    const Coverage::Rule rule = {winding, state.antialias, ink.endless()};
    const bool isOpaque = ink.opaque();
    // The low bits of the address and the stride are tested together. If both are divisible by 4,
    // so is the start of each row.
    const bool isAligned =
        (reinterpret_cast<uintptr_t>(surface.pixels.data) | static_cast<size_t>(surface.pixels.stride)) % 4 == 0;
    // The most direct way blends within the coverage code. Masks, other blend modes and other
    // layouts need put(), which handles them run by run.
    if (!state.mask && state.blend == Over && surface.pixels.layout == PixelView::BgraPremultiplied && isAligned) {
        Coverage::ofThisThread().blend(
            outline, place, state.clip, rule, {static_cast<uint8_t>(part), isOpaque},
            [&](int x, int y) { return reinterpret_cast<uint32_t*>(surface.at(x, y)); },
            [&](int x, int y, int count) { return ink.row(x, y, count); });
        return;
    }
    const auto putRow = [&](int y, std::span<const Coverage::Run> runs) {
        // Gets the colours of a row at once, since most shapes have one long run between two short ones.
        const int left = runs.front().x, right = runs.back().x + runs.back().length;
        const uint32_t* const colours = ink.row(left, y, right - left);
        for (const Coverage::Run& run : runs) {
            // A run with its own covers has them multiplied later, so it gets the plain opacity.
            // Otherwise its single cover is included here: 128 of 128 gives 64.
            const uint32_t cover = run.covers ? part : divide255(run.cover * part);
            put(run.x, y, run.length, colours + (run.x - left), static_cast<uint8_t>(cover), run.covers, isOpaque);
        }
    };
    Coverage::ofThisThread().eachRow(outline, place, state.clip, rule, putRow);
}

// Each pixel lies wholly inside, so no coverage is computed and antialiasing makes no difference.
void Painter::Impl::fill(const LRectangle& pixels, Ink& ink, double opacity) {
    const auto part = static_cast<uint8_t>(std::clamp(opacity, 0.0, 1.0) * 255 + 0.5);
    const LRectangle seen = state.clip.Intersected(pixels);
    for (int y = seen.top; part > 0 && seen.Width() > 0 && y < seen.bottom; ++y)
        put(seen.left, y, seen.Width(), ink.row(seen.left, y, seen.Width()), part, nullptr, ink.opaque());
}

// Calls `fill` with the brush's ink and an opacity.
template <class Fill>
void Painter::Impl::withInk(const Brush& brush, Fill&& fill) {
    // Solid colours and gradients already contain the painter's alpha and are filled with an
    // opacity of 1. A pattern is not changed, so its alpha is passed on instead; using both would
    // apply it twice. The solid and gradient inks are members that the next call overwrites.
    switch (brush.kind) {
        case Brush::Solid: {
            Colour colour = brush.colour;
            colour.a *= static_cast<float>(state.alpha);
            solid.setColour(colour);
            fill(solid, 1);
            break;
        }
        case Brush::Linear:
        case Brush::Radial:
            gradient.setBrush(brush, toPixels(), state.alpha);
            fill(gradient, 1);
            break;
        case Brush::Pattern: {
            if (!brush.image) return;
            // Leaves out the painter's transform, so a pattern stays in place while shapes move
            // over it.
            const Affine place = brush.place * base;
            const Image::Impl::Size& size = brush.image.impl()->at(largestScale(place));
            // The image may be stored at another scale, so its pixels are first brought back to
            // points: at a scale of 2, pixel 10 is point 5.
            fill(*imageInk(viewOf(size.pixels), scaling(1 / size.scale) * place, state.clip, true, state.smooth),
                 state.alpha);
            break;
        }
    }
}

void Painter::Impl::fill(Outline outline, bool winding, const Brush& brush) {
    withInk(brush, [&](Ink& ink, double opacity) { fill(outline, toPixels(), winding, ink, opacity); });
}

void Painter::Impl::fillInPixels(const Path& path, bool winding, const Brush& brush) {
    // The path has been mapped already, hence the identity. The brush still uses the painter's
    // transform.
    withInk(brush, [&](Ink& ink, double opacity) { fill(path, {}, winding, ink, opacity); });
}

void Painter::Impl::fill(Rect area, const Brush& brush) {
    // Fitted sides often lie between pixels, so most upright rectangles at such scales can skip
    // the outline.
    if (const auto pixels = wholePixels(toPixels(area), area)) {
        withInk(brush, [&](Ink& ink, double opacity) { fill(*pixels, ink, opacity); });
    } else {
        fill(rectangleOutline(area), true, brush);
    }
}

void Painter::Impl::clipTo(const Path& shape, bool winding, bool outside) {
    const Path path = fitsEdges() ? inPixels(shape) : shape;
    const Affine place = fitsEdges() ? Affine() : toPixels();
    // Outside a shape that is cut out everything stays visible, so the clip can't shrink then.
    if (!outside) state.clip = state.clip.Intersected(touched(boxOf(place, path.box())));
    if (state.clip.IsEmpty()) return;
    // A new mask is made because saved states may share the old one. Pixels that no run reaches
    // stay at 0.
    const auto mask = std::make_shared<Mask>(state.clip);
    const auto setRow = [&](int y, std::span<const Coverage::Run> runs) {
        for (const Coverage::Run& run : runs) {
            if (run.covers) {
                std::copy_n(run.covers, run.length, mask->at(run.x, y));
            } else {
                std::fill_n(mask->at(run.x, y), run.length, run.cover);
            }
        }
    };
    Coverage::ofThisThread().eachRow(path.elements(), place, state.clip, {winding, state.antialias}, setRow);
    // Turns each value v into 255 - v. This has to come before the old mask is multiplied in, or
    // pixels hidden by earlier clips would appear again.
    if (outside) std::ranges::transform(mask->cover, mask->cover.begin(), std::bit_not<uint8_t>());
    for (int y = state.clip.top; state.mask && y < state.clip.bottom; ++y) {
        uint8_t* const to = mask->at(state.clip.left, y);
        const uint8_t* const old = std::as_const(*state.mask).at(state.clip.left, y);
        for (int x = 0; x < state.clip.Width(); ++x) to[x] = static_cast<uint8_t>(divide255(uint32_t(to[x]) * old[x]));
    }
    state.mask = mask;
}

void Painter::Impl::restore() {
    // Surplus calls are ignored. Inside a layer the limit is the state that beginLayer() saved,
    // whose clip belongs to the surface below.
    if (saved.size() <= (layers.empty() ? 0 : layers.back().saved)) return;
    state = std::move(saved.back());
    saved.pop_back();
}

void Painter::Impl::beginLayer() {
    save();
    // The sides of an empty clip may be in reverse order, and a negative width would become a huge
    // size.
    const LRectangle area = state.clip.IsEmpty() ? LRectangle() : state.clip;
    Layer layer{surface, {}, saved.size()};
    // New elements are 0, so the layer starts transparent.
    layer.pixels.resize(static_cast<size_t>(area.Width()) * static_cast<size_t>(area.Height()));
    enter(
        {area,
         {reinterpret_cast<uint8_t*>(layer.pixels.data()), area.Width(), area.Height(), area.Width() * ptrdiff_t(4)}});
    // Moving a vector keeps its memory, so the surface's pointer into the pixels stays valid, also
    // when the list of layers grows.
    layers.push_back(std::move(layer));
    // Alpha and blend mode apply once to the finished layer, when endLayer() has restored them.
    state.alpha = 1;
    state.blend = Over;
}

void Painter::Impl::endLayer(double alpha, const Image* mask, const Affine& maskPlace) {
    if (layers.empty()) return;
    // Moved into a local variable, since the ink below reads the pixels after the layer has left
    // the list.
    const Layer layer = std::move(layers.back());
    const LRectangle area = surface.area;
    layers.pop_back();
    // The order matters. The area is read before the surface changes, and the layer is removed
    // first, as restore() would otherwise refuse to take its own state. enter() resets clip and
    // mask, so restore() has to follow it.
    enter(layer.below);
    // Drops states that were saved within the layer and not restored.
    saved.resize(layer.saved);
    restore();
    if (!mask) {
        LayerInk ink(layer.pixels, area, nullptr);
        fill(rectangleOutline(rectOf(area)), {}, true, ink, alpha * state.alpha);
    } else if (*mask) {
        const Affine place = maskPlace * base;
        const Image::Impl::Size& size = mask->impl()->at(largestScale(place));
        const auto seen = imageInk(viewOf(size.pixels), scaling(1 / size.scale) * place, area, false, state.smooth);
        LayerInk ink(layer.pixels, area, seen.get());
        fill(rectangleOutline({0, 0, mask->size().w, mask->size().h}), place, true, ink, alpha * state.alpha);
    }
}

// `place` maps the pixels to the painter's space; `to` is the area that they cover there.
void Painter::Impl::drawPixels(const PixelView& pixels, const Affine& place, Rect to, double alpha) {
    Affine fitted = toPixels(to), toSurface = place * fitted;
    // Compares whole sizes: 100 pixels at a scale of 0.996 are off by 0.4 and pass, at 0.98 they
    // are off by 2.
    const auto isNearly = [](double size, double scale) { return std::abs(size * scale - size) < 1; };
    if (fitsEdges() && isNearly(pixels.width, toSurface.a) && isNearly(pixels.height, toSurface.d)) {
        // The image was made for this screen, so its pixels are shown as they are.
        toSurface = {.tx = toWhole(toSurface.tx), .ty = toWhole(toSurface.ty)};
        // The outline must move with the pixels, so its transform is derived from theirs: back to
        // the image, then to the surface.
        fitted = place.inverse() * toSurface;
    }
    const LRectangle covered = state.clip.Intersected(touched(boxOf(fitted, to)));
    if (covered.IsEmpty()) return;
    const auto draw = [&](Impl& part) {
        const auto ink = imageInk(pixels, toSurface, covered.Intersected(part.state.clip), false, state.smooth);
        part.fill(rectangleOutline(to), fitted, true, *ink, alpha * state.alpha);
    };
    // Widened first, since the product may exceed an int.
    if (int64_t(covered.Width()) * covered.Height() > kPixelsAlone) {
        ParallelRows(covered.Height(), [&](int first, int last) {
            // Each thread gets its own part, because put() uses buffers of its object. Rows are
            // counted from the top of the covered area.
            Impl part(*this, covered.top + first, covered.top + last);
            draw(part);
        });
    } else {
        draw(*this);
    }
}

// Draws the text with its top left corner at 0.
void Painter::Impl::drawGlyphs(const LaidText& text, Colour colour) {
    const Affine place = toPixels();
    if (text.runs.empty() || state.clip.IsEmpty()) return;
    // Qt can't draw letters through a mask, so they are drawn into a layer first. This makes them a little bolder. If
    // the mask only has the rectangles that Qt wants repainted, a clip of Qt's painter is enough; with a layer,
    // repainted text would look different from the rest.
    const bool inDirty = state.mask && state.mask == dirtyMask;
    // The layer has no mask and blends with Over, so the inner call takes the direct way below.
    // The alpha is applied once, by endLayer().
    if ((state.mask && !inDirty) || state.blend != Over) {
        const double margin = text.unit * kLayoutSize;  // letters may extend beyond their line
        save();
        // Keeps the layer as small as the text. The surrounding save and restore undo this for
        // later calls.
        state.clip = state.clip.Intersected(touched(boxOf(
            place, {-margin, text.lines.front().top - margin, text.width + 2 * margin, text.used.h + 2 * margin})));
        beginLayer();
        drawGlyphs(text, colour);
        endLayer(1, nullptr, {});
        restore();
        return;
    }
    if (!glyphs) {
        glyphTarget = toQt(surface.pixels);
        glyphs = std::make_unique<QPainter>(&glyphTarget);
    }
    const LRectangle& clip = state.clip;
    // Qt counts from the corner of the surface, so its position is subtracted. This replaces the
    // clip of the previous text, and the region below narrows it further.
    glyphs->setClipRect(clip.left - surface.area.left, clip.top - surface.area.top, clip.Width(), clip.Height());
    if (inDirty) glyphs->setClipRegion(dirty.translated(-surface.area.left, -surface.area.top), Qt::IntersectClip);
    colour.a *= static_cast<float>(state.alpha);
    glyphs->setPen(toQt(colour));
    // One scale serves both directions, since draw() comes here just for upright transforms with
    // equal scales.
    const double scale = place.a * text.unit;
    for (QGlyphRun run : text.runs) {
        QList<QPointF> positions = run.positions();
        for (QPointF& p : positions) {  // baselines are placed between two pixels, so that letters are sharp
            p = {p.x() * scale + place.tx - surface.area.left,
                 std::floor(p.y() * scale + place.ty + 0.5) - surface.area.top};
        }
        run.setRawFont(atSize(run.rawFont(), scale * run.rawFont().pixelSize()));
        run.setPositions(positions);
        glyphs->drawGlyphRun({}, run);
    }
}

// Painter

Painter::Painter(const PixelView& pixels, Point origin) : Painter(std::make_unique<Impl>(pixels, origin)) {}
Painter::Painter(std::unique_ptr<Impl> impl) : impl_(std::move(impl)) {}
Painter::~Painter() = default;

bool Painter::valid() const { return impl_->surface.pixels.data; }

void Painter::save() { impl_->save(); }
void Painter::restore() { impl_->restore(); }
Affine Painter::transform() const { return impl_->state.transform; }
void Painter::setTransform(const Affine& transform) { impl_->state.transform = transform; }
// The new transform is applied first. After a scale of 2, adding a translation of 10 moves things
// by 20.
void Painter::concat(const Affine& transform) { impl_->state.transform = transform * impl_->state.transform; }
void Painter::setAlpha(double alpha) { impl_->state.alpha = std::clamp(alpha, 0.0, 1.0); }
void Painter::setAntialias(bool on) { impl_->state.antialias = on; }
void Painter::setSmooth(bool on) { impl_->state.smooth = on; }
void Painter::setBlend(Blend blend) { impl_->state.blend = blend; }

void Painter::clip(Rect area) {
    // Sides between pixels need no mask, which keeps later fills on their faster ways.
    if (const auto pixels = wholePixels(impl_->toPixels(area), area)) {
        impl_->state.clip = impl_->state.clip.Intersected(*pixels);
    } else {
        Path path;
        path.addRect(area);
        clip(path, true);
    }
}
void Painter::clip(const Path& path, bool winding) { impl_->clipTo(path, winding, false); }
void Painter::clipOut(const Path& path) { impl_->clipTo(path, true, true); }

void Painter::beginLayer() { impl_->beginLayer(); }
void Painter::endLayer(double alpha, const Image* mask, const Affine& maskPlace) {
    impl_->endLayer(alpha, mask, maskPlace);
}

void Painter::fill(Rect area, const Brush& brush) { impl_->fill(area, brush); }
void Painter::fill(const Path& path, bool winding, const Brush& brush) {
    if (!impl_->fitsEdges()) return impl_->fill(path, winding, brush);
    impl_->fillInPixels(impl_->inPixels(path), winding, brush);
}

void Painter::stroke(const Path& path, const Stroke& stroke, const Brush& brush) {
    if (impl_->fitsEdges() && stroke.width > 0) {
        Stroke inPixels = stroke;
        // The path is mapped before it is stroked, so that the line gets a whole width: 1 point at
        // 1.5 becomes 1 pixel. Dashes and phase must then be in pixels too.
        inPixels.width = impl_->lineWidth(stroke.width);
        for (double& length : inPixels.dash) length *= impl_->toPixels().d;
        inPixels.phase *= impl_->toPixels().d;
        return impl_->fillInPixels(strokedPath(impl_->inPixels(path, stroke.width), inPixels, 1), true, brush);
    }
    const SimpleStroke simple(path.elements(), stroke);
    if (simple.count > 0) {
        impl_->fill(simple.outline(), true, brush);
    } else {
        fill(strokedPath(path, stroke, largestScale(impl_->toPixels())), true, brush);
    }
}

void Painter::clear(Rect area) {
    // Copy replaces pixels instead of painting over them. The painter's alpha isn't used, but clip
    // and mask still hold.
    const Blend blend = std::exchange(impl_->state.blend, Copy);
    SolidInk nothing;
    impl_->fill(rectangleOutline(area), impl_->toPixels(area), true, nothing);
    impl_->state.blend = blend;
}

void Painter::draw(const Image& image, Rect to, Rect from, double alpha) {
    // A size of 0 would give a transform without an inverse. Negative sizes mirror the image.
    if (!image || to.w == 0 || to.h == 0) return;
    if (from.empty()) from = {0, 0, image.size().w, image.size().h};
    const double sx = to.w / from.w, sy = to.h / from.h;
    const Image::Impl::Size& size = image.impl()->at(largestScale(Affine{sx, 0, 0, sy, 0, 0} * impl_->toPixels()));

    // Pixels outside `from` mustn't be mixed into those at its edges.
    const double s = size.scale;
    const LRectangle part = touched({from.x * s, from.y * s, from.w * s, from.h * s})
                                .Intersected({0, 0, size.pixels.width(), size.pixels.height()});
    PixelView pixels = viewOf(size.pixels);
    // Moves the start of the view to the part, at 4 bytes a pixel; nothing is copied.
    pixels.data += part.top * pixels.stride + part.left * 4;
    pixels.width = part.Width();
    pixels.height = part.Height();
    // The part was rounded outwards, so it may begin before `from`. With `from` at 10.25 and a
    // scale of 2, it begins at pixel 20, which is point 10, and is placed a quarter point further
    // left. The outline of `to` cuts off the excess.
    impl_->drawPixels(pixels,
                      {sx / s, 0, 0, sy / s, to.x + (part.left / s - from.x) * sx, to.y + (part.top / s - from.y) * sy},
                      to, alpha);
}

void Painter::draw(const PixelView& pixels, Rect to, double alpha) {
    if (!pixels.data || to.w == 0 || to.h == 0) return;
    impl_->drawPixels(pixels, {to.w / pixels.width, 0, 0, to.h / pixels.height, to.x, to.y}, to, alpha);
}

#ifdef PLATFORM_DRIVER
void Painter::Impl::tellReader(const LaidText& text) const {
    if (!reader || text.lines.empty()) return;
    const auto byX = [](Point a, Point b) { return a.x < b.x; };
    const double left = std::ranges::min_element(text.starts, byX)->x;
    const Rect place = boxOf(toPixels(), {left, text.lines.front().top, text.used.w, text.used.h});
    // A text counts as painted if the pixel at its centre is inside the clip; the mask isn't
    // considered.
    const int x = toPixel(place.x + place.w / 2), y = toPixel(place.y + place.h / 2);
    if (!state.clip.Intersected({x, y, x + 1, y + 1}).IsEmpty()) (*reader)(text.shown.text, place);
}
#endif

void Painter::draw(const TextLayout& text, Point topLeft) {
    LaidText& laid = *text.impl().laid;
    const Colour colour = text.impl().colour;
    const Affine kept = transform();
    concat({.tx = topLeft.x, .ty = topLeft.y});
#ifdef PLATFORM_DRIVER
    impl_->tellReader(laid);
#endif
    const Affine place = impl_->toPixels();
    const double pixels = place.a * laid.unit * kLayoutSize;
    // Other transforms are filled as outlines. A mirrored text has a negative size and fails the
    // lower limit.
    const bool plain = isUpright(place) && place.a == place.d && pixels >= kSmallestGlyphs && pixels <= kLargestGlyphs;
    const bool outlined = text.impl().outlinePercent > 0;

    if (outlined || !plain) {
        // The outline begins at the first line's start, so it is moved there. The stroke below
        // relies on this as well, as outlined text takes this branch.
        if (!laid.starts.empty()) concat({.tx = laid.starts[0].x, .ty = laid.starts[0].y});
        impl_->fill(laid.outline(), true, Brush::solid(colour));
        for (const auto& [image, area] : laid.pictures(0, kTextEnd)) draw(image, area, {}, colour.a);
    } else {
        impl_->drawGlyphs(laid, colour);
        for (Rect line : laid.decorations) {  // sides are placed between pixels, otherwise thin lines would be grey
            const double top = std::round(line.y * place.d + place.ty);
            line.y = (top - place.ty) / place.d;
            // Back in points for fill(): a height of 1 at a scale of 1.5 is rounded to 2 pixels,
            // which are 1.33 points.
            line.h = std::max(1.0, std::round(line.h * place.d)) / place.d;
            fill(line, Brush::solid(colour));
        }
    }
    if (outlined) {
        const double width = text.impl().outlinePercent / 100 * laid.unit * kLayoutSize;
        // Comes after the fill, so the inner half of the line covers the edges of the letters.
        stroke(laid.outline(), {.width = width, .join = Stroke::RoundJoin}, Brush::solid(text.impl().outline));
    }
    setTransform(kept);
}

}  // namespace platform
