// Sends calls from worker threads to an object on the main thread. The object has one of these as a member. After it is
// detached or destroyed, no more calls arrive, not even those that were posted before.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "corelib/threads/task_context.h"

// The end for worker threads. It may be copied, and may outlive the object.
class LNotifyLink {
public:
    // Runs `call` when the event loop of the main thread continues, in the order of posting. Never waits.
    void PostNotifyData(std::function<void()> call) const;

private:
    friend class LQueuedNotifyDataHandler;
    std::shared_ptr<std::atomic<bool>> attached_ = std::make_shared<std::atomic<bool>>(true);
};

//   notify_.PostNotifyData([this, rate] { ShowFrameRate(rate); });
class LQueuedNotifyDataHandler {
public:
    LQueuedNotifyDataHandler() = default;
    ~LQueuedNotifyDataHandler() { Detach(); }
    LQueuedNotifyDataHandler(const LQueuedNotifyDataHandler&) = delete;
    LQueuedNotifyDataHandler& operator=(const LQueuedNotifyDataHandler&) = delete;

    void PostNotifyData(std::function<void()> call) const { link_.PostNotifyData(std::move(call)); }
    const LNotifyLink& Link() const { return link_; }

    void Detach() { *link_.attached_ = false; }  // permanently; main thread only

private:
    LNotifyLink link_;
};

// Tells an object that there is something new. Several notifications may be joined into one.
class LThreadQueuedNotify {
public:
    explicit LThreadQueuedNotify(std::function<void()> onNotify)
        : onNotify_(std::make_shared<const std::function<void()>>(std::move(onNotify))) {}

    void Notify();  // on the main thread, the handler runs immediately

private:
    void Call() const;

    const std::shared_ptr<const std::function<void()>> onNotify_;  // shared, since the handler may destroy this object
    std::atomic<bool> posted_ = false;
    LQueuedNotifyDataHandler handler_;
};

// For work on its own thread, while a task on the main thread waits for it. Progress and messages of the work are
// passed on to that task, on the main thread. The link must be detached before the task is destroyed.
class LPostingTaskContext : public LQuietTaskContext {
public:
    LPostingTaskContext(LTaskContext& thread, LNotifyLink link, LTaskContext& receiver)
        : LQuietTaskContext(thread), link_(std::move(link)), receiver_(receiver) {}

    void SetStatus(const std::string& text) override;
    void SetStatusLine(const std::string& text, unsigned line) override;
    void SetProgress(double fraction) override;
    void BeginIndeterminateProgress() override;
    void EndIndeterminateProgress() override;

private:
    const LNotifyLink link_;
    LTaskContext& receiver_;
};
