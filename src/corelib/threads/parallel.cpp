#include "corelib/threads/parallel.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include <sched.h>

namespace {

// The number of processors that this process may use: less than the machine has in a container or under taskset.
int UsableCores() {
    cpu_set_t cores;
    return sched_getaffinity(0, sizeof cores, &cores) == 0 ? std::max(1, CPU_COUNT(&cores)) : 1;
}

// Each thread has bands of its own, which are the same in every loop. When several loops process the same image, its
// pixels are then still in the processor's cache. Threads that have finished their bands help the others.
class Job {
public:
    Job(const std::function<void(int, int)>& band, int rows, int bands, int threads)
        : band_(band), rows_(rows), bands_(bands), shares_(static_cast<size_t>(std::min(bands, threads))) {
        for (size_t i = 0; i < shares_.size(); ++i) shares_[i].next = FirstOf(i);
    }

    // Processes bands until none is left. Returns true if this call has finished the last one.
    bool Work(size_t thread) {
        bool last = false;
        for (size_t i = 0; i < shares_.size(); ++i) {
            const size_t share = (thread + i) % shares_.size();
            const int end = FirstOf(share + 1);
            for (int band; (band = shares_[share].next.fetch_add(1)) < end;) {
                band_(Begin(band), Begin(band + 1));
                last = done_.fetch_add(1) + 1 == bands_;
            }
        }
        return last;
    }
    bool IsDone() const { return done_ == bands_; }

private:
    struct alignas(64) Share {
        std::atomic<int> next;
    };

    int Begin(int band) const { return static_cast<int>(int64_t{rows_} * band / bands_); }
    int FirstOf(size_t share) const { return static_cast<int>(static_cast<size_t>(bands_) * share / shares_.size()); }

    const std::function<void(int, int)>& band_;
    const int rows_, bands_;
    std::vector<Share> shares_;
    std::atomic<int> done_ = 0;
};

constexpr auto kLinger = std::chrono::microseconds(50);  // about as long as waking a thread takes
constexpr auto kPause = std::chrono::milliseconds(50);   // between two calls of `wait`

class Pool {
public:
    Pool() {
        for (int i = 1, cores = UsableCores(); i < cores; ++i) threads_.emplace_back([this, i] { Serve(i); });
    }

    int Threads() const { return static_cast<int>(threads_.size()) + 1; }

    void Run(const std::shared_ptr<Job>& job, const std::function<void()>& wait) {
        {
            std::lock_guard guard(lock_);
            jobs_.push_back(job);
            waiting_ = true;
        }
        changed_.notify_all();
        job->Work(0);
        Linger([&] { return job->IsDone(); });
        std::unique_lock guard(lock_);
        Remove(job);
        const auto isDone = [&] { return job->IsDone(); };
        while (wait && !finished_.wait_for(guard, kPause, isDone)) {
            guard.unlock();
            wait();
            guard.lock();
        }
        finished_.wait(guard, isDone);
    }

private:
    // Waits without sleeping. Many loops over pixels take less time than waking a thread, and often another loop
    // follows.
    template <class Condition>
    static void Linger(Condition isOver) {
        const auto end = std::chrono::steady_clock::now() + kLinger;
        while (!isOver() && std::chrono::steady_clock::now() < end) {
        }
    }

    void Remove(const std::shared_ptr<Job>& job) {
        std::erase(jobs_, job);
        waiting_ = !jobs_.empty();
    }

    void Serve(size_t thread) {
        std::unique_lock guard(lock_);
        while (true) {
            if (jobs_.empty()) {
                guard.unlock();
                Linger([&] { return waiting_.load(); });
                guard.lock();
            }
            changed_.wait(guard, [&] { return !jobs_.empty(); });
            const auto job = jobs_.front();
            guard.unlock();
            const bool last = job->Work(thread);
            guard.lock();
            Remove(job);  // all its bands have been taken
            if (last) finished_.notify_all();
        }
    }

    std::mutex lock_;
    std::condition_variable changed_, finished_;
    std::deque<std::shared_ptr<Job>> jobs_;
    std::atomic<bool> waiting_ = false;  // true if there are jobs
    std::vector<std::thread> threads_;
};

// Never destroyed: libraries that were used in bands clean up when a thread ends. At the end of the program, these
// libraries may already be gone.
Pool& GetPool() {
    static Pool& instance = *new Pool;
    return instance;
}

}  // namespace

int ParallelThreads() { return GetPool().Threads(); }

void ParallelRows(int rows, const std::function<void(int, int)>& band, int minRows, const std::function<void()>& wait) {
    if (rows <= 0) return;
    // Four bands for each thread balance rows that take longer than others.
    const int wanted = std::min(ParallelThreads() * 4, rows / std::max(1, minRows));
    if (wanted < 2 || ParallelThreads() == 1) {
        band(0, rows);
        return;
    }
    GetPool().Run(std::make_shared<Job>(band, rows, wanted, ParallelThreads()), wait);
}
