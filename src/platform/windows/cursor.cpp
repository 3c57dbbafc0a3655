/*
 * Turns shapes and images into Qt cursors, and keeps one override cursor for the whole program,
 * which apply() derives from `chosen` and `hidden` after either changes.
 */
#include <QGuiApplication>
#include <QPixmap>
#include <optional>

#include "platform/raster/image_impl.h"
#include "platform/windows/cursor_impl.h"

namespace platform {

namespace {

// Indexed by Cursor::Shape, so the order must match that enum.
constexpr Qt::CursorShape kShapes[] = {
    Qt::ArrowCursor,    Qt::CrossCursor,      Qt::IBeamCursor,   Qt::PointingHandCursor,
    Qt::OpenHandCursor, Qt::ClosedHandCursor, Qt::SizeHorCursor, Qt::SizeHorCursor,
    Qt::SizeHorCursor,  Qt::SizeVerCursor,    Qt::SizeVerCursor, Qt::SizeVerCursor,
};

std::optional<QCursor> chosen;  // the cursor from Cursor::set
int hidden = 0;
bool overriding = false;

void apply() {
    // Qt stacks override cursors, so the previous one has to go before another is set.
    if (overriding) QGuiApplication::restoreOverrideCursor();
    overriding = hidden > 0 || chosen;
    if (overriding) QGuiApplication::setOverrideCursor(hidden > 0 ? QCursor(Qt::BlankCursor) : *chosen);
}

}  // namespace

Cursor::Cursor(Shape shape) : impl_(std::make_shared<Impl>(QCursor(kShapes[shape]))) {}

Cursor::Cursor(const Image& image, Point hotSpot) {
    // Without an image, the arrow keeps `impl_` filled, which set() dereferences.
    if (!image) {
        *this = Arrow;
        return;
    }
    const Image::Impl::Size& finest = image.impl()->sizes.back();
    QPixmap pixels = QPixmap::fromImage(finest.pixels);
    // At scale 2, 64 pixels cover 32 points.
    pixels.setDevicePixelRatio(finest.scale);
    impl_ = std::make_shared<Impl>(QCursor(pixels, qRound(hotSpot.x), qRound(hotSpot.y)));
}

void Cursor::set(const Cursor& cursor) {
    chosen = cursor.impl_->native;
    apply();
}

void Cursor::hide() {
    ++hidden;
    apply();
}

void Cursor::unhide() {
    // Below zero, the next hide() would only reach 0 and hide nothing.
    if (hidden == 0) return;
    --hidden;
    apply();
}

void input::viewEntered() {
    // `hidden` stays as it is, so a hidden cursor remains hidden.
    if (!chosen) return;
    chosen.reset();
    apply();
}

}  // namespace platform
