// Undo, redo and recovery after a crash. A snapshot of the whole project is taken before and after every edit, and undo
// restores one of them. The current state is also kept on the disk; after a crash the next start offers to open it.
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
    // The file with the state after the last edit, undo or redo; "" if there is none, or if the user has saved it.
    static std::string FindLatestSnapshot(const std::string& folder = GetSnapshotFolder());
    // The file of the project that the snapshot shows; "" if it was never saved.
    static std::string GetProjectPath(const std::string& snapshot) { return MVRecoveryFile::GetProjectPath(snapshot); }

    explicit MVManagerUndo(const std::string& folder = GetSnapshotFolder());

    void Reset();  // forgets all steps, for another project
    // Call it after a project was opened: the first edit is then faster, since its snapshot can share parts.
    void KeepFirstState(const MVProject& project, const MVProjectUi* ui) { SetPresent(Take(project, ui)); }

    // Call it before an edit. False: this edit can't be undone, but earlier ones still can.
    bool PushSnapshot(const std::string& action, const MVProject& project, const MVProjectUi* ui);
    // Call it after an edit, and after each further change of the same step. False: the project is the same as before
    // the edit, and the step has been removed.
    bool KeepState(const MVProject& project, const MVProjectUi* ui);
    bool IsInEdit() const { return CanUndo() && position_ == states_.size(); }  // between PushSnapshot and KeepState

    void ProjectSaved() { recovery_.Delete(); }   // nothing to recover until the next edit
    void FinishWriting() { recovery_.Finish(); }  // before the program ends at once

    // Called once if the recovery file can't be written, with a message for the user. On the main thread.
    std::function<void(const std::string& message)> recoveryFails;

    std::string projectPath;  // the project's file, which is kept with the recovery file; "" if it was never saved

    // The limit for all states together. Beyond it the oldest ones are dropped.
    size_t mostBytes = size_t{1} << 30;

    // False, without any change, if there is no such step, or if the current state can't be kept for redo.
    bool Undo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);
    bool Redo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);

    // Call KeepCut after an edit. ReturnCut takes that edit back by a new one: what was cut is pasted again.
    void KeepCut() { beforeCut_ = CanUndo() ? states_[position_ - 1].snapshot : MVSnapshot(); }
    bool ReturnCut(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);
    // True if undo has brought back the state in which ReturnCut was called last.
    bool IsBeforeReturn() const { return CanRedo() && states_[position_].snapshot == beforeReturn_; }

    // What else the caller remembers of the current state, and gets back with that, unless many steps lie between them.
    // During an edit: of the state before.
    void SetNote(std::shared_ptr<const void> note);
    const std::shared_ptr<const void>& GetNote() const { return states_.at(position_).note; }

    size_t CountSteps() const { return position_; }  // that can be undone
    bool CanUndo() const { return position_ > 0; }
    bool CanRedo() const { return position_ + 1 < states_.size(); }
    std::string GetUndoCaption() const;  // the menu's text: "Отменить: Удалить объекты"
    std::string GetRedoCaption() const;

private:
    struct State {
        MVSnapshot snapshot;
        std::string action;  // the edit that leads to the next state
        std::shared_ptr<const void> note;
    };
    MVSnapshot Take(const MVProject& project, const MVProjectUi* ui) const;
    void SetPresent(MVSnapshot snapshot);
    bool Restore(size_t position, MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);

    std::vector<State> states_;
    size_t position_ = 0;  // the index of the current state, which doesn't exist yet during an edit
    MVSnapshot beforeCut_, beforeReturn_;
    std::vector<State> undone_;  // during an edit: the current state and the undone ones, in case nothing changes
    MVRecoveryFile recovery_;
};
