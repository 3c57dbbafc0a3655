// Undo, redo and recovery after a crash. Before and after every edit the whole project is saved as a numbered snapshot;
// going back reads one of them. They stay when the program dies, and the next start offers to open the present one.
//
//   undo.PushSnapshot("Удалить объекты", project, &panes);
//   composition.DeleteSelectedObjects();
//   undo.KeepState(project, &panes);
#pragma once

#include <atomic>
#include <functional>
#include <string>
#include <vector>

#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "model/clipboard.h"
#include "project/project_file.h"

class MVManagerUndo {
public:
    static std::string GetSnapshotFolder();
    // What was on the screen after the last edit, undo or redo; "" when there is none, or when the user has saved it.
    static std::string FindLatestSnapshot(const std::string& folder = GetSnapshotFolder());

    // The snapshots of an earlier run stay until the first one of this run.
    explicit MVManagerUndo(std::string folder = GetSnapshotFolder());
    ~MVManagerUndo();  // a normal end: nothing is left to recover
    MVManagerUndo(const MVManagerUndo&) = delete;
    MVManagerUndo& operator=(const MVManagerUndo&) = delete;

    void Reset();  // forgets everything: another project comes

    // Before an edit. False: it can't be undone, but those before it still can.
    bool PushSnapshot(const std::string& action, const MVProject& project, const MVProjectUi* ui);
    // After an edit, also after each further change of the same step. Returns before the disk has it. False: the
    // project is just as it was before the edit, whose step is gone.
    bool KeepState(const MVProject& project, const MVProjectUi* ui);
    void ProjectSaved();   // in the user's own file: nothing is to be recovered until the next edit
    void FinishWriting();  // waits for the disk, before a sudden end of the program

    // Once, when snapshots begin to fail: what to tell the user. On the main thread.
    std::function<void(const std::string& message)> recoveryFails;

    // False, with nothing changed, when there is no such step, when its snapshot can't be read, or when what is left
    // can't be saved and would be lost.
    bool Undo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);
    bool Redo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);

    bool CanUndo() const { return position_ > oldest_; }
    bool CanRedo() const { return position_ + 1 < count_; }
    std::string GetUndoCaption() const;  // of the menu: "Отменить: Удалить объекты"
    std::string GetRedoCaption() const;

private:
    struct State {
        size_t number = 0;
        std::string bytes;
        bool isWritten = false;
    };
    bool Save(size_t number, const MVProject& project, const MVProjectUi* ui);
    bool Write(const State& state);  // on any thread
    void TellFailure(int error);
    void DeleteOlderRun(size_t newSnapshot);
    bool IsPresentWritten() const { return count_ > position_ || (last_.isWritten && last_.number == position_); }
    bool Reload(size_t number, MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);

    std::string folder_;
    size_t position_ = 0;               // of the snapshot that the next edit writes
    size_t count_ = 0;                  // of the snapshots
    std::atomic<size_t> oldest_ = 0;    // those before it have made room on a full disk
    std::vector<std::string> actions_;  // [i] leads from snapshot i to the next one
    bool folderIsOurs_ = false;         // it holds nothing of an earlier run
    bool isFailing_ = false;
    State last_;  // what was written last; the writer's own while it runs
    LQueuedNotifyDataHandler mainThread_;
    LThread writer_;
};
