// What the panes tell the main window, and how far each change reaches: a step of a drag redraws the canvas alone, an
// edit of the project every pane.
#include "app/main_window.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "editor/messages.h"

// Handle gets one lambda for each type of message, and the type of the parameter decides which one
// runs. ObjectDataChanged only marks the object for the renderer and redraws nothing, while
// ObjectChanged does both. Picking an object refreshes the panes through ProjectChanged but keeps
// the frames, since a selection doesn't change the picture.
bool MainDialog::OnMessage(const LWindowMessage& message) {
    return message.Handle(
        [&](const editor::RecordUndoStep& step) { RecordUndoStep(step.name); },
        [&](const editor::ObjectDataChanged& change) { render_.MarkObjectChanged(change.object); },
        [&](const editor::ObjectChanged& change) { ObjectChanged(change.object); },
        [&](const editor::ObjectChangedInPlace& change) { ObjectChanged(change.object); },
        [&](const editor::EditStepDone& step) { RefreshAfterEdit(step.keepFrames); },
        [&](const editor::ProjectChanged& change) { ProjectChanged(change.keepFrames, change.lastChanged); },
        [&](const editor::ObjectsAdded& added) { ObjectsAdded(added.first, added.count); },

        [&](const editor::TextTyped& typed) { TextTyped(typed.object, typed.text); },
        [&](const editor::ObjectPicked&) { ProjectChanged(true); },
        [&](const editor::RemoveObject& removed) { RemoveObject(removed.object); },
        [&](const editor::MoveObjectInStack& move) { MoveObjectInStack(move.object, move.up, move.withinSiblings); },
        [&](const editor::HoveredObjectChanged&) { controls_.RefreshCanvas(); },
        [&](const editor::FreezeCanvas& freeze) { controls_.FreezeCanvas(freeze.on); },
        [&](const editor::TogglePreviousKeyOverlay&) { TogglePreviousKeyOverlay(); },
        [&](const editor::FillNotSupported& fill) {
            ShowError(this, FormatString("Заливка не поддерживается для объекта %s", fill.kindOfObject),
                      "Неподдерживаемая заливка");
        },
        [&](const editor::EndTool&) { EndEditMode(); }, [&](const editor::ShowInfo& info) { infoBar_.Show(info.text); },
        [&](const editor::RenameSelectedObject&) { Rename(); }, [&](const editor::CutObjects&) { Cut(); },
        [&](const editor::CopyObjects&) { Copy(); }, [&](const editor::PasteObjects&) { Paste(); },

        [&](const editor::CurrentTimeChanged& time) { SetCurrentTime(time.milliseconds); },
        [&](const editor::SetCompositionDuration& change) {
            ChangeCompositionDuration(change.composition, change.milliseconds);
        },
        [&](const editor::ActiveCompositionChanged&) { ProjectChanged(); },
        [&](const editor::TimelineRefreshed&) { controls_.RefreshCanvas(); },
        [&](const editor::AddFile& file) { AddFiles({file.path}); },
        [&](const editor::RemoveUnusedCacheFiles&) { fileCache_.ClearCache(); });
}

// The widest refresh. With `keepFrames`, playback goes on and nothing is marked for the renderer;
// otherwise the player stops before the change is marked. A `lastChanged` of 0 names no parameter,
// and the composition then keeps the one it had.
void MainDialog::ProjectChanged(bool keepFrames, MVSerial lastChanged) {
    // A project without compositions counts as unmodified, even if an edit has just removed the
    // last one.
    if (project_.compositions.empty()) SetModified(false);
    if (!keepFrames) player_.Stop();
    if (MVSourceComposition* scene = project_.GetActiveComposition()) {
        if (!keepFrames) render_.MarkObjectChanged(0);
        if (lastChanged) scene->lastChangedParameter = lastChanged;
    }
    // These calls also run when no composition is active, so that the panes don't go on showing
    // one that is gone.
    controls_.ShowActiveComposition();
    UpdateControls();
}

// New objects change the contents of the panes, so redrawing the canvas as ObjectChanged does
// would not be enough. Playback is not stopped here.
void MainDialog::ObjectsAdded(MVSerial first, int) {
    render_.MarkObjectChanged(first);
    controls_.ShowActiveComposition();
    UpdateControls();
}

void MainDialog::ObjectChanged(MVSerial object) {
    // The object is marked before the canvas is refreshed, so that the redraw already knows of the
    // change. The same order is used in the other methods here that mark an object.
    render_.MarkObjectChanged(object);
    controls_.RefreshCanvas();
    UpdateClipboardCaptions();
}

void MainDialog::RefreshAfterEdit(bool keepFrames) {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    // Frames are dropped for the active composition alone, and before the redraw, which could
    // otherwise show an outdated one. With `keepFrames`, or with no active composition, only the
    // redraw remains.
    if (scene && !keepFrames) render_.Frames().DropCompositionFrames(scene->Serial());
    controls_.RefreshCanvas();
}

void MainDialog::SetCurrentTime(int64_t time) {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    // Time 0 is valid, and negative times are ignored. No upper limit is applied here. Moving to
    // another time leaves the rendered frames as they are, so a redraw is enough.
    if (!scene || time < 0) return;
    scene->currentTime = time;
    controls_.RefreshCanvas();
}
