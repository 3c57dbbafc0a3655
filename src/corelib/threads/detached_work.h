// For work that may hang for as long as it likes, such as saving to a disk in a network whose server is gone.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Runs the work on a thread of its own, and waits for it through the task. If the task is stopped, this returns
// Cancelled at once, and the work ends by itself some time later. So it must own everything that it uses, and check
// `isStopped` before it changes anything for good. It returns false if it has failed.
LResult RunDetached(LTaskContext& task, std::function<bool(const std::atomic<bool>& isStopped)> work);

// Asks something that may take long, such as whether a file exists. Returns nothing if the task is stopped first.
template <class Answer>
std::optional<Answer> AskDetached(LTaskContext& task, std::function<Answer()> question) {
    const auto answer = std::make_shared<Answer>();
    const auto ask = [answer, question = std::move(question)](const std::atomic<bool>&) {
        *answer = question();
        return true;
    };
    return RunDetached(task, ask) == LResult::Done ? std::optional(std::move(*answer)) : std::nullopt;
}

// The same for the main thread, where nobody can stop a wait. Returns nothing if the answer takes longer than that.
template <class Answer>
std::optional<Answer> AskDetached(int longestMs, std::function<Answer()> question) {
    class Brief : public LPlainTaskContext {
    public:
        explicit Brief(int longestMs) : longestMs_(longestMs) {}
        LWait WaitAny(const LWaitSet& set, int) override { return LPlainTaskContext::WaitAny(set, longestMs_); }

    private:
        const int longestMs_;
    } task(longestMs);
    return AskDetached(static_cast<LTaskContext&>(task), std::move(question));
}
