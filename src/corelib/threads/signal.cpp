#include "corelib/threads/signal.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>

#include <fcntl.h>
#include <unistd.h>

namespace {

// When a thread has set a signal, threads that waited for it must see everything that it wrote before. C++ guarantees
// this for atomics, but not for pipes.
std::atomic<unsigned> setsSoFar = 0;

}  // namespace

LSignalObject::LSignalObject() {
    int ends[2];
    if (pipe2(ends, O_NONBLOCK | O_CLOEXEC) == 0) {
        readEnd_ = ends[0];
        writeEnd_ = ends[1];
    }
}

LSignalObject::~LSignalObject() {
    if (readEnd_ < 0) return;
    close(readEnd_);
    close(writeEnd_);
}

void LSignalObject::Set() {
    setsSoFar.fetch_add(1, std::memory_order_release);
    const char one = 1;
    while (write(writeEnd_, &one, 1) < 0 && errno == EINTR) {
    }  // if the pipe is full, the signal is already set
}

void LSignalObject::Drain() {
    char bytes[64];
    ssize_t got;
    do {
        got = read(readEnd_, bytes, sizeof bytes);
    } while (got > 0 || (got < 0 && errno == EINTR));
}

bool LSignalObject::Wait(int timeoutMs) const {
    LWaitSet set;
    set.Add(*this);
    return set.Poll(timeoutMs);
}

bool LWaitSet::Poll(int timeoutMs) const {
    using namespace std::chrono;
    const auto end = steady_clock::now() + milliseconds(timeoutMs);
    std::vector<pollfd> items = items_;
    while (true) {
        const int ready = poll(items.data(), items.size(), timeoutMs);
        if (ready > 0) setsSoFar.load(std::memory_order_acquire);
        if (ready >= 0 || errno != EINTR) return ready > 0;
        if (timeoutMs > 0) {
            timeoutMs =
                static_cast<int>(std::max<int64_t>(0, duration_cast<milliseconds>(end - steady_clock::now()).count()));
        }
    }
}
