// Signals between threads. A signal is a pipe, so that a thread can wait for it together with sockets and child
// processes. The event loop of the main thread can watch it as well.
#pragma once

#include <vector>

#include <poll.h>

// Any thread may set it or wait for it. It stays set until it is drained; waiting doesn't reset it.
class LSignalObject {
public:
    LSignalObject();
    ~LSignalObject();
    LSignalObject(const LSignalObject&) = delete;
    LSignalObject& operator=(const LSignalObject&) = delete;

    void Set();
    void Drain();
    bool IsSet() const { return Wait(0); }
    bool Wait(int timeoutMs = -1) const;  // true if it is set; a timeout of -1 waits forever

    int ReadEnd() const { return readEnd_; }

private:
    int readEnd_ = -1;
    int writeEnd_ = -1;
};

// The descriptors for one wait. A descriptor also counts as ready if its other side was closed.
class LWaitSet {
public:
    void Add(const LSignalObject& signal) { Add(signal.ReadEnd()); }
    void Add(int descriptor, short events = POLLIN) { items_.push_back({descriptor, events, 0}); }

    const std::vector<pollfd>& Items() const { return items_; }
    bool IsEmpty() const { return items_.empty(); }

    bool Poll(int timeoutMs) const;  // true if one is ready; continues after interruptions

private:
    std::vector<pollfd> items_;
};
