/*
 * Shows a selector for the active composition and four buttons in one row, with the object list
 * below. Build creates the controls, Layout places them, and drags over the list are passed on to
 * it. The selector is filled again from the project after larger changes. Its items carry
 * composition serials, so a choice is turned back into a composition by its data and not by its
 * position.
 */
#include "panels/objects/object_pane.h"

#include <algorithm>

#include "controls/command_control.h"
#include "editor/commands/composition_commands.h"
#include "editor/conditions.h"
#include "gui/paint/picture_ids.h"
#include "panels/objects/composition_dialogs.h"

namespace {

enum ControlId { kObjects = 1000, kCompositions, kProperties, kCopy, kDelete, kNew };

struct Button {
    int id, picture;
    const char* toolTip;
};
// From left to right; Layout depends on this order.
constexpr Button kButtons[] = {
    {kProperties, LPicture::CompositionProperties, "Настройки композиции"},
    {kNew, LPicture::NewComposition, "Новая композиция (Ctrl+N)"},
    {kCopy, LPicture::CopyComposition, "Сделать копию композиции"},
    {kDelete, LPicture::DeleteComposition, "Удалить композицию"},
};

constexpr double kSide = 28, kGap = 4;  // sizes of the buttons, as in the timeline

}  // namespace

// Kinds of change are compared by their order in the enumeration: those before Structure leave the
// selector as it is.
MVObjectPane::MVObjectPane(MVEditorSession& session)
    : session_(session), refresh_(session, [this](const MVChange& change) {
          if (change.kind >= MVChange::Structure) RefreshCompositionSelector();
      }) {
    drops_.Accept<MVDraggedObjects>(
        [this](const MVDraggedObjects& drag, platform::Point at) { objects_.Drop(drag, at); },
        [this](const MVDraggedObjects& drag, platform::Point at) { objects_.ShowDrop(drag, at); });
    drops_.onLeave = [this] { objects_.HideDrop(); };
}

void MVObjectPane::Build() {
    CreatePullDownList(kCompositions);
    FindControl<LCommandTable>(kCompositions)->takesFocusOnClick = false;
    SetToolTip(kCompositions, "Активная композиция (Ctrl-Tab для переключения)");
    for (const Button& button : kButtons) {
        CreateButton(button.id, "", {.image = button.picture});
        SetToolTip(button.id, button.toolTip);
    }
    // The list takes its id here, before the drop target is attached to the control with that id.
    objects_.Attach(*this, kObjects);
    drops_.AttachToControl(*this, kObjects);
    objects_.Rebuild();
    RefreshCompositionSelector();
}

void MVObjectPane::Layout(platform::Rect area) {
    double x = area.right();
    // The test comes before the decrement, so the body sees 3, 2, 1, 0 and the unsigned index
    // never wraps inside it. With a right edge of 300, the buttons start at 268, 236, 204 and 172.
    for (size_t i = std::size(kButtons); i-- > 0;) {
        x -= kSide + kGap;
        SetControlRect(kButtons[i].id, {x, area.y + kGap, kSide, kSide});
    }
    // Fills what the buttons leave. If they begin at 172 and the area at 0, the selector reaches
    // from 8 to 168. In a very narrow pane the width stops at 0 instead of turning negative.
    SetControlRect(kCompositions,
                   {area.x + 2 * kGap, area.y + kGap + 2, std::max(x - area.x - 3 * kGap, 0.0), kSide - 4});
    const double top = kSide + 2 * kGap;
    SetControlRect(kObjects, {area.x, area.y + top, area.w, std::max(area.h - top, 0.0)});
}

void MVObjectPane::RefreshCompositionSelector() {
    // The refresh is set up in the constructor, so a change can arrive before there are controls.
    // Build calls this method itself at its end.
    if (!IsCreated()) return;
    const MVProject& project = session_.GetProject();
    ClearPullDownList(kCompositions);
    if (!project.GetActiveComposition()) {
        AddPullDownListItem(kCompositions, "Нет активной композиции");
        SetPullDownSelection(kCompositions, 0);
    } else {
        for (const auto& each : project.compositions) AddPullDownListItem(kCompositions, each->name, each->Serial());
        SetPullDownSelection(kCompositions, FindPullDownItemByData(kCompositions, project.activeComposition));
    }
    UpdateControls();
}

void MVObjectPane::UpdateControls() {
    // The button for a new composition is left out, because it must also work when there is no
    // composition yet.
    for (const int id : {kCompositions, kProperties, kCopy, kDelete}) EnableControl(id, HasComposition(session_));
}

void MVObjectPane::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kCompositions:
            return ChangeActiveComposition(session_,
                                           GetPullDownItemData(kCompositions, GetPullDownSelection(kCompositions)));
        case kProperties: return EditCompositionSettings(session_, *this);
        case kNew: return AskForNewComposition(session_, *this);
        case kCopy: return CopyComposition(session_);
        case kDelete: return AskToDeleteComposition(session_, *this);
        default: LEmbeddedWindow::OnCommand(id, notifyCode);
    }
}
