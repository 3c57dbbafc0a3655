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
    Background = 4,  // runs only when the processor has nothing else to do
    Normal = 20,
    High = 40,
    RealTime = 91,  // for sound; a normal priority if the system refuses it
};

// Start, stop and destroy it on the same thread. The other functions may be called on any thread.
class LThread final : public LTaskContext {
public:
    using Work = std::function<void(LTaskContext& task)>;

    LThread();
    ~LThread() { StopAndWait(); }
    LThread(const LThread&) = delete;
    LThread& operator=(const LThread&) = delete;

    // False if earlier work is still running, or if the system can't create a thread.
    bool StartThread(Work work, LThreadPriority priority = LThreadPriority::Normal);
    void SignalStop();  // doesn't wait; stays in effect until the next start
    void StopAndWait();

    bool IsRunning() const { return running_; }
    const LSignalObject& Finished() const { return finished_; }  // set while no work is running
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
    int systemId_ = 0;  // 0 after the work has ended, since the system reuses these ids
    std::thread thread_;
};

LThreadPriority GetThreadPriority();  // the priority of the calling thread

// Sets the calling thread's name for debuggers, system monitors and crash reports. Only the first 15 bytes are used.
// The main thread keeps the name of the program.
void SetThreadLogName(const std::string& name);

// Owns threads that work independently. Each is deleted after its work. The destructor stops and deletes all of them.
class LDetachedThreadsOwner {
public:
    LDetachedThreadsOwner() = default;
    ~LDetachedThreadsOwner() { StopAll(); }

    bool StartDetachedThread(LThread::Work work, LThreadPriority priority = LThreadPriority::Normal);
    void SignalAll();  // asks all threads to stop, and doesn't wait
    void StopAll();    // waits until all threads have ended; no thread can be started meanwhile
    bool IsEmpty() const;

private:
    void Leave(const LTaskContext& thread);

    mutable std::mutex lock_;
    std::list<std::unique_ptr<LThread>> threads_;
    // The thread that ended last; the next one to end deletes it, since a thread can't delete itself.
    std::unique_ptr<LThread> lastEnded_;
    bool stopping_ = false;
};
