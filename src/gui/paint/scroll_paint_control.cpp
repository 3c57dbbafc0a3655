#include "gui/paint/scroll_paint_control.h"

#include <algorithm>

using platform::Point;
using platform::Rect;
using platform::ScrollView;
using platform::Size;

class LScrollPaintControl::Scroller : public ScrollView {
protected:
    // After scrolling by the wheel, another part of the content is under the pointer.
    bool mouse(const platform::MouseEvent& event) override {
        if (!ScrollView::mouse(event)) return false;
        auto* const control = static_cast<LScrollPaintControl*>(GetPaintControlOfView(document()));
        if (control && !control->HasCapture()) control->OnMouseMove(document()->fromScreen(event.screen));
        return true;
    }

    void scrolled() override {
        auto* const control = static_cast<LScrollPaintControl*>(GetPaintControlOfView(document()));
        if (!control) return;
        control->UpdateSize(visibleSize().w, visibleSize().h);
        if (GetPaintControlOfView(document())) control->OnScroll();
    }
};

platform::Ref<platform::View> LScrollPaintControl::MakeOuterView(platform::Ref<platform::View> painted) {
    const auto scroller = platform::makeRef<Scroller>();
    scroller->setScrollers(scrolls_[0], scrolls_[1], true);
    scroller->setDocument(painted);
    return scroller;
}

ScrollView* LScrollPaintControl::GetScroller() const {
    for (platform::View* view = GetView(); view; view = view->parent()) {
        if (auto* scroller = dynamic_cast<ScrollView*>(view)) return scroller;
    }
    return nullptr;
}

void LScrollPaintControl::SetContentSize(Size size) {
    if (GetView()) GetView()->setFrame({0, 0, size.w, size.h});
}

Rect LScrollPaintControl::GetVisibleArea() const {
    const ScrollView* const scroller = GetScroller();
    if (!scroller) return {};
    return {scroller->origin().x, scroller->origin().y, scroller->visibleSize().w, scroller->visibleSize().h};
}

void LScrollPaintControl::ScrollTo(Point topLeft) {
    if (ScrollView* scroller = GetScroller()) scroller->scrollTo(topLeft);
}

void LScrollPaintControl::ScrollIntoView(Rect area) {
    const Rect shown = GetVisibleArea();
    const auto moved = [](double from, double room, double start, double end) {
        return std::min(start, std::max(from, end - room));  // if the area is too large, its start is visible
    };
    ScrollTo({moved(shown.x, shown.w, area.x, area.right()), moved(shown.y, shown.h, area.y, area.bottom())});
}

void LScrollPaintControl::ScrollToAny(std::span<const Rect> areas) {
    const auto shows = [shown = GetVisibleArea()](const Rect& area) {
        return area.x < shown.right() && area.right() > shown.x && area.y < shown.bottom() && area.bottom() > shown.y;
    };
    if (!areas.empty() && std::ranges::none_of(areas, shows)) ScrollIntoView(areas.front());
}
