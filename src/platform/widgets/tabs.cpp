/*
 * Implements a row of tabs above pages of which the selected one is visible. The pages are child
 * views that stay inserted but hidden, and selecting goes through `State::go`, which asks and
 * informs the owner and swaps the pages. `tabRect` is the common basis for drawing and hit
 * testing, so the two agree. The owner's hooks may change the tabs, so indexes are adjusted or
 * checked again around them.
 */
#include <algorithm>
#include <cmath>

#include "platform/controls.h"
#include "platform/widgets/press.h"
#include "platform/window.h"
#include "platform/windows/input.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr double kTabs = 30;  // the height of the row
constexpr double kTabPadding = 12;

}  // namespace

struct TabView::State {
    struct Tab {
        std::string label;
        Ref<View> page;
    };

    State(TabView& view, Look look) : owner(view), look(look) {}

    Rect tabRect(int index) const;
    int tabAt(Point p) const;  // -1 if there is none
    void go(int index);        // selects the page, also if it was selected before
    void placePages();
    void drawTab(Painter& painter, int index) const;

    TabView& owner;
    const Look look;
    std::vector<Tab> tabs;
    int selected = -1, hovered = -1;
    Press press;
};

// Tabs are side by side. If there isn't enough room, all of them become narrower.
Rect TabView::State::tabRect(int index) const {
    const Rect area = drawnArea(owner);
    double whole = 0, before = 0;
    for (int i = 0; i < owner.count(); ++i) {
        const double own = owner.labelWidth(i) + 2 * kTabPadding;
        if (i < index) before += own;
        whole += own;
    }
    const double scale = whole > area.w ? area.w / whole : 1;
    // Both edges are rounded from running sums, so neighbours meet without gaps. Three tabs of 50
    // in a width of 100 have their inner edges at 33 and 66.
    const double from = std::floor(before * scale);
    const double to = std::floor((before + owner.labelWidth(index) + 2 * kTabPadding) * scale);
    return {area.x + from, area.y, to - from, kTabs};
}

int TabView::State::tabAt(Point p) const {
    if (look == NoTabs) return -1;
    for (int i = 0; i < owner.count(); ++i) {
        if (tabRect(i).contains(p)) return i;
    }
    return -1;
}

void TabView::State::go(int index) {
    const Ref<View> held(&owner);
    // After a refusal the selection stays as it was, which can be -1 for the first tab or after a
    // removal.
    if (!owner.shouldSelect(index)) return;
    owner.willSelect(index);
    if (index >= owner.count()) return;  // willSelect has removed tabs
    // Read after `willSelect`, which may have changed `selected`. The references keep both pages
    // alive during the swap.
    const Ref<View> old = selected >= 0 ? tabs[selected].page : nullptr, page = tabs[index].page;
    selected = index;
    if (page) page->setHidden(false);
    if (old && old != page) old->setHidden(true);
    owner.update();
    owner.didSelect(index);
}

void TabView::State::placePages() {
    const Rect room = owner.contentRect();
    // Goes over a copy, so that the loop stays valid if a page's reaction to its new frame changes
    // the tabs.
    for (const Tab& tab : std::vector(tabs)) {
        if (tab.page) tab.page->setFrame(room);
    }
}

void TabView::State::drawTab(Painter& painter, int index) const {
    const Rect area = tabRect(index);
    const bool chosen = index == selected, over = press.over && index == hovered;
    look::State look = press.state(owner);
    // The press state covers the whole control, so the hover is narrowed to this tab. Tabs are
    // selected on the press itself and have no pressed look.
    look.hovered = over;
    look.pressed = false;
    look::drawTab(painter, area, chosen, look);
    const Colour text = !look.enabled ? look::kDisabledText : chosen || over ? look::kText : look::kQuietText;
    // In narrow tabs the padding shrinks to a quarter of the width: 10 instead of 12 for a tab of
    // 40.
    const double side = std::min(kTabPadding, std::floor(area.w / 4));
    look::drawText(painter, tabs[index].label, {area.x + side, area.y + 1, area.w - 2 * side + 1, area.h - 6},
                   owner.font(), text, TextBox::Centre);
}

TabView::TabView(Look look, Rect frame) : Control(frame), state_(std::make_unique<State>(*this, look)) {
    insets = {7, 6, 7, 10};
    impl().text = [this] { return count() ? label(selected()) : ""; };
}
TabView::~TabView() = default;

void TabView::insert(int index, std::string label, Ref<View> page) {
    const Ref<View> held(this);
    index = std::clamp(index, 0, count());
    if (page) {
        page->remove();
        // Hidden before it is inserted, so that it can't appear over the selected page; `go` shows
        // it.
        page->setHidden(true);
        View::insert(page);
        page->setFrame(contentRect());
    }
    state_->tabs.insert(state_->tabs.begin() + index, {std::move(label), page});
    // Keeps the same tab selected: if 1 is selected, an insertion at 1 makes it 2. With no
    // selection, -1 is unaffected.
    if (index <= state_->selected) ++state_->selected;
    update();
    if (count() == 1) state_->go(0);
}

void TabView::removeAt(int index) {
    if (index < 0 || index >= count()) return;
    const Ref<View> held(this), page = state_->tabs[index].page;
    const bool wasSelected = index == state_->selected;
    state_->tabs.erase(state_->tabs.begin() + index);
    if (index <= state_->selected) --state_->selected;
    if (page) page->remove();
    update();
    if (!wasSelected || !count()) return;
    // The index now means the left neighbour, which was never shown, so `go` must not treat it as
    // the old page. The tab that moved up is selected, or the last one: after removing 2 of three
    // tabs, that is 1.
    state_->selected = -1;
    state_->go(std::min(index, count() - 1));
}

int TabView::count() const { return static_cast<int>(state_->tabs.size()); }
int TabView::selected() const { return state_->selected; }

void TabView::select(int index) {
    // Too large an index means the last tab. Without tabs this gives -1, which is ignored like
    // other negative values.
    index = std::min(index, count() - 1);
    if (index >= 0 && index != state_->selected) state_->go(index);
}

std::string TabView::label(int index) const { return index >= 0 && index < count() ? state_->tabs[index].label : ""; }

void TabView::setLabel(int index, std::string label) {
    if (index < 0 || index >= count()) return;
    state_->tabs[index].label = std::move(label);
    update();
}

View* TabView::page(int index) const {
    return index >= 0 && index < count() ? state_->tabs[index].page.get() : nullptr;
}

Rect TabView::contentRect() const {
    // Without a row of tabs the page fills the control, and the insets don't count.
    if (state_->look == NoTabs) return bounds();
    const Rect area = drawnArea(*this);
    return {area.x, area.y + kTabs, std::max(0.0, area.w), std::max(0.0, area.h - kTabs)};
}

double TabView::labelWidth(int index) const { return std::ceil(TextLayout(label(index), font()).used().w); }

void TabView::draw(Painter& painter, Rect) {
    if (state_->look == NoTabs) return;
    const Rect area = drawnArea(*this);
    // The line is drawn first, so that the tabs can paint over it.
    painter.fill({area.x, area.y + kTabs - 1, area.w, 1}, Brush::solid(look::kOutline));
    for (int i = 0; i < count(); ++i) state_->drawTab(painter, i);
}

void TabView::frameChanged() { state_->placePages(); }

bool TabView::mouse(const MouseEvent& event) {
    const int at = state_->tabAt(fromWindow(event.window));
    if (std::exchange(state_->hovered, at) != at) update();
    const Press::Step step = state_->press.follow(*this, event);
    // Selects when the button goes down, not on release.
    if (step == Press::Began && at >= 0) select(at);
    // Events beside the tabs are left to others, but `follow` has seen them, so that a press can
    // end there.
    return step != Press::Nothing && at >= 0;
}

bool TabView::key(const KeyEvent& event) {
    const int way = event.code == input::Left ? -1 : event.code == input::Right ? 1 : 0;
    if (event.kind != KeyEvent::Down || event.mods & ~CapsLock || !way || state_->look == NoTabs) return false;
    // The key comes from a control on the page, which hasn't handled it.
    if (window() && window()->focus() != this) return false;
    // At either end the selection stays, but the key still counts as handled.
    select(std::max(0, selected() + way));
    return true;
}

bool TabView::acceptsFocus() const { return enabled() && state_->look == Tabs && count() > 0; }

}  // namespace platform
