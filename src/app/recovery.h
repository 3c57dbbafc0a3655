// Recovers a project after a crash. The snapshots of the undo manager contain the user's last changes. The next start
// offers the latest snapshot before it opens anything else.
#pragma once

#include "editor/session.h"
#include "gui/windows/window.h"

// Create it before the session, so that it is destroyed later: after the undo manager has deleted its own snapshots,
// the destructor puts back the one that is kept for the next start.
class MVRecovery {
public:
    explicit MVRecovery(LWindow& window) : window_(window) {}
    ~MVRecovery() { RestoreStashedAutosave(); }

    void Attach(MVEditorSession& session);
    // Offers the latest snapshot; does nothing if the user was asked before, or has begun with something else. Returns
    // true if the project has been opened again.
    bool RecoverAutosavedProject();
    // Where to save the recovered project: its own file; "" if there is none, or if it has newer work.
    const std::string& GetProjectPath() const { return projectPath_; }
    bool HasNewerFile() const { return hasNewerFile_; }  // true if the project's file has newer work
    void Postpone();  // keeps the last snapshot for the next start, before new ones overwrite it

    static void StashLastAutosave();
    static void RestoreStashedAutosave();

private:
    LWindow& window_;
    MVEditorSession* session_ = nullptr;
    bool isPending_ = true;  // true until the user was asked, or has begun with something else
    std::string projectPath_;
    bool hasNewerFile_ = false;
    LConnection recording_;
};
