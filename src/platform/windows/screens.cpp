/*
 * Lists the screens, finds the one a window is on, and copies screen areas into images. Screen ids
 * are indexes into Qt's current list, so they hold only while that list stays the same. The
 * program's coordinates start at the top left corner of the list's first screen, and Qt's are
 * shifted accordingly.
 */
#include <QGuiApplication>
#include <QPainter>
#include <QPixmap>
#include <QScreen>
#include <algorithm>

#include "platform/look.h"
#include "platform/raster/image_impl.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

// If the first screen is at (1920, 0) in Qt's coordinates, Qt's (2000, 50) is (80, 50) in ours.
QPointF origin() {
    const auto all = QGuiApplication::screens();
    return all.isEmpty() ? QPointF() : all.first()->geometry().topLeft();
}

Rect ours(const QRect& r) {
    const Point at = fromQtScreen(r.topLeft());
    return {at.x, at.y, static_cast<double>(r.width()), static_cast<double>(r.height())};
}

// An image of our own windows, without dialogs. It is used under Wayland, where programs can't read the screen.
QPixmap grabWindows(const QScreen& screen, const QRect& area) {
    QPixmap image(area.size() * screen.devicePixelRatio());
    image.setDevicePixelRatio(screen.devicePixelRatio());
    image.fill(toQt(look::kWindow));
    QPainter painter(&image);
    // The area is relative to its screen. With the screen at (1920, 0) and the area at (100, 50),
    // a window at (2100, 80) is drawn at (80, 30).
    painter.translate(-area.topLeft() - screen.geometry().topLeft());
    for (const Window* window : Window::Impl::all()) {
        if (!window->isVisible() || window->impl().parent) continue;
        painter.drawPixmap(window->impl().onScreen().topLeft(), window->impl().widget->grab());
    }
    return image;
}

}  // namespace

QPointF toQtScreen(Point p) { return toQt(p) + origin(); }
Point fromQtScreen(QPointF p) { return fromQt(p - origin()); }

std::vector<Screen> screens() {
    std::vector<Screen> list;
    for (const QScreen* screen : QGuiApplication::screens()) {
        Screen next{static_cast<int>(list.size()), ours(screen->geometry()), ours(screen->availableGeometry()),
                    screen->devicePixelRatio()};
        for (const Screen& other : list) next.mirror = next.mirror || other.frame == next.frame;
        list.push_back(next);
    }
    return list;
}

Screen mainScreen() {
    const std::vector<Screen> all = screens();
    const int id = keyWindow() ? keyWindow()->screenId() : 0;
    return all.empty() ? Screen() : all[static_cast<size_t>(id)];
}

// Qt learns a little later than the desktop on which screen a window is.
int Window::screenId() const {
    const auto all = QGuiApplication::screens();
    const QRect place = impl_->onScreen();
    const auto shown = [&](const QScreen* screen) {
        const QSize common = screen->geometry().intersected(place).size();
        return int64_t{common.width()} * common.height();
    };
    // The largest common area wins. A window 600 high, with 300 of its width on one screen and 500
    // on the next, gives 180000 and 300000, so the next.
    const auto best = std::ranges::max_element(all, {}, shown);
    const bool isKnown = !isWayland() && best != all.end() && shown(*best) > 0;
    // indexOf gives -1 for an unlisted screen; max turns it into 0, since mainScreen() uses the
    // result as an index.
    return std::max(0, static_cast<int>(all.indexOf(isKnown ? *best : impl_->widget->screen())));
}

Image captureScreen(int id, Rect area) {
    const auto all = QGuiApplication::screens();
    if (id < 0 || id >= all.size()) return {};
    // Rounds outwards: 10.4 to 20.2 becomes 10 to 21.
    const QRect r = toQt(area).toAlignedRect();
    QPixmap image = all[id]->grabWindow(0, r.x(), r.y(), r.width(), r.height());
    if (image.isNull() && isWayland()) image = grabWindows(*all[id], r);
    return fromQt(image.toImage(), image.devicePixelRatio());
}

}  // namespace platform
