/*
 * Runs work on a detached thread and waits for its signal through the task. Both sides share one
 * Run, which lives until the last of them lets go.
 */
#include "corelib/threads/detached_work.h"

#include <memory>
#include <system_error>
#include <thread>
#include <utility>

LResult RunDetached(LTaskContext& task, std::function<bool(const std::atomic<bool>& isStopped)> work) {
    struct Run {
        std::function<bool(const std::atomic<bool>&)> work;
        std::atomic<bool> isStopped = false, succeeded = false;
        LSignalObject finished;

        void operator()() {
            // Stored before the signal, since the waiting side reads it right after.
            succeeded = work(isStopped);
            finished.Set();
        }
    };
    const auto run = std::make_shared<Run>(std::move(work));
    try {
        std::thread([run] { (*run)(); }).detach();
    } catch (const std::system_error&) {  // the system can't create a thread
        (*run)();
    }
    // Work that has finished counts, even if the task was stopped meanwhile.
    if (task.WaitSignal(run->finished) != LWait::Ready && !run->finished.IsSet()) {
        run->isStopped = true;
        return LResult::Cancelled;
    }
    return run->succeeded ? LResult::Done : LResult::Failed;
}
