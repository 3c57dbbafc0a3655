// Timers by id for whoever derives from this. Each fires once; periodic work starts it again from OnTimer.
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

    // From any thread. Ids below 0 are no timers.
    void SetTimer(int id, int milliseconds);  // running already, it fires that much later than now, once
    void KillTimer(int id);
    void KillAllTimers();

protected:
    virtual ~LTimerOwner();
    virtual void OnTimer(int id) = 0;  // on the main thread

private:
    std::mutex lock_;
    std::map<int, std::unique_ptr<platform::Timer>> timers_;
};
