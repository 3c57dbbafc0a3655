#include "corelib/threads/thread.h"

#include <algorithm>
#include <cassert>
#include <limits>
#include <system_error>
#include <utility>

#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

#include "corelib/threads/parallel.h"

namespace {

constexpr int kRealTimeLevel = 10;  // the system's levels are 1 to 99
constexpr int kBackgroundNice = 10;

thread_local const LThread* currentThread = nullptr;

void ApplyPriority(int systemId, LThreadPriority priority) {
    // Threads started by a real-time thread have normal priority.
    const sched_param realTime = {.sched_priority = kRealTimeLevel};
    const sched_param normal = {.sched_priority = 0};
    if (priority == LThreadPriority::RealTime &&
        sched_setscheduler(systemId, SCHED_RR | SCHED_RESET_ON_FORK, &realTime) == 0) {
        return;
    }
    sched_setscheduler(systemId, SCHED_OTHER | SCHED_RESET_ON_FORK, &normal);
    const int nice = priority <= LThreadPriority::Background ? kBackgroundNice : 0;
    setpriority(PRIO_PROCESS, static_cast<id_t>(systemId), nice);
}

}  // namespace

LThread::LThread() { finished_.Set(); }

bool LThread::StartThread(Work work, LThreadPriority priority) {
    const bool haveSignals = stop_.ReadEnd() >= 0 && finished_.ReadEnd() >= 0;
    if (running_ || !haveSignals) return false;
    if (thread_.joinable()) thread_.join();
    stop_.Drain();
    finished_.Drain();
    stopped_ = false;
    priority_ = priority;
    running_ = true;
    try {
        thread_ = std::thread(&LThread::Main, this, std::move(work));
    } catch (const std::system_error&) {
        running_ = false;
        finished_.Set();
    }
    return thread_.joinable();
}

void LThread::Main(Work work) {
    currentThread = this;
    // The threads of the pool inherit the priority of the thread that first uses it, and can't raise it again. So the
    // pool is created before this thread gets a lower priority.
    if (priority_ <= LThreadPriority::Background) ParallelThreads();
    {
        std::lock_guard guard(systemIdLock_);
        systemId_ = gettid();
        ApplyPriority(systemId_, priority_);
    }
    work(*this);
    work = nullptr;  // frees everything that the function holds, before others learn that the thread has ended
    {
        std::lock_guard guard(systemIdLock_);
        systemId_ = 0;
    }
    running_ = false;
    finished_.Set();
}

void LThread::SignalStop() {
    stopped_ = true;
    stop_.Set();
}

void LThread::StopAndWait() {
    assert(thread_.get_id() != std::this_thread::get_id());
    SignalStop();
    if (thread_.joinable()) thread_.join();
}

void LThread::SetThreadPriority(LThreadPriority priority) {
    std::lock_guard guard(systemIdLock_);
    if (priority_.exchange(priority) != priority && systemId_) ApplyPriority(systemId_, priority);
}

bool LThread::Sleep(uint32_t milliseconds) {
    constexpr uint32_t kLongest = std::numeric_limits<int>::max();
    return stop_.Wait(milliseconds > kLongest ? -1 : static_cast<int>(milliseconds));
}

LWait LThread::WaitAny(const LWaitSet& set, int timeoutMs) {
    LWaitSet withStop = set;
    withStop.Add(stop_);
    if (!withStop.Poll(timeoutMs)) return LWait::TimedOut;
    return stopped_ ? LWait::Stopped : LWait::Ready;
}

LThreadPriority GetThreadPriority() {
    return currentThread ? currentThread->priority_.load() : LThreadPriority::Normal;
}

void SetThreadLogName(const std::string& name) {
    constexpr size_t kLongest = 15;
    const bool isMain = gettid() == getpid();
    if (!isMain) pthread_setname_np(pthread_self(), name.substr(0, kLongest).c_str());
}

bool LDetachedThreadsOwner::StartDetachedThread(LThread::Work work, LThreadPriority priority) {
    std::lock_guard guard(lock_);  // held until the thread has started, so that it can't end before it is in the list
    if (stopping_) return false;
    threads_.push_back(std::make_unique<LThread>());
    const bool started = threads_.back()->StartThread(
        [this, work = std::move(work)](LTaskContext& task) mutable {
            work(task);
            work = nullptr;
            Leave(task);
        },
        priority);
    if (!started) threads_.pop_back();
    return started;
}

void LDetachedThreadsOwner::Leave(const LTaskContext& thread) {
    std::unique_ptr<LThread> previous;  // destroyed after the lock is released
    std::lock_guard guard(lock_);
    const auto found =
        std::find_if(threads_.begin(), threads_.end(), [&](const auto& t) { return t.get() == &thread; });
    if (found == threads_.end()) return;  // StopAll has taken it, and waits for it
    previous = std::exchange(lastEnded_, std::move(*found));
    threads_.erase(found);
}

void LDetachedThreadsOwner::SignalAll() {
    std::lock_guard guard(lock_);
    for (const auto& thread : threads_) thread->SignalStop();
}

void LDetachedThreadsOwner::StopAll() {
    SignalAll();
    std::list<std::unique_ptr<LThread>> ending;
    std::unique_lock guard(lock_);
    stopping_ = true;
    ending.swap(threads_);
    if (lastEnded_) ending.push_back(std::move(lastEnded_));
    guard.unlock();
    ending.clear();  // waits for each thread
    guard.lock();
    stopping_ = false;
}

bool LDetachedThreadsOwner::IsEmpty() const {
    std::lock_guard guard(lock_);
    return threads_.empty();
}
