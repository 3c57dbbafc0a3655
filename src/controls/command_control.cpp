/*
 * Keeps the table of commands that a control sends for its events, and holds the functions with
 * which a window binds, focuses and finds its controls. A control is addressed by its id, which is
 * the tag of its view.
 */
#include "controls/command_control.h"

#include <algorithm>

#include "controls/text/text_input.h"
#include "gui/input/menu.h"
#include "gui/paint/paint_control.h"
#include "gui/windows/window_controls.h"
#include "platform/controls.h"
#include "platform/window.h"

using platform::View;

namespace {

// Children are searched from last to first, so the later of two overlapping siblings wins. The
// point is converted for each level: (15, 26) in a child placed at (10, 20) becomes (5, 6).
const View* DeepestAt(const View& view, platform::Point at) {
    const std::vector<View*> children = view.children();
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
        const platform::Rect frame = (*child)->frame();
        if (!(*child)->hidden() && frame.contains(at)) return DeepestAt(**child, {at.x - frame.x, at.y - frame.y});
    }
    return &view;
}

}  // namespace

void LCommandTable::SetCommand(LControlEvent event, int command) {
    // Removing the old row keeps one row for each event. Otherwise GetCommand would go on finding
    // the first, outdated one.
    std::erase_if(commands_, [&](const auto& row) { return row.first == event; });
    commands_.emplace_back(event, command);
}

int LCommandTable::GetCommand(LControlEvent event, int otherwise) const {
    const auto found =
        std::find_if(commands_.begin(), commands_.end(), [&](const auto& row) { return row.first == event; });
    return found == commands_.end() ? otherwise : found->second;
}

void LWindowControls::SetControlCommandId(int id, int command, LControlEvent event) {
    View* const view = FindControl(id);
    // A control painted inside a view takes precedence over the view itself.
    auto* const painted = dynamic_cast<LCommandTable*>(GetPaintControlOfView(view));
    if (auto* control = painted ? painted : dynamic_cast<LCommandTable*>(view)) control->SetCommand(event, command);
}

// Push and flat buttons react to Return from then on, without taking the focus. Other controls get
// the keyboard focus, or the text field found for the id does.
void LWindowControls::SetDefaultControl(int id) {
    auto* const button = FindControl<platform::Button>(id);
    if (button && (button->shape() == platform::Button::Push || button->shape() == platform::Button::Flat)) {
        button->keyEquivalent = platform::Button::Return;
        return button->update();
    }
    View* const field = FindTextField(*this, id);
    View* const control = field ? field : FindControl(id);
    if (control && control->window()) control->window()->setFocus(control);
}

// Climbs from the deepest view to the nearest one with a positive tag, so a point on an untagged
// inner part counts as its control. The result is 0 if there is none.
int LWindowControls::HitTestControl(platform::Point at) const {
    const View* view = view_ ? DeepestAt(*view_, at) : nullptr;
    while (view && view->tag <= 0) view = view->parent();
    return view ? static_cast<int>(view->tag) : 0;
}

void LWindowControls::ShowPopupMenuBelowControl(const LMenu& menu, int id) {
    const View* const control = FindControl(id);
    if (control) menu.TrackPopup(*view_->GetWindow(), control->toScreen({0, control->bounds().h}));
}
