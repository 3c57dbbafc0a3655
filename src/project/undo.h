// Undo, redo and recovery after a crash. Before every edit the whole project is saved as a numbered snapshot; going
// back reads one of them. They stay when the program dies, and the latest is what the next start offers to open.
//
//   undo.PushSnapshot("Удалить объекты", project, &panes);
//   composition.DeleteSelectedObjects();
#pragma once

#include <string>
#include <vector>

#include "model/clipboard.h"
#include "project/project_file.h"

class MVManagerUndo {
public:
    static std::string GetSnapshotFolder();
    // What was on the screen before the last edit, or after the last undo or redo; "" when nothing was left behind.
    static std::string FindLatestSnapshot(const std::string& folder = GetSnapshotFolder());

    // The snapshots of an earlier run stay until the first one of this run.
    explicit MVManagerUndo(std::string folder = GetSnapshotFolder());
    ~MVManagerUndo();  // a normal end: nothing is left to recover
    MVManagerUndo(const MVManagerUndo&) = delete;
    MVManagerUndo& operator=(const MVManagerUndo&) = delete;

    void Reset();  // forgets everything: another project comes

    // Before an edit. False: it can't be undone, but those before it still can.
    bool PushSnapshot(const std::string& action, const MVProject& project, const MVProjectUi* ui);

    // False, with nothing changed, when there is no such step, when its snapshot can't be read, or when what is left
    // can't be saved and would be lost.
    bool Undo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);
    bool Redo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);

    bool CanUndo() const { return position_ >= 1; }
    bool CanRedo() const { return position_ + 1 < count_; }
    std::string GetUndoCaption() const;  // of the menu: "Отменить: Удалить объекты"
    std::string GetRedoCaption() const;

private:
    bool Save(size_t number, const MVProject& project, const MVProjectUi* ui);
    void DeleteLeftovers();  // all but the first snapshot
    bool Reload(size_t number, MVProject& project, MVClipboard& clipboard, MVProjectUi* ui);

    std::string folder_;
    size_t position_ = 0;               // of the snapshot that the next edit writes
    size_t count_ = 0;                  // of the snapshots
    std::vector<std::string> actions_;  // [i] leads from snapshot i to the next one
};
