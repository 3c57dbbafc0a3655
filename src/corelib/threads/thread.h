// Worker threads. The work gets its thread as task context: a stop wakes every wait of it at once.
//
//   LThread loader_;  // the last member: it stops before what its work uses is destroyed
//   loader_.StartThread([this](LTaskContext& task) {
//       while (!task.Sleep(1000)) LoadNext();
//   });
#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <thread>

#include "corelib/threads/task_context.h"

enum class LThreadPriority {
    Background = 4,  // leaves the processor to everything else
    Normal = 20,
    High = 40,
    RealTime = 91,  // sound; a normal one when the system doesn't grant it
};

// Start, stop and destroy it on one thread; everything else may be called from any.
class LThread final : public LTaskContext {
public:
    using Work = std::function<void(LTaskContext& task)>;

    LThread();
    ~LThread() { StopAndWait(); }
    LThread(const LThread&) = delete;
    LThread& operator=(const LThread&) = delete;

    // False, with nothing changed, when earlier work still runs or the system gives no thread.
    bool StartThread(Work work, LThreadPriority priority = LThreadPriority::Normal);
    void SignalStop();  // doesn't wait; holds until the next start
    void StopAndWait();

    bool IsRunning() const { return running_; }
    const LSignalObject& Finished() const { return finished_; }  // set while no work runs
    void SetThreadPriority(LThreadPriority priority);

    bool ShouldStop() override { return stopped_; }
    bool Sleep(uint32_t milliseconds) override;
    LWait WaitAny(const LWaitSet& set, int timeoutMs = -1) override;

private:
    friend LThreadPriority GetThreadPriority();
    void Main(Work work);

    LSignalObject stop_, finished_;
    std::atomic<bool> stopped_ = false, running_ = false;
    std::atomic<LThreadPriority> priority_ = LThreadPriority::Normal;
    std::mutex systemIdLock_;
    int systemId_ = 0;  // 0 outside the work, since the system reuses numbers
    std::thread thread_;
};

LThreadPriority GetThreadPriority();  // of the calling thread

// Names the calling thread for debuggers, system monitors and crash reports; at most 15 bytes count. The main thread
// keeps the program's name.
void SetThreadLogName(const std::string& name);

// Threads that nobody waits for one by one. Each is deleted after its work; their owner's end stops and deletes all.
class LDetachedThreadsOwner {
public:
    LDetachedThreadsOwner() = default;
    ~LDetachedThreadsOwner() { StopAll(); }

    bool StartDetachedThread(LThread::Work work, LThreadPriority priority = LThreadPriority::Normal);
    void SignalAll();  // doesn't wait
    void StopAll();    // waits until all have ended; meanwhile none can be started
    bool IsEmpty() const;

private:
    void Leave(const LTaskContext& thread);

    mutable std::mutex lock_;
    std::list<std::unique_ptr<LThread>> threads_;
    std::unique_ptr<LThread> lastEnded_;  // a thread can't wait for itself: the next one to end does
    bool stopping_ = false;
};
