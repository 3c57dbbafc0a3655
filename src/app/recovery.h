// What a crash left behind: the snapshots of the undo manager are the user's last states. The next start offers the
// latest one, as soon as the user looks at the window.
#pragma once

#include <functional>

#include "editor/session.h"
#include "gui/windows/window.h"
#include "platform/loop.h"

// Make it before the session: it puts back what waits for the next start, after the undo manager has tidied up.
class MVRecovery {
public:
    explicit MVRecovery(LWindow& window) : window_(window) {}
    ~MVRecovery() { RestoreStashedAutosave(); }

    void Attach(MVEditorSession& session);
    void OfferSoon();                          // the window was activated
    std::function<void()> onNothingRecovered;  // there was nothing, or the user doesn't want it
    void Postpone();  // to the next start: the user does something else, and the snapshots will be overwritten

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
