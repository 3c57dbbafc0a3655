/*
 * Keeps the states of a project in a list in which position_ marks the current one. PushSnapshot
 * stores the state before an edit and moves position_ past the end of the list, and KeepState adds
 * the state after it there. Undo and Redo restore a neighbouring state through Restore. During an
 * edit, undone_ holds the replaced states, so that an edit without effect can put them back.
 * KeepState and Restore also pass the new current state to the recovery file.
 */
#include "project/undo.h"

#include <algorithm>
#include <utility>

#include "corelib/os/folders.h"
#include "corelib/text/format.h"

namespace {

std::string Caption(const char* withAction, const char* without, const std::string* action) {
    return action && !action->empty() ? FormatString(withAction, *action) : without;
}

}  // namespace

std::string MVManagerUndo::GetSnapshotFolder() { return MakeAppDataSubfolder("autosave"); }
std::string MVManagerUndo::FindLatestSnapshot(const std::string& folder) { return MVRecoveryFile::Find(folder); }

MVManagerUndo::MVManagerUndo(const std::string& folder) : recovery_(folder) {
    // Captures this, so the manager has to stay at its address. recoveryFails is looked up at the
    // time of the call and may be set later.
    recovery_.onFailure = [this](const std::string& message) {
        if (recoveryFails) recoveryFails(message);
    };
}

void MVManagerUndo::Reset() {
    states_.clear();
    undone_.clear();
    beforeCut_ = beforeReturn_ = {};
    position_ = 0;
    recovery_.Delete();
}

MVSnapshot MVManagerUndo::Take(const MVProject& project, const MVProjectUi* ui) const {
    // Shares parts with the current state, or during an edit, when that doesn't exist yet, with
    // the last one.
    return {project, ui, states_.empty() ? MVSnapshot() : states_[std::min(position_, states_.size() - 1)].snapshot};
}

bool MVManagerUndo::PushSnapshot(const std::string& action, const MVProject& project, const MVProjectUi* ui) {
    MVSnapshot before = Take(project, ui);
    // Returns before the list is touched, so the earlier steps survive.
    if (before.IsEmpty()) return false;
    undone_.clear();
    // With states A, B, C and B current, undone_ gets B and C, the list becomes A and the new B,
    // and position_ becomes 2, its size.
    for (size_t i = position_; i < states_.size(); ++i) undone_.push_back(std::move(states_[i]));
    states_.resize(position_);
    states_.push_back({std::move(before), action});
    ++position_;
    return true;
}

bool MVManagerUndo::KeepState(const MVProject& project, const MVProjectUi* ui) {
    MVSnapshot now = Take(project, ui);
    if (now.IsEmpty()) return true;
    if (position_ == states_.size() && CanUndo() && now == states_.back().snapshot) {
        states_.pop_back();
        // Nothing was set aside if the list had no current state before the edit. An empty entry
        // then takes the snapshot.
        if (undone_.empty()) undone_.emplace_back();
        undone_[0].snapshot = std::move(now);
        for (State& state : undone_) states_.push_back(std::move(state));
        undone_.clear();
        --position_;
        return false;
    }
    // The recovery file is written first, because the next line moves the snapshot away.
    recovery_.Write(now, projectPath);
    SetPresent(std::move(now));
    return true;
}

void MVManagerUndo::SetPresent(MVSnapshot snapshot) {
    undone_.clear();
    // Right after an edit this adds a state. Otherwise the current one gets a new snapshot and
    // keeps its action and note.
    if (position_ == states_.size()) states_.emplace_back();
    states_[position_].snapshot = std::move(snapshot);
    // Memory is measured anew after each removal, since shared parts are freed only with their
    // last user. One step always remains, and position_ moves along with the shifted list.
    while (position_ > 1 && MVSnapshot::GetMemory() > mostBytes) {
        states_.erase(states_.begin());
        --position_;
    }
}

bool MVManagerUndo::Undo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    if (!CanUndo()) return false;
    if (IsInEdit()) {  // a drag is given up: it leaves no step, and what was undone before can still be redone
        if (!RestoreProject(states_.back().snapshot.GetBytes(), project, ui)) return false;
        clipboard.RestoreCompositionLinks(project);
        // False means that the project is again as before the edit and the step is gone. Otherwise
        // the edit has become a normal step, which is undone below.
        if (!KeepState(project, ui)) return true;
    }
    if (!CanRedo()) {
        // The state of the panes has changed since the last snapshot.
        MVSnapshot now = Take(project, ui);
        // Without a new snapshot an older one of the current state will do, but during an edit
        // there is none to redo to.
        if (now.IsEmpty() && position_ == states_.size()) return false;
        if (!now.IsEmpty()) SetPresent(std::move(now));
    }
    return Restore(position_ - 1, project, clipboard, ui);
}

bool MVManagerUndo::Redo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    return CanRedo() && Restore(position_ + 1, project, clipboard, ui);
}

bool MVManagerUndo::ReturnCut(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    if (beforeCut_.IsEmpty() || !PushSnapshot("Вставить объекты", project, ui)) return false;
    beforeReturn_ = states_.back().snapshot;
    const bool isRestored = RestoreProject(beforeCut_.GetBytes(), project, ui);
    clipboard.RestoreCompositionLinks(project);
    // Closes the edit even if restoring failed. If nothing has changed, this removes the step.
    KeepState(project, ui);
    return isRestored;
}

void MVManagerUndo::SetNote(std::shared_ptr<const void> note) {
    constexpr size_t kMostNotes = 30;
    if (states_.empty()) return;
    const size_t state = std::min(position_, states_.size() - 1);
    states_[state].note = std::move(note);
    // A note for state 30 drops that of state 0, so notes set step by step remain for the last 30
    // states.
    if (state >= kMostNotes) states_[state - kMostNotes].note = nullptr;
}

std::string MVManagerUndo::GetUndoCaption() const {
    // An action belongs to the state before it, so undo reads the previous state and redo the
    // current one.
    return Caption("Отменить: %s", "Отменить", CanUndo() ? &states_[position_ - 1].action : nullptr);
}

std::string MVManagerUndo::GetRedoCaption() const {
    return Caption("Вернуть: %s", "Повторить", CanRedo() ? &states_[position_].action : nullptr);
}

bool MVManagerUndo::Restore(size_t position, MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    if (!RestoreProject(states_[position].snapshot.GetBytes(), project, ui)) return false;
    clipboard.RestoreCompositionLinks(project);
    // Moves only after the project was restored, so a failure leaves the current step as it was.
    position_ = position;
    recovery_.Write(states_[position].snapshot, projectPath);
    return true;
}
