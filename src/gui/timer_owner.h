// Timers with ids for the derived class. Each fires once; for periodic work set it again in OnTimer.
#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "platform/loop.h"

class LTimerOwner {
public:
    LTimerOwner() = default;
    LTimerOwner(const LTimerOwner&) = delete;
    LTimerOwner& operator=(const LTimerOwner&) = delete;

    // Callable from any thread. Ids below 0 are ignored.
    void SetTimer(int id, int milliseconds);  // if it is already running, it starts again
    void KillTimer(int id);
    void KillAllTimers();

protected:
    virtual ~LTimerOwner();
    virtual void OnTimer(int id) = 0;  // called on the main thread

private:
    std::mutex lock_;
    std::map<int, std::unique_ptr<platform::Timer>> timers_;
};
