/*
 * Lays out, paints and scrolls a row of tabs, and turns mouse and keyboard input into selections
 * and commands for the window. Tab positions aren't stored: GetTabArea adds up the widths from
 * offset_ whenever painting or hit testing asks, so the two agree. Mouse input goes through
 * HitTest into hovered_ and pressed_, from which GetState derives the looks for painting. One
 * timer serves both the steady scrolling while an arrow is pressed and the slide after its
 * release. A command can lead the owner to remove the bar, so commands are sent last or followed
 * by a check.
 */
#include "controls/painted/tab_bar.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "gui/windows/window.h"

using platform::Point;
using platform::Rect;
using platform::TextBox;
namespace look = platform::look;

namespace {

constexpr double kPadding = 12, kGap = 6;
constexpr double kCloseBox = 16;
constexpr double kStart = 4;  // before the first tab
constexpr double kArrowWidth = 24;
constexpr double kNameSize = 13, kDetailSize = 11;

constexpr double kTick = 0.01;  // seconds
constexpr double kScrollStep = 10;
constexpr int kSlideSteps = 50;

}  // namespace

LTabBar::LTabBar() : tick_([this] { Tick(); }) { isTabStop_ = true; }

void LTabBar::AddTab(Tab tab) {
    Item& item = tabs_.emplace_back(Item{.tab = std::move(tab)});
    item.name = LTextLine(item.tab.name, LGuiFont::System(kNameSize));
    item.detail = LTextLine(item.tab.detail, LGuiFont::System(kDetailSize));
    Invalidate();
}

void LTabBar::RemoveTab(int index) {
    if (index < 0 || index >= GetTabCount()) return;
    // Tabs behind the removed one move down by one. With three tabs and 2 selected, removing 0 or
    // 2 leaves 1 selected; removing the only tab leaves -1. No command is sent.
    tabs_.erase(tabs_.begin() + index);
    // If the selected tab was removed, the next one is selected.
    if (selected_ > index || selected_ == GetTabCount()) --selected_;
    // Their indices may be stale after the removal.
    hovered_ = pressed_ = {};
    // The content is shorter now, so the old offset has to be clamped again.
    ScrollTo(offset_);
    Invalidate();
}

void LTabBar::SelectTab(int index) {
    if (index < 0 || index >= GetTabCount() || index == selected_) return;
    selected_ = index;
    EnsureTabVisible(index);
    Invalidate();
}

// Layout

double LTabBar::GetTabWidth(const Item& item) const {
    if (tabWidth > 0) return tabWidth;
    const double detail = item.tab.detail.empty() ? 0 : kGap + item.detail.GetWidth();
    // A name 50 wide without a detail but with a close box gives 12 + 50 + 6 + 16 + 12 = 96.
    return kPadding + item.name.GetWidth() + detail + (HasCloseBox(item) ? kGap + kCloseBox : 0) + kPadding;
}

double LTabBar::GetContentWidth() const {
    double width = 0;
    for (const Item& item : tabs_) width += GetTabWidth(item);
    return width;
}

Rect LTabBar::GetRoom() const {
    // In a bar 300 wide, tabs of 296 in total still fit. At 297 the arrows appear and leave 252
    // between them. Other methods recognize the arrows by a room that starts beyond kStart.
    if (kStart + GetContentWidth() <= GetWidth()) return {kStart, 0, GetWidth() - kStart, GetHeight()};
    // Half the width at most, so that the room can't become negative in a narrow bar.
    const double arrow = std::min(kArrowWidth, std::floor(GetWidth() / 2));
    return {arrow, 0, GetWidth() - 2 * arrow, GetHeight()};
}

// The index must be valid. Tabs that are scrolled away get areas outside of the room.
Rect LTabBar::GetTabArea(int index) const {
    double x = GetRoom().x - offset_;
    for (int i = 0; i < index; ++i) x += GetTabWidth(tabs_[static_cast<size_t>(i)]);
    return {x, 0, GetTabWidth(tabs_[static_cast<size_t>(index)]), GetHeight()};
}

Rect LTabBar::GetCloseBox(Rect tab) {
    // The box reaches 4 into the right padding. In a tab at 0 that is 100 wide and 30 high, it
    // starts at 76, 6.
    return {tab.right() - kPadding + 4 - kCloseBox, std::floor((tab.h - kCloseBox) / 2) - 1, kCloseBox, kCloseBox};
}

double LTabBar::GetLastOffset() const { return std::max(0.0, GetContentWidth() - GetRoom().w); }

bool LTabBar::CanScroll(Spot::Part arrow) const {
    return arrow == Spot::OnLeftArrow ? offset_ > 0 : arrow == Spot::OnRightArrow && offset_ < GetLastOffset();
}

LTabBar::Spot LTabBar::HitTest(Point at) const {
    const Rect room = GetRoom();
    if (!Rect{0, 0, GetWidth(), GetHeight()}.contains(at)) return {};
    // The arrows are tested before the tabs, because a partly scrolled tab can extend under them.
    if (at.x >= room.right()) return {Spot::OnRightArrow};
    if (at.x < room.x) return {room.x > kStart ? Spot::OnLeftArrow : Spot::Nothing};
    for (int i = 0; i < GetTabCount(); ++i) {
        const Rect tab = GetTabArea(i);
        if (!tab.contains(at)) continue;
        const bool isOnBox = HasCloseBox(tabs_[static_cast<size_t>(i)]) && GetCloseBox(tab).contains(at);
        return {isOnBox ? Spot::OnCloseBox : Spot::OnTab, i};
    }
    return {};
}

// Scrolling

void LTabBar::OnSize(platform::Size) {
    // A wider bar can have a smaller last offset, so this is clamped before the selected tab is
    // brought back into view.
    ScrollTo(offset_);
    if (selected_ >= 0) EnsureTabVisible(selected_);
    Invalidate();
}

void LTabBar::OnShow(bool visible) {
    if (!visible) tick_.stop();
}

void LTabBar::ScrollTo(double offset) {
    // Rounding keeps the scroll position in whole units even if the widths of the texts are
    // fractions.
    const double now = std::round(std::clamp(offset, 0.0, GetLastOffset()));
    if (std::exchange(offset_, now) != now) Invalidate();
}

void LTabBar::EnsureTabVisible(int index) {
    const Rect room = GetRoom(), tab = GetTabArea(index);
    // The right edge comes first and the left one last, so a tab wider than the room ends up
    // showing its beginning. The area is computed again below because this line may have changed
    // offset_.
    if (tab.right() > room.right()) ScrollTo(offset_ + tab.right() - room.right());
    if (GetTabArea(index).x < room.x) ScrollTo(offset_ + GetTabArea(index).x - room.x);
}

void LTabBar::SlideTo(double offset) {
    slideFrom_ = offset_;
    slideTo_ = std::clamp(offset, 0.0, GetLastOffset());
    // If there is no way to go, the slide counts as finished and the next Tick does nothing.
    // Otherwise it takes 50 ticks of 0.01 seconds, about half a second.
    slideStep_ = slideFrom_ == slideTo_ ? kSlideSteps : 0;
    tick_.start(kTick);
}

// Scrolls until the tab that is cut off on this side is completely visible.
void LTabBar::SlideToWholeTab(Spot::Part arrow) {
    const Rect room = GetRoom();
    for (int i = 0; i < GetTabCount(); ++i) {
        const Rect tab = GetTabArea(i);
        // The first tab that reaches into the room is aligned with its left edge. With the room at
        // 24 and an offset of 30, the first tab starts at -6, so the target is 30 - 6 - 24 = 0.
        if (arrow == Spot::OnLeftArrow && tab.right() > room.x) return SlideTo(offset_ + tab.x - room.x);
        if (arrow == Spot::OnRightArrow && tab.right() >= room.right()) {
            return SlideTo(offset_ + tab.right() - room.right());
        }
    }
}

void LTabBar::Tick() {
    if (pressed_.part == Spot::OnLeftArrow || pressed_.part == Spot::OnRightArrow) {
        // Scrolling pauses while the pointer is off the pressed arrow, but the timer goes on, so
        // it resumes when the pointer returns.
        if (hovered_ == pressed_) {
            ScrollTo(offset_ + (pressed_.part == Spot::OnLeftArrow ? -kScrollStep : kScrollStep));
        }
    } else if (slideStep_ < kSlideSteps) {
        // The remaining share is cubed. On a slide from 0 to 80, step 25 gives 80 - 80 * 0.125 =
        // 70, and step 50 gives exactly 80.
        const double left = 1 - static_cast<double>(++slideStep_) / kSlideSteps;
        ScrollTo(slideTo_ + (slideFrom_ - slideTo_) * left * left * left);  // slower towards the end
    } else {
        return;
    }
    tick_.start(kTick);
}

// The mouse and the keyboard

void LTabBar::SetHovered(Spot spot) {
    // Without a change there is nothing to repaint, and without a view there is no tool tip to
    // set.
    if (std::exchange(hovered_, spot) == spot || !GetView()) return;
    Invalidate();
    std::string tip;
    if (spot.part == Spot::OnTab) tip = GetTab(spot.index).toolTip;
    if (spot.part == Spot::OnCloseBox) {
        tip = "Закрыть эту вкладку";
        if (spot.index == selected_ && closeKey != LKey()) tip = FormatString("%s (%s)", tip, closeKey.GetName());
    }
    // Over an arrow or an empty place the tip is empty, which replaces that of the previous tab.
    GetView()->setToolTip(tip);
}

void LTabBar::OnLButtonDown(Point at) {
    SetHovered(HitTest(at));
    // Taken after SetHovered, so it is the spot under this press even if no mouse move came
    // before.
    pressed_ = hovered_;
    if (!pressed_.part) return;
    SetCapture();
    Invalidate();
    // A tab reacts to the press, a close box only to the release. ChooseTab comes last because its
    // commands may remove the bar.
    if (pressed_.part == Spot::OnTab) return ChooseTab(pressed_.index);
    // The first step is made at once, and Tick then keeps the timer going.
    if (pressed_.part != Spot::OnCloseBox) Tick();
}

void LTabBar::OnLButtonUp(Point at) {
    // Saved before the capture is released, because OnCaptureLost clears pressed_.
    const Spot pressed = std::exchange(pressed_, {});
    ReleaseMouseCapture();
    Invalidate();
    if (pressed.part == Spot::OnLeftArrow || pressed.part == Spot::OnRightArrow) return SlideToWholeTab(pressed.part);
    // Releasing the button elsewhere cancels closing.
    if (pressed.part == Spot::OnCloseBox && HitTest(at) == pressed) SendTabCommand(closeCommand, pressed.index);
}

// The index is that of the tab even over its close box, and -1 beside the tabs, which
// SendTabCommand ignores.
void LTabBar::OnMButtonDown(Point at) { pressed_ = {Spot::OnTab, HitTest(at).index}; }

void LTabBar::OnMButtonUp(Point at) {
    const int pressed = std::exchange(pressed_, {}).index;
    if (middleClickCloses && HitTest(at).index == pressed) SendTabCommand(closeCommand, pressed);
}

void LTabBar::OnRButtonUp(Point at) { SendTabCommand(menuCommand, HitTest(at).index); }

void LTabBar::OnCaptureLost() {
    pressed_ = {};
    Invalidate();
}

bool LTabBar::OnKeyDown(LKey key) {
    // Without tabs this is -1, and ChooseTab rejects whatever index results below.
    const int last = GetTabCount() - 1;
    switch (key.code) {
        case LKey::Left: return ChooseTab(std::max(0, selected_ - 1)), true;
        case LKey::Right: return ChooseTab(std::min(last, selected_ + 1)), true;
        case LKey::Home: return ChooseTab(0), true;
        case LKey::End: return ChooseTab(last), true;
        default: return false;
    }
}

void LTabBar::ChooseTab(int index) {
    if (index < 0 || index >= GetTabCount()) return;
    // Choosing the selected tab again only scrolls to it and sends no commands.
    if (index == selected_) return EnsureTabVisible(index);
    // Held in a local variable because the handler of selectingCommand may remove the bar, after
    // which no member may be used.
    const platform::Weak<platform::View> view = GetView();
    if (selectingCommand) GetWindow()->SendCommand(selectingCommand);
    if (!GetPaintControlOfView(view.get())) return;  // the bar was removed in the meantime
    // SelectTab checks the index again, since the handler may also have removed tabs.
    SelectTab(index);
    if (selectedCommand) GetWindow()->SendCommand(selectedCommand);
}

void LTabBar::SendTabCommand(int command, int index) {
    if (!command || index < 0) return;
    // Set before sending, so that the handler can call GetCommandTab. RemoveTab doesn't adjust it,
    // so the handler has to read it before removing tabs.
    commandTab_ = index;
    GetWindow()->SendCommand(command);
}

// Painting

look::State LTabBar::GetState(Spot spot) const {
    return {.enabled = IsEnabled(),
            .hovered = hovered_ == spot,
            .pressed = pressed_ == spot && hovered_ == spot,
            .focused = spot == Spot{Spot::OnTab, selected_} && ShowsFocus()};
}

void LTabBar::Paint(LPaintContext& context) {
    const Rect room = GetRoom();
    context.Native().fill({0, 0, GetWidth(), GetHeight()}, platform::Brush::solid(look::kWindow));
    context.Native().fill({0, GetHeight() - 1, GetWidth(), 1}, platform::Brush::solid(look::kOutline));
    // Keeps partly scrolled tabs out of the space of the arrows, which are painted after the clip
    // is reset.
    context.ClipToRect(room.x, room.y, room.w, room.h);
    for (int i = 0; i < GetTabCount(); ++i) PaintTab(context, i);
    context.ResetClip();
    if (room.x > kStart) {
        PaintArrow(context, Spot::OnLeftArrow);
        PaintArrow(context, Spot::OnRightArrow);
    }
}

void LTabBar::PaintTab(LPaintContext& context, int index) const {
    const Item& item = tabs_[static_cast<size_t>(index)];
    const Rect area = GetTabArea(index);
    const bool isSelected = index == selected_;
    look::State state = GetState({Spot::OnTab, index});
    const look::State boxState = GetState({Spot::OnCloseBox, index});
    // Over the close box, hovered_ names the box and not the tab, but the tab should stay lit too.
    state.hovered |= boxState.hovered;
    look::drawTab(context.Native(), area, isSelected, state);

    Rect text{area.x + kPadding, area.y, area.w - 2 * kPadding, area.h - 4};
    if (HasCloseBox(item)) {
        const Rect box = GetCloseBox(area);
        // The text area shrinks from the right, first for the box and then for the detail; the
        // name gets the rest.
        text.w -= kGap + kCloseBox;
        look::drawPlate(context.Native(), box, look::Plate::Flat, boxState, 4);
        const Point middle{box.x + box.w / 2, box.y + box.h / 2};
        const platform::Colour colour = boxState.hovered ? look::kText : look::kOutlineHover;
        // The two slopes give the two diagonals of a cross, 6 wide and 6 high.
        for (const double slope : {1.0, -1.0}) {
            platform::Path stroke;
            stroke.moveTo({middle.x - 3, middle.y - 3 * slope});
            stroke.lineTo({middle.x + 3, middle.y + 3 * slope});
            context.Native().stroke(stroke, {.width = 1.5}, platform::Brush::solid(colour));
        }
    }
    if (!item.tab.detail.empty()) {
        // In a text area 100 wide, a detail of 30 leaves 64 for the name. A detail of 120 is cut
        // to 94 and leaves nothing.
        const double width = std::min(item.detail.GetWidth(), std::max(0.0, text.w - kGap));
        item.detail.Draw(context, {text.right() - width, text.y + 1, width, text.h}, look::kQuietText);
        text.w -= kGap + width;
    }
    item.name.Draw(context, text, isSelected || state.hovered ? look::kText : look::kQuietText,
                   tabWidth > 0 ? TextBox::Left : TextBox::Centre);
}

void LTabBar::PaintArrow(LPaintContext& context, Spot::Part arrow) const {
    const bool isLeft = arrow == Spot::OnLeftArrow, canScroll = CanScroll(arrow);
    const double width = GetRoom().x;
    const Rect area{isLeft ? 0 : GetWidth() - width, 1, width, GetHeight() - 6};
    // An arrow that can't scroll any further gets no plate and a different colour, though it can
    // still be pressed.
    if (canScroll) look::drawPlate(context.Native(), area, look::Plate::Flat, GetState({arrow}));
    look::drawChevron(context.Native(), {area.x + area.w / 2, std::floor(area.y + area.h / 2)},
                      isLeft ? look::Direction::Left : look::Direction::Right,
                      canScroll ? look::kGlyph : look::kPrompt);
}
