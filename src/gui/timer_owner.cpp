#include "gui/timer_owner.h"

LTimerOwner::~LTimerOwner() { KillAllTimers(); }

void LTimerOwner::SetTimer(int id, int milliseconds) {
    if (id < 0) return;
    std::lock_guard guard(lock_);
    std::unique_ptr<platform::Timer>& timer = timers_[id];
    if (!timer) timer = std::make_unique<platform::Timer>([this, id] { OnTimer(id); });
    timer->start(milliseconds * 0.001);
}

void LTimerOwner::KillTimer(int id) {
    std::lock_guard guard(lock_);
    timers_.erase(id);
}

void LTimerOwner::KillAllTimers() {
    std::lock_guard guard(lock_);
    timers_.clear();
}
