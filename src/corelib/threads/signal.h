// Signals between threads. A signal is a pipe, so that one wait can watch it together with sockets and child processes.
// The main thread's event loop can watch it, too.
#pragma once

#include <vector>

#include <poll.h>

// Set from any thread, waited for on any thread. Stays set until drained: waiting doesn't reset it.
class LSignalObject {
public:
    LSignalObject();
    ~LSignalObject();
    LSignalObject(const LSignalObject&) = delete;
    LSignalObject& operator=(const LSignalObject&) = delete;

    void Set();
    void Drain();
    bool IsSet() const { return Wait(0); }
    bool Wait(int timeoutMs = -1) const;  // true when set; -1 waits for ever

    int ReadEnd() const { return readEnd_; }

private:
    int readEnd_ = -1;
    int writeEnd_ = -1;
};

// The descriptors that one wait watches. One counts as ready also when its other side has gone.
class LWaitSet {
public:
    void Add(const LSignalObject& signal) { Add(signal.ReadEnd()); }
    void Add(int descriptor, short events = POLLIN) { items_.push_back({descriptor, events, 0}); }

    const std::vector<pollfd>& Items() const { return items_; }
    bool IsEmpty() const { return items_.empty(); }

    bool Poll(int timeoutMs) const;  // true when one is ready; restarts after interruptions

private:
    std::vector<pollfd> items_;
};
