// Collects changes until the event loop runs again, for panes that need time to rebuild their content.
//
//   MVPaneRefresh refresh_{session, [this](const MVChange& change) { if (change.kind >= MVChange::Structure) ... }};
#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <utility>

#include "corelib/threads/queued_notify.h"
#include "editor/session.h"

class MVPaneRefresh {
public:
    // `refresh` gets the most extensive change. Its object is 0 if several objects have changed.
    MVPaneRefresh(MVEditorSession& session, std::function<void(const MVChange& change)> refresh)
        : refresh_(std::move(refresh)),
          listening_(session.changed.Connect([this](const MVChange& change) { Add(change); })) {}

    void RefreshNow() {  // for callers that can't wait
        if (const auto change = std::exchange(gathered_, {})) refresh_(*change);
    }

private:
    void Add(const MVChange& change) {
        if (!gathered_) {
            gathered_ = change;
            pass_.PostNotifyData([this] { RefreshNow(); });
            return;
        }
        gathered_->kind = std::max(gathered_->kind, change.kind);
        gathered_->isStep = gathered_->isStep && change.isStep;
        if (gathered_->object != change.object) gathered_->object = 0;
    }

    const std::function<void(const MVChange&)> refresh_;
    std::optional<MVChange> gathered_;
    LQueuedNotifyDataHandler pass_;
    LConnection listening_;
};
