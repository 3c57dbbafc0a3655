/*
 * Keeps a tree of views in step with a tree of Qt widgets, one widget to a view. Position changes
 * end in Impl::place(), which turns a fractional frame into whole-point widget geometry and keeps
 * the remainder in `shift`, which painting and partial updates then apply. Paint events from Qt
 * reach the virtual draw() through ViewWidget. Inserting, removing and hiding also send
 * tellShown() down the tree. Virtual functions and callbacks may change the tree, so methods that
 * call them hold a Ref to the view and check parents again afterwards.
 */
#include "platform/view.h"

#include <QAbstractScrollArea>
#include <QCoreApplication>
#include <QPaintEvent>
#include <QPainter>
#include <QTextDocument>
#include <QToolTip>
#include <algorithm>
#include <cmath>

#include "platform/raster/painter_impl.h"
#include "platform/windows/app_impl.h"
#include "platform/windows/cursor_impl.h"
#include "platform/windows/input.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

int drawing = 0;  // the number of draw() calls that are running

Rect intersection(Rect a, Rect b) {
    const double x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    // Separate rectangles give a negative size here: spans 0 to 10 and 20 to 30 give x = 20 and a
    // width of 10 - 20 = -10.
    const Rect both{x, y, std::min(a.right(), b.right()) - x, std::min(a.bottom(), b.bottom()) - y};
    return both.empty() ? Rect() : both;
}

Rect moved(Rect r, Point by) { return {r.x + by.x, r.y + by.y, r.w, r.h}; }

}  // namespace

// The Qt side

void ViewWidget::paintEvent(QPaintEvent* event) {
    if (!view) return;
    // draw() may drop the last other Ref to the view, while `impl` is still in use.
    const Ref<View> held(view);
    const View::Impl& impl = view->impl();
    QPainter native(this);
    // The widget can be slightly larger than the view. The origin moves to the view's corner, and
    // the clip, set after that in view coordinates, keeps draw() off the extra edge.
    if (impl.shift != Point()) {
        native.translate(impl.shift.x, impl.shift.y);
        native.setClipRect(toQt(view->bounds()));
    }
    const Rect dirty = moved(fromQt(QRectF(event->rect())), {-impl.shift.x, -impl.shift.y});
    Painter painter(std::make_unique<Painter::Impl>(native));
    ++drawing;
    view->impl().draw(painter, intersection(dirty, view->bounds()));
    --drawing;
}

View* viewOf(const QWidget* widget) {
    // Stops at the first window, since the parent widget of a window belongs to a different
    // window.
    for (; widget; widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
        if (const auto* found = dynamic_cast<const ViewWidget*>(widget)) return found->view;
    }
    return nullptr;
}

View* viewAt(View& view, Point p) {
    const View::Impl& impl = view.impl();
    if (impl.hidden || !view.bounds().contains(p)) return nullptr;
    // Later children lie on top, so the search runs backwards. Parts of a child outside its
    // parent's bounds are never found, because the parent is tested first.
    for (size_t i = impl.children.size(); i-- > 0;) {
        View& child = *impl.children[i];
        const Rect frame = child.frame();
        if (View* found = viewAt(child, {p.x + impl.scroll.x - frame.x, p.y + impl.scroll.y - frame.y})) return found;
    }
    return &view;
}

void View::Impl::embed(QWidget* embedded) {
    native = embedded;
    native->setParent(widget);
    QList<QWidget*> parts = native->findChildren<QWidget*>();
    for (QWidget* part : parts << native) {
        part->setFocusPolicy(Qt::NoFocus);
        part->setContextMenuPolicy(Qt::NoContextMenu);  // Qt's context menus are in English
    }
    // The widgets of child views have the same parent widget and must stay above the embedded one.
    native->lower();
    native->show();
    place();
}

// Climbs from `view` towards the root, so a null view gives false and the owner itself gives true.
bool View::Impl::isOrHolds(const View* view) const {
    while (view && view != &owner) view = view->parent();
    return view;
}

void View::Impl::place() {
    Point at{frame.x, frame.y};
    if (parent) {
        const Impl& p = parent->impl();
        // The child's frame counts from the parent view's corner, which lies `shift` inside the
        // parent's widget.
        at = {at.x + p.shift.x - p.scroll.x, at.y + p.shift.y - p.scroll.y};
    } else if (window) {
        at = window->impl().contentOrigin();
    }
    // Rounds outwards so that the widget covers the whole view. With x = 10.3 and w = 20.4, the
    // widget spans 10 to 31 and shift.x becomes 0.3.
    const QRect area = QRectF(at.x, at.y, std::max(0.0, frame.w), std::max(0.0, frame.h)).toAlignedRect();
    widget->setGeometry(area);
    const Point before = std::exchange(shift, {at.x - area.x(), at.y - area.y()});
    if (native) {
        const Insets& in = nativeInsets;
        native->setGeometry(
            QRectF(shift.x + in.l, shift.y + in.t, frame.w - in.l - in.r, frame.h - in.t - in.b).toRect());
        if (scrollArea && !scrollArea->isVisible()) {  // Qt would lay out the area only when it is shown
            QResizeEvent now(scrollArea->size(), scrollArea->size());
            QCoreApplication::sendEvent(scrollArea, &now);
        }
    }
    // The children's places depend on this view's shift, not on its position, so an ordinary move
    // by whole points ends here.
    if (shift == before) return;
    widget->update();
    for (const Ref<View>& child : children) child->impl().place();
}

void View::Impl::setScroll(Point origin) {
    scroll = origin;
    for (const Ref<View>& child : children) child->impl().place();
}

void View::Impl::tellShown(bool parentShown) {
    const bool now = parentShown && !hidden;
    if (shown == now) return;
    const Ref<View> held(&owner);
    shown = now;
    owner.shownChanged(now);
    // Goes through a copy, because shownChanged() may insert or remove children; those that have
    // left are skipped.
    for (const Ref<View>& child : std::vector(children)) {
        if (child->parent() == &owner) child->impl().tellShown(shown);
    }
}

// The tree

View::View(Rect frame) : impl_(std::make_unique<Impl>(*this)) {
    impl_->frame = frame;
    impl_->place();
}

View::~View() {
    // Must come before the children are released: a child that dies in the loop sees the null and
    // leaves its widget to be deleted with this one.
    impl_->widget->view = nullptr;
    while (!impl_->children.empty()) {
        const Weak<View> child(impl_->children.back());
        child->impl().parent = nullptr;
        impl_->children.pop_back();
        if (child) child->impl().widget->setParent(nullptr);  // somebody else still has a Ref to the child
    }
    // If the parent is being deleted, too, its widget deletes this one.
    const auto* above = dynamic_cast<const ViewWidget*>(impl_->widget->parentWidget());
    if (!above || above->view) bury(impl_->widget);
}

View* View::parent() const { return impl_->parent; }

// Only the topmost view knows the window; the result is null if the tree isn't in one.
Window* View::window() const {
    const View* top = this;
    while (top->impl_->parent) top = top->impl_->parent;
    return top->impl_->window;
}

std::vector<View*> View::children() const {
    std::vector<View*> list;
    for (const Ref<View>& child : impl_->children) list.push_back(child.get());
    return list;
}

void View::insert(Ref<View> child, int index) {
    // Refuses to put a view into itself or into one of its own descendants, which would make a
    // cycle.
    if (!child || child->impl().isOrHolds(this)) return;
    const Ref<View> held(this);
    auto& children = impl_->children;
    Impl& added = child->impl();
    const bool own = added.parent == this;
    if (own) {
        // The index counts the children without the moved one: in A, B, C, inserting A at 1 gives
        // B, A, C.
        std::erase(children, child);
    } else {
        child->remove();
        if (added.parent || added.window) return;  // a command, run by remove(), has put the view somewhere else
    }

    const size_t place = index < 0 ? children.size() : std::min(static_cast<size_t>(index), children.size());
    children.insert(children.begin() + static_cast<ptrdiff_t>(place), child);
    if (!own) {
        added.parent = this;
        added.widget->setParent(impl_->widget);
        added.place();
    }
    // The widget order has to match `children`. A newly parented widget is already on top, so only
    // a view moved within its parent needs raise().
    if (place + 1 < children.size()) {
        added.widget->stackUnder(children[place + 1]->impl_->widget);
    } else if (own) {
        added.widget->raise();
    }
    // QWidget::setParent() hides the widget, so it has to be shown again explicitly.
    added.widget->setVisible(!added.hidden);
    added.tellShown(impl_->shown);
}

void View::remove() {
    const Ref<View> held(this);
    View* const parent = impl_->parent;
    // For the content of a window, setContent() does all the detaching; such a view has no parent,
    // and the next line returns.
    if (Window* holder = impl_->window) holder->setContent(nullptr);
    if (!parent) return;
    input::forget(*this);
    if (impl_->parent != parent) return;  // the end of an edit has run a command that has already removed the view
    std::erase(parent->impl_->children, held);
    impl_->parent = nullptr;
    impl_->widget->setParent(nullptr);
    impl_->tellShown(false);
}

// The frame

Rect View::frame() const { return impl_->frame; }
Rect View::bounds() const { return {0, 0, impl_->frame.w, impl_->frame.h}; }

void View::setFrame(Rect frame) {
    if (frame == impl_->frame) return;
    const Ref<View> held(this);
    const Rect before = std::exchange(impl_->frame, frame);
    impl_->place();
    const double dw = frame.w - before.w, dh = frame.h - before.h;
    // Uses a copy of the list, as a child's frameChanged() may alter the tree. The list is empty
    // if the view has only moved. If the width grows from 100 to 130, a KeepRight child goes from
    // x = 70 to 100, and a Width child grows by 30.
    for (const Ref<View>& child : dw != 0 || dh != 0 ? impl_->children : std::vector<Ref<View>>()) {
        if (child->stretch == None || child->parent() != this) continue;
        Rect r = child->frame();
        if (child->stretch & KeepRight) r.x += dw;
        if (child->stretch & Width) r.w = std::max(0.0, r.w + dw);
        if (child->stretch & Height) r.h = std::max(0.0, r.h + dh);
        child->setFrame(r);
    }
    frameChanged();
    if (impl_->parent && impl_->parent->impl().childResized) impl_->parent->impl().childResized(*this);
}

void View::tellFrameChanged() {
    const Ref<View> held(this);
    frameChanged();
}

Rect View::visibleRect() const {
    if (impl_->hidden) return {};
    if (!impl_->parent) return bounds();
    const Impl& parent = impl_->parent->impl();
    const Point origin{impl_->frame.x - parent.scroll.x, impl_->frame.y - parent.scroll.y};
    // The parent's visible part is moved into this view's coordinates. With frame.y = 50 and a
    // scroll of 80, the origin is -30, so the parent's 0 to 100 becomes 30 to 130 here. A hidden
    // ancestor makes the result empty.
    return intersection(bounds(), moved(impl_->parent->visibleRect(), {-origin.x, -origin.y}));
}

// States

bool View::hidden() const { return impl_->hidden; }
bool View::shown() const { return impl_->shown; }
bool View::enabled() const { return true; }
void View::setEnabled(bool) {}
bool View::opaque() const { return impl_->opaque; }

void View::setHidden(bool hidden) {
    if (hidden == impl_->hidden) return;
    const Ref<View> held(this);
    if (hidden) input::forget(*this);
    impl_->hidden = hidden;
    // A detached view only records the flag; insert() or setContent() applies it later.
    if (!impl_->parent && !impl_->window) return;
    impl_->widget->setVisible(!hidden);
    const Window* const holder = impl_->window;
    impl_->tellShown(holder ? holder->isVisible() : impl_->parent && impl_->parent->shown());
}

void View::setOpaque(bool opaque) {
    impl_->opaque = opaque;
    // Qt then no longer paints a background first, so draw() of an opaque view has to fill all of
    // its area.
    impl_->widget->setAttribute(Qt::WA_OpaquePaintEvent, opaque);
}

// Painting

void View::draw(Painter&, Rect) {}
void View::update() { impl_->widget->update(); }
void View::update(Rect area) { impl_->widget->update(toQt(moved(area, impl_->shift)).toAlignedRect()); }
void View::displayNow() {
    // Qt doesn't allow a repaint inside a paint event, so nothing happens while any view is
    // drawing.
    if (!drawing) impl_->widget->repaint();
}

// Places in other spaces

Point View::toWindow(Point p) const {
    // Adds up the offsets below the topmost view, whose own frame is not counted.
    for (const View* view = this; view->impl_->parent; view = view->impl_->parent) {
        const Impl& parent = view->impl_->parent->impl();
        p = {p.x + view->impl_->frame.x - parent.scroll.x, p.y + view->impl_->frame.y - parent.scroll.y};
    }
    return p;
}

Point View::fromWindow(Point p) const {
    // The conversion only shifts points, so subtracting the converted origin reverses it.
    const Point origin = toWindow({});
    return {p.x - origin.x, p.y - origin.y};
}

Point View::toScreen(Point p) const {
    const Window* const holder = window();
    const Point inWindow = toWindow(p), origin = holder ? holder->impl().contentOnScreen() : Point();
    return {inWindow.x + origin.x, inWindow.y + origin.y};
}

Point View::fromScreen(Point p) const {
    const Point origin = toScreen({});
    return {p.x - origin.x, p.y - origin.y};
}

Rect View::alignToPixels(Rect r) const {
    const double scale = impl_->widget->devicePixelRatio();
    const Point origin = toWindow({});
    // Rounds on the pixel grid of the window, not of the view. With scale 2 and origin 0.25, 1
    // becomes 1.25 * 2 = 2.5, rounded to 3, and so 1.5 - 0.25 = 1.25. Both edges are aligned
    // rather than the size, so adjoining rectangles still meet.
    const auto align = [scale](double v, double from) { return std::round((v + from) * scale) / scale - from; };
    const double x = align(r.x, origin.x), y = align(r.y, origin.y);
    return {x, y, align(r.right(), origin.x) - x, align(r.bottom(), origin.y) - y};
}

// Other functions

QString toolTipText(const std::string& text) {
    const QString plain = toQt(text);
    // Plain text must stay unescaped, or Qt would show the entities literally.
    return Qt::mightBeRichText(plain) ? plain.toHtmlEscaped() : plain;
}

void View::setToolTip(std::string text) {
    const QString now = toolTipText(text), before = impl_->widget->toolTip();
    if (now == before) return;
    if (!before.isEmpty() && QToolTip::text() == before) QToolTip::hideText();  // the old text is no longer true
    impl_->widget->setToolTip(now);
}

void View::setCursor(const Cursor* cursor) {
    if (cursor) {
        impl_->widget->setCursor(Cursor::Impl::of(*cursor));
    } else {
        // Without a cursor of its own, the widget shows that of its parent.
        impl_->widget->unsetCursor();
    }
}

void View::acceptDrops(std::vector<std::string> formats) {
    // Has to read `formats` before the next line moves it away.
    impl_->widget->setAcceptDrops(!formats.empty());
    impl_->dropFormats = std::move(formats);
}

}  // namespace platform
