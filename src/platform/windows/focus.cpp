// The focus: which view of a window gets the keys. Qt's own focus only follows it: to the widget that is embedded in
// the view or, if there is none, to the window.
#include <algorithm>

#include "platform/windows/input.h"
#include "platform/windows/view_impl.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

void collect(View& view, std::vector<View*>& into) {
    if (view.hidden()) return;
    into.push_back(&view);
    for (View* child : view.children()) collect(*child, into);
}

// Scrolls so that the view becomes visible. Views that are larger than the visible part stay where they are.
void scrollTo(const View& view) {
    for (View* around = view.parent(); around; around = around->parent()) {
        auto* const scroller = dynamic_cast<ScrollView*>(around);
        if (!scroller || !scroller->document()) continue;
        const Point place = scroller->document()->fromWindow(view.toWindow({}));
        const auto move = [](double from, double start, double length, double visible) {
            return length > visible ? from : std::clamp(from, start + length - visible, start);
        };
        const Point from = scroller->origin();
        const Rect size = view.bounds();
        const Size visible = scroller->visibleSize();
        const Point to{move(from.x, place.x, size.w, visible.w), move(from.y, place.y, size.h, visible.h)};
        if (to != from) scroller->scrollTo(to);
    }
}

}  // namespace

bool showsFocus(const View& view) {
    const Window* const window = view.window();
    return window && window->isKey() && window->focus() == &view && !window->impl().focusClicked;
}

View* Window::focus() const { return impl_->focus.get(); }

bool Window::setFocus(View* view) {
    const Ref<Window> held(this);
    const Ref<View> old(focus()), next(view);
    if (view == old.get()) return true;
    if (view && view->window() != this) return false;
    if (old && view) {
        if (!old->impl().mayLoseFocus()) return false;
        if (focus() != old.get()) return focus() == view;  // the old view has moved the focus itself
    }

    impl_->focus = nullptr;
    if (old) {
        old->update();
        old->impl().focusLost();  // ends an edit, whose commands may change anything
    }
    if (focus()) return focus() == view;
    if (view && view->window() != this) return false;

    impl_->focus = view;
    impl_->focusClicked = false;
    QWidget* const native = view ? view->impl().native : nullptr;
    (native ? native : impl_->widget)->setFocus();
    if (view) {
        view->update();
        view->impl().focusGained();
    }
    return focus() == view;
}

void Window::moveFocus(bool forward) {
    // A click may be the reason for this call, but it didn't hit the view that gets the focus.
    const input::WithoutMouse byItself;
    std::vector<View*> order;
    if (impl_->content) collect(*impl_->content, order);
    if (order.empty()) return;
    const auto next = [&](View* from) {
        if (from && from->nextKeyView && from->nextKeyView->window() == this) return from->nextKeyView;
        const auto at = std::find(order.begin(), order.end(), from);
        return at == order.end() || at + 1 == order.end() ? order.front() : at[1];
    };
    const auto previous = [&](View* from) {
        const auto leads =
            std::find_if(order.begin(), order.end(), [&](View* v) { return from && v->nextKeyView == from; });
        if (leads != order.end()) return *leads;
        const auto at = std::find(order.begin(), order.end(), from);
        return at == order.end() || at == order.begin() ? order.back() : at[-1];
    };

    View* at = focus();
    for (size_t i = 0; i < order.size(); ++i) {
        at = forward ? next(at) : previous(at);
        if (at == focus()) return;
        if (at->shown() && at->enabled() && at->impl().acceptsFocus()) {
            const Ref<View> reached(at);
            if (setFocus(at)) scrollTo(*at);
            return;
        }
    }
}

}  // namespace platform
