// Recovers a project after a crash. The snapshots of the undo manager contain the user's last changes. The next start
// offers the latest snapshot as soon as the window is active.
#pragma once

#include <functional>

#include "editor/session.h"
#include "gui/windows/window.h"
#include "platform/loop.h"

// Create it before the session, so that it is destroyed later: after the undo manager has deleted its own snapshots,
// the destructor puts back the one that is kept for the next start.
class MVRecovery {
public:
    explicit MVRecovery(LWindow& window) : window_(window) {}
    ~MVRecovery() { RestoreStashedAutosave(); }

    void Attach(MVEditorSession& session);
    void OfferSoon();                          // call it when the window is activated
    std::function<void()> onNothingRecovered;  // called if there is no snapshot, or the user doesn't want it
    std::function<void()> onRecovered;
    void Postpone();  // keeps the last snapshot for the next start, before new ones overwrite it

    static void StashLastAutosave();
    static void RestoreStashedAutosave();

private:
    void RecoverAutosavedProject();
    bool OfferLatestSnapshot();

    LWindow& window_;
    MVEditorSession* session_ = nullptr;
    bool isPending_ = true;  // true until the user was asked, or has begun with something else
    platform::Timer offer_{[this] { RecoverAutosavedProject(); }};
    LConnection recording_;
};
