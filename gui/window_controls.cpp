/*
 * Finds controls by the id in their tag, each lookup a new search of the view tree, and changes or
 * measures them. The lookups go through FindControlById and need view_; without a window or a
 * match nothing is touched and getters give zeros. Rectangles pass through the control's insets,
 * outwards on setting and inwards on getting.
 */
#include "gui/window_controls.h"

#include <vector>

#include "platform/controls.h"

using platform::Rect;
using platform::View;

namespace {

// What a control keeps free inside its frame is no part of what the eye sees.
platform::Insets insetsOf(const View& view) {
    const auto* control = dynamic_cast<const platform::Control*>(&view);
    return control ? control->insets : platform::Insets();
}

}  // namespace

View* FindControlById(const View& view, int id) {
    for (View* child : view.children()) {
        // A group's own tag is compared before those of its parts, and its parts come before the
        // next child.
        if (child->tag == id) return child;
        const std::vector<View*> parts = child->children();
        if (parts.empty() || !dynamic_cast<LControlGroup*>(child)) continue;
        for (View* part : parts) {
            if (part->tag == id) return part;
        }
    }
    if (!view.parent()) return nullptr;
    // The parent's children include the view itself, so its own id is found too; parts of sibling
    // groups aren't searched.
    for (View* sibling : view.parent()->children()) {
        if (sibling->tag == id) return sibling;
    }
    return nullptr;
}

View* LWindowControls::FindControl(int id) const { return view_ ? FindControlById(*view_, id) : nullptr; }

void LWindowControls::AddControl(int id, platform::Ref<View> control) {
    if (!view_) return;
    control->tag = id;
    view_->insert(control);
}

void LWindowControls::ShowControl(int id, bool show) {
    if (View* control = FindControl(id)) control->setHidden(!show);
}

void LWindowControls::EnableControl(int id, bool enable) {
    if (View* control = FindControl(id)) control->setEnabled(enable);
}

void LWindowControls::SetControlRect(int id, Rect rect) {
    View* const control = FindControl(id);
    if (!control) return;
    // With insets of 2 on the left and 3 on the right, x 10 and width 100 become a frame at 8, 105
    // wide.
    const platform::Insets inside = insetsOf(*control);
    control->setFrame(
        {rect.x - inside.l, rect.y - inside.t, rect.w + inside.l + inside.r, rect.h + inside.t + inside.b});
}

Rect LWindowControls::GetControlRect(int id) const {
    const View* const control = FindControl(id);
    if (!control) return {};
    const platform::Insets inside = insetsOf(*control);
    const Rect frame = control->frame();
    return {frame.x + inside.l, frame.y + inside.t, frame.w - inside.l - inside.r, frame.h - inside.t - inside.b};
}

double LWindowControls::GetButtonWidth(int id) const {
    const auto* button = FindControl<platform::Button>(id);
    return button ? button->naturalSize().w : 0;
}
