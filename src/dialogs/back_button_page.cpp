/*
 * Arranges two panes with a row of titles above them, either side by side or, on a narrow page,
 * one at a time with a button that leads back. The setters store a title or content in its pane
 * and ask for a new layout. Layout decides what is visible, from the width and from `isForward_`,
 * which ShowSecondPane sets and Back clears.
 */
#include "dialogs/back_button_page.h"

#include <algorithm>
#include <cmath>
#include <utility>

using platform::Rect;

namespace {

enum Id { kHeader = 1500, kTitle, kBack };

constexpr double kTopHeight = 2 * kButtonRowMargin + kButtonHeight;
constexpr double kIndent = UnitX(1.25);

}  // namespace

void LBackButtonPage::Build() {
    CreateStaticText(kHeader, first_.title, {.cut = LStaticTextFormat::CutEnd});
    CreateStaticText(kTitle, second_.title, {.cut = LStaticTextFormat::CutEnd});
    CreateButton(kBack, backText);
}

void LBackButtonPage::OnCommand(int id, int notifyCode) {
    if (id != kBack) return LEmbeddedWindow::OnCommand(id, notifyCode);
    Back();
}

// The contents of the panes

void LBackButtonPage::SetContent(Pane& pane, std::unique_ptr<LGUILayoutItem> content) {
    // The old item is about to be deleted, but its controls belong to the page and would stay
    // visible.
    if (pane.content) pane.content->Show(false);
    pane.content = std::move(content);
    if (pane.content) pane.content->Show(false);  // hidden until it has its place
    // Matches the hidden content, so that the next layout sees a change and shows it. If an
    // earlier `true` stayed, Place would skip Show and the new content would remain hidden.
    pane.shown = false;
    Relayout();
}

void LBackButtonPage::SetFirstContent(std::unique_ptr<LGUILayoutItem> content) {
    SetContent(first_, std::move(content));
}
void LBackButtonPage::SetSecondContent(std::unique_ptr<LGUILayoutItem> content) {
    SetContent(second_, std::move(content));
}

void LBackButtonPage::SetHeader(const std::string& text) {
    first_.title = text;
    SetStaticText(kHeader, text);
    Relayout();
}

void LBackButtonPage::SetTitle(const std::string& text) {
    second_.title = text;
    SetStaticText(kTitle, text);
    Relayout();
}

// Changing the pane

void LBackButtonPage::ShowSecondPane() {
    // Also remembered on a wide page, so the second pane stays visible if the page becomes narrow
    // later.
    isForward_ = true;
    Relayout();
    OnSecondPaneShown();
}

void LBackButtonPage::Back() {
    // Cleared first, since the setters below already ask for a layout.
    isForward_ = false;
    if (clearsOnBack) {
        SetTitle({});
        SetSecondContent(nullptr);
    }
    Relayout();
    OnBack();
}

// Layout

void LBackButtonPage::Place(Pane& pane, bool shows, Rect area) {
    if (!pane.content) return;
    if (std::exchange(pane.shown, shows) != shows) pane.content->Show(shows);
    if (shows) pane.content->Place(area);
}

double LBackButtonPage::GetFirstWidth(double width) {
    const double level = GetLayoutLevel(width);
    const auto column = [=](const Pane& pane, const Share& share, int index) {
        if (pane.content) pane.content->Measure(level);
        const double needed = share.needsWidth && pane.content ? std::ceil(pane.content->size.width) : 0;
        return LLayoutAxis::Cell{.first = index, .size = needed, .weight = share.weight, .maximum = kUnlimited};
    };
    const LLayoutAxis::Cell columns[] = {column(first_, firstShare, 0), column(second_, secondShare, 1)};
    LLayoutAxis panes;
    panes.Measure(2, columns);
    panes.Stretch(width);
    // Content that needs more than the page has would otherwise give the second pane a negative
    // width.
    return std::min(width, panes.Edge(1));
}

// The titles and the button are in one row. Both panes begin below it.
void LBackButtonPage::Layout(Rect area) {
    // Has to be set first, because IsSecondPaneShown reads it.
    isNarrow_ = GetLayoutLevel(area.w) <= narrowLevel;
    const bool showsFirst = !isNarrow_ || !isForward_, showsSecond = IsSecondPaneShown();
    const bool showsBack = isNarrow_ && isForward_;
    const bool showsHeader = showsFirst && !first_.title.empty(), showsTitle = showsSecond && !second_.title.empty();
    const double top = area.y + (showsBack || showsHeader || showsTitle ? kTopHeight : 0);
    const double height = std::max(0.0, area.bottom() - top);
    // At a width of 300, a narrow page gives a `split` of 300 for the first pane alone, or 0 after
    // going forward, when the second pane gets all 300.
    const double split = isNarrow_ ? (isForward_ ? 0 : area.w) : GetFirstWidth(area.w);
    Place(first_, showsFirst, {area.x, top, split, height});
    Place(second_, showsSecond, {area.x + split, top, area.w - split, height});

    // The title moves right by `back` only while the button is there.
    const double y = area.y + kButtonRowMargin, back = showsBack ? GetButtonWidth(kBack) + kIndent : 0;
    ShowControl(kHeader, showsHeader);
    ShowControl(kTitle, showsTitle);
    ShowControl(kBack, showsBack);
    SetControlRect(kHeader, {area.x + kIndent, y, split - 2 * kIndent, kButtonHeight});
    SetControlRect(kBack, {area.x + kIndent, y, GetButtonWidth(kBack), kButtonHeight});
    SetControlRect(kTitle, {area.x + split + kIndent + back, y, area.w - split - 2 * kIndent - back, kButtonHeight});
}
