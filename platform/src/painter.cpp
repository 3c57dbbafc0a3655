/*
 * Carries out the painter's calls on a QPainter that is either borrowed from a view or made here
 * over an image in memory. Both kinds keep a base transform, and transform and setTransform
 * convert through it, so callers see the identity at the start. Fills, strokes and text all end at
 * the same target.
 */
#include "platform/src/image_impl.h"
#include "platform/src/painter_impl.h"
#include "platform/src/path_impl.h"
#include "platform/src/qt_types.h"
#include "platform/src/text_impl.h"

namespace platform {

Painter::Impl::Impl(QPainter& native) : target(&native), base(native.worldTransform()) {
    native.save();
    native.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
}

// The point `origin` lands on the top left pixel. A null image leaves target null, so valid() has
// to be asked before anything is painted.
Painter::Impl::Impl(const PixelView& pixels, Point origin)
    : memory(toQt(pixels)), base(QTransform::fromTranslate(-origin.x, -origin.y)) {
    if (memory.isNull()) return;
    own = std::make_unique<QPainter>(&memory);
    target = own.get();
    target->setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    target->setWorldTransform(base);
}

Painter::Impl::~Impl() {
    // Pairs with the save in the constructor for a borrowed painter; our own simply ends with its
    // unique_ptr, before the image it paints on.
    if (target && !own) target->restore();
}

Painter::Painter(const PixelView& pixels, Point origin) : Painter(std::make_unique<Impl>(pixels, origin)) {}
Painter::Painter(std::unique_ptr<Impl> impl) : impl_(std::move(impl)) {}
Painter::~Painter() = default;

bool Painter::valid() const { return impl_->target && impl_->target->isActive(); }

void Painter::save() { impl_->target->save(); }
void Painter::restore() { impl_->target->restore(); }

// Qt applies the left matrix first, so the inverse on the right takes the base off again.
Affine Painter::transform() const { return fromQt(impl_->target->worldTransform() * impl_->base.inverted()); }
void Painter::setTransform(const Affine& transform) { impl_->target->setWorldTransform(toQt(transform) * impl_->base); }
void Painter::concat(const Affine& transform) { impl_->target->setWorldTransform(toQt(transform), true); }

void Painter::fill(Rect area, const Brush& brush) { impl_->target->fillRect(toQt(area), toQt(brush.colour)); }

void Painter::fill(const Path& path, bool winding, const Brush& brush) {
    impl_->target->fillPath(toQt(path, winding), toQt(brush.colour));
}

void Painter::stroke(const Path& path, const Stroke& stroke, const Brush& brush) {
    // Winding fill keeps the places solid where the stroke's outline overlaps itself.
    fill(path.stroked(stroke), true, brush);
}

void Painter::draw(const TextLayout& text, Point topLeft) {
    const LaidText& laid = *text.impl().laid;
    impl_->target->save();
    impl_->target->translate(toQt(topLeft));
    impl_->target->setPen(toQt(text.impl().colour));
    // Decorations are in points and must come before the scaling; glyph runs are in layout units.
    // At a unit of 0.05, a glyph 200 units wide takes 10 points.
    for (const Rect& r : laid.decorations) fill(r, Brush::solid(text.impl().colour));
    impl_->target->scale(laid.unit, laid.unit);
    for (const QGlyphRun& run : laid.runs) impl_->target->drawGlyphRun({}, run);
    impl_->target->restore();
}

}  // namespace platform
