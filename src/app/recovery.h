// What a crash left behind: the snapshots of the undo manager are the user's last states. The next start offers the
// latest one, as soon as the user looks at the window.
#pragma once

#include <functional>

#include "editor/session.h"
#include "gui/windows/window.h"
#include "platform/loop.h"

// Create it before the session: its destructor puts the snapshots that wait for the next start back after the undo
// manager has deleted its own.
class MVRecovery {
public:
    explicit MVRecovery(LWindow& window) : window_(window) {}
    ~MVRecovery() { RestoreStashedAutosave(); }

    void Attach(MVEditorSession& session);
    void OfferSoon();                          // the window was activated
    std::function<void()> onNothingRecovered;  // there was nothing, or the user doesn't want it
    void Postpone();                           // to the next start, before new snapshots overwrite these

    static void StashLastAutosave();
    static void RestoreStashedAutosave();

private:
    void RecoverAutosavedProject();
    bool OfferLatestSnapshot();

    LWindow& window_;
    MVEditorSession* session_ = nullptr;
    bool isPending_ = true;  // until the user was asked, or has begun with something else
    platform::Timer offer_{[this] { RecoverAutosavedProject(); }};
    LConnection recording_;
};
