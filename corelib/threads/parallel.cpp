#include "corelib/threads/parallel.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include <sched.h>

namespace {

// That this process may run on: fewer than the machine has in a container or under taskset.
int UsableCores() {
    cpu_set_t cores;
    return sched_getaffinity(0, sizeof cores, &cores) == 0 ? std::max(1, CPU_COUNT(&cores)) : 1;
}

struct Job {
    const std::function<void(int, int)>* band;
    int rows, bands;
    std::atomic<int> next = 0;
    std::atomic<int> done = 0;

    int Begin(int index) const { return static_cast<int>(int64_t{rows} * index / bands); }

    // Takes bands until none is left; true when this call finished the last one.
    bool Work() {
        bool last = false;
        for (int i; (i = next.fetch_add(1)) < bands;) {
            (*band)(Begin(i), Begin(i + 1));
            last = done.fetch_add(1) + 1 == bands;
        }
        return last;
    }
};

class Pool {
public:
    Pool() {
        for (int i = 1, cores = UsableCores(); i < cores; ++i) threads_.emplace_back([this] { Serve(); });
    }

    int Threads() const { return static_cast<int>(threads_.size()) + 1; }

    void Run(const std::shared_ptr<Job>& job) {
        {
            std::lock_guard guard(lock_);
            jobs_.push_back(job);
        }
        changed_.notify_all();
        job->Work();
        std::unique_lock guard(lock_);
        std::erase(jobs_, job);
        finished_.wait(guard, [&] { return job->done == job->bands; });
    }

private:
    void Serve() {
        std::unique_lock guard(lock_);
        while (true) {
            changed_.wait(guard, [&] { return !jobs_.empty(); });
            const auto job = jobs_.front();
            guard.unlock();
            const bool last = job->Work();
            guard.lock();
            std::erase(jobs_, job);  // nothing left to take
            if (last) finished_.notify_all();
        }
    }

    std::mutex lock_;
    std::condition_variable changed_, finished_;
    std::deque<std::shared_ptr<Job>> jobs_;
    std::vector<std::thread> threads_;
};

// Never ends: libraries that the bands have called tidy up when a thread ends, and at the end of the program they may
// be gone before it.
Pool& pool() {
    static Pool& instance = *new Pool;
    return instance;
}

}  // namespace

int ParallelThreads() { return pool().Threads(); }

void ParallelRows(int rows, const std::function<void(int, int)>& band, int minRows) {
    if (rows <= 0) return;
    // Four bands a thread even out rows that cost more than others.
    const int wanted = std::min(ParallelThreads() * 4, rows / std::max(1, minRows));
    if (wanted < 2 || ParallelThreads() == 1) {
        band(0, rows);
        return;
    }
    const auto job = std::make_shared<Job>();
    job->band = &band;
    job->rows = rows;
    job->bands = wanted;
    pool().Run(job);
}
