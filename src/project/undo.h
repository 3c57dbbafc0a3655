// Undo, redo and recovery after a crash. Before and after every edit a snapshot of the whole project is taken; going
// back puts one of them in its place. The present state is also on the disk: it stays there when the program dies, and
// the next start offers to open it.
//
//   undo.PushSnapshot("Удалить объекты", project, &panes);
//   composition.DeleteSelectedObjects();
//   undo.KeepState(project, &panes);
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "model/clipboard.h"
#include "project/recovery_file.h"

class MVManagerUndo {
public:
    static std::string GetSnapshotFolder();
    // What was on the screen after the last edit, undo or redo; "" when there is none, or when the user has saved it.
    static std::string FindLatestSnapshot(const std::string& folder = GetSnapshotFolder());

    explicit MVManagerUndo(const std::string& folder = GetSnapshotFolder());

    void Reset();  // forgets everything: another project comes
    // Once that is there. Without it the first edit takes longer: there is nothing yet that its snapshot could share.
    void KeepFirstState(const MVProject& project, const MVProjectUi* ui) { SetPresent(Take(project, ui)); }

    // Before an edit. False: it can't be undone, but those before it still can.
    bool PushSnapshot(const std::string& action, const MVProject& project, const MVProjectUi* ui);
    // After an edit, also after each further change of the same step. False: the project is just as it was before the
    // edit, whose step is gone.
    bool KeepState(const MVProject& project, const MVProjectUi* ui);
    bool IsInEdit() const { return CanUndo() && position_ == states_.size(); }  // between these two

    void ProjectSaved() { recovery_.Delete(); }   // nothing is to be recovered until the next edit
    void FinishWriting() { recovery_.Finish(); }  // waits for the disk, before a sudden end of the program

    // Once, when the present state can't be written any more: what to tell the user. On the main thread.
    std::function<void(const std::string& message)> recoveryFails;

    // Of all states together; beyond that the oldest ones are given up.
    size_t mostBytes = size_t{1} << 30;

    // False, with nothing changed, when there is no such step, or when what is left can't be kept and would be lost.
    bool Undo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);
    bool Redo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);

    bool CanUndo() const { return position_ > 0; }
    bool CanRedo() const { return position_ + 1 < states_.size(); }
    std::string GetUndoCaption() const;  // of the menu: "Отменить: Удалить объекты"
    std::string GetRedoCaption() const;

private:
    struct State {
        MVSnapshot snapshot;
        std::string action;  // leads from it to the next one
    };
    MVSnapshot Take(const MVProject& project, const MVProjectUi* ui) const;
    void SetPresent(MVSnapshot snapshot);
    bool Restore(size_t position, MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);

    std::vector<State> states_;
    size_t position_ = 0;        // of the present one, which isn't there during an edit
    std::vector<State> undone_;  // during an edit: the present one and what was undone, in case that nothing changes
    MVRecoveryFile recovery_;
};
