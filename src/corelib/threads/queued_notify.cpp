/*
 * Posts calls to the main thread and drops those whose owner was detached. A handler and its links
 * share one flag, tested when a call is posted and again when it runs. LThreadQueuedNotify and
 * LPostingTaskContext build on this.
 */
#include "corelib/threads/queued_notify.h"

#include <utility>

#include "corelib/threads/main_thread.h"

void LNotifyLink::PostNotifyData(std::function<void()> call) const {
    if (!*attached_) return;
    PostToMainThread([attached = attached_, call = std::move(call)] {
        if (*attached) call();
    });
}

void LThreadQueuedNotify::Notify() {
    if (IsMainThread()) {
        Call();
    } else if (!posted_.exchange(true)) {
        handler_.PostNotifyData([this] {
            // Cleared before the handler runs, so that a Notify during it posts again and isn't
            // lost.
            posted_ = false;
            Call();
        });
    }
}

void LThreadQueuedNotify::Call() const {
    // This copy keeps the function alive if the handler destroys the object.
    const auto onNotify = onNotify_;
    (*onNotify)();
}

void LPostingTaskContext::SetStatus(const std::string& text) {
    inner_.SetStatus(text);
    // Captures the receiver itself, not this, so the call may outlive this context.
    link_.PostNotifyData([&receiver = receiver_, text] { receiver.SetStatus(text); });
}

void LPostingTaskContext::SetStatusLine(const std::string& text, unsigned line) {
    inner_.SetStatusLine(text, line);
    link_.PostNotifyData([&receiver = receiver_, text, line] { receiver.SetStatusLine(text, line); });
}

void LPostingTaskContext::SetProgress(double fraction) {
    inner_.SetProgress(fraction);
    link_.PostNotifyData([&receiver = receiver_, fraction] { receiver.SetProgress(fraction); });
}

void LPostingTaskContext::BeginIndeterminateProgress() {
    inner_.BeginIndeterminateProgress();
    link_.PostNotifyData([&receiver = receiver_] { receiver.BeginIndeterminateProgress(); });
}

void LPostingTaskContext::EndIndeterminateProgress() {
    inner_.EndIndeterminateProgress();
    link_.PostNotifyData([&receiver = receiver_] { receiver.EndIndeterminateProgress(); });
}
