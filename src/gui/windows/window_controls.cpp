/*
 * Finds a window's controls by id and changes their place, state and hints. The tag of a view
 * serves as its id, and AddControl sets it. Rectangles that callers pass or get are the visible
 * ones; FrameFor and GetControlRect convert them to and from the frame with the control's insets.
 * If there is no view, or no control with the id, setters do nothing and getters return null,
 * false, 0 or an empty rectangle.
 */
#include "gui/windows/window_controls.h"

#include <vector>

#include "corelib/text/format.h"
#include "platform/controls.h"

using platform::Rect;
using platform::View;

namespace {

// The margin that a control keeps free inside its frame. It isn't part of the visible rectangle.
platform::Insets InsetsOf(const View& view) {
    const auto* control = dynamic_cast<const platform::Control*>(&view);
    return control ? control->insets : platform::Insets();
}

// With insets of 2 on each side, a visible rectangle at 10, 20 of 80 by 24 gets a frame at 8, 18
// of 84 by 28.
Rect FrameFor(const View& view, Rect seen) {
    const platform::Insets inside = InsetsOf(view);
    return {seen.x - inside.l, seen.y - inside.t, seen.w + inside.l + inside.r, seen.h + inside.t + inside.b};
}

}  // namespace

// Direct children come first, then the views beside this one, so a page can reach controls next to
// it. Last, a field inside an LFieldHolder answers to the holder's tag plus 1: with a holder
// tagged 100, id 101 finds its field, unless a child or sibling has the tag 101.
View* FindControlById(const View& view, int id) {
    for (View* child : view.children()) {
        if (child->tag == id) return child;
    }
    const std::vector<View*> siblings = view.parent() ? view.parent()->children() : std::vector<View*>();
    for (View* sibling : siblings) {
        if (sibling->tag == id) return sibling;
    }
    for (View* child : view.children()) {
        const auto* const holder = child->tag == id - 1 ? dynamic_cast<const LFieldHolder*>(child) : nullptr;
        if (holder) return holder->GetFieldView();
    }
    return nullptr;
}

View* LWindowControls::FindControl(int id) const { return view_ ? FindControlById(*view_, id) : nullptr; }

void LWindowControls::AddControl(int id, platform::Ref<View> control) {
    if (!view_) return;
    control->tag = id;
    view_->insert(control);
}

void LWindowControls::AddControl(int id, platform::Ref<View> control, Rect at) {
    control->setFrame(FrameFor(*control, at));
    AddControl(id, std::move(control));
}

void LWindowControls::ShowControl(int id, bool show) {
    if (View* control = FindControl(id)) control->setHidden(!show);
}

// Both ends are included, and ids without a control are skipped.
void LWindowControls::ShowControlRange(int firstId, int lastId, bool show) {
    for (int id = firstId; id <= lastId; ++id) ShowControl(id, show);
}

void LWindowControls::EnableControl(int id, bool enable) {
    if (View* control = FindControl(id)) control->setEnabled(enable);
}

bool LWindowControls::IsControlEnabled(int id) const {
    const View* const control = FindControl(id);
    return control && control->enabled();
}

void LWindowControls::SetControlRect(int id, Rect rect) {
    if (View* control = FindControl(id)) control->setFrame(FrameFor(*control, rect));
}

Rect LWindowControls::GetControlRect(int id) const {
    const View* const control = FindControl(id);
    if (!control) return {};
    const platform::Insets inside = InsetsOf(*control);
    const Rect frame = control->frame();
    return {frame.x + inside.l, frame.y + inside.t, frame.w - inside.l - inside.r, frame.h - inside.t - inside.b};
}

double LWindowControls::GetButtonWidth(int id) const {
    const auto* button = FindControl<platform::Button>(id);
    return button ? button->naturalSize().w : 0;
}

void LWindowControls::ShowBubbleTip(int id, const std::string& text, const std::string& title) {
    // The old tip goes away even if the new control isn't found.
    HideBubbleTip();
    const View* const control = FindControl(id);
    if (control) view_->bubbleTip.ShowAtControl(*control, title.empty() ? text : title + '\n' + text);
}

void LWindowControls::ShowWindowBubbleTip(const std::string& text, platform::Point onScreen) {
    if (view_) view_->bubbleTip.ShowAtPoint(*view_, text, onScreen);
}

void LWindowControls::HideBubbleTip() {
    if (view_) view_->bubbleTip.Hide();
}

void LWindowControls::SetToolTip(int id, const std::string& text, LShortcuts shortcuts) {
    View* const control = FindControl(id);
    if (!control) return;
    // The control's id is looked up as a command id, so a button whose command has a shortcut
    // shows it, as in "Save (Ctrl+S)".
    const LKey key = FindKeyOfCommand(shortcuts, id);
    control->setToolTip(key == LKey() ? text : FormatString("%s (%s)", text, key.GetName()));
}

void LWindowControls::SetToolTips(std::span<const ToolTip> toolTips, LShortcuts shortcuts) {
    for (const ToolTip& row : toolTips) SetToolTip(row.id, row.text, shortcuts);
}
