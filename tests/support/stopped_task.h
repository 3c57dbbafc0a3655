// A task that is cancelled after it has been asked a given number of times.
#pragma once

#include "corelib/threads/task_context.h"

class StoppedTask : public LPlainTaskContext {
public:
    explicit StoppedTask(int after = 0) : left_(after) {}

    bool ShouldStop() override {
        wasStopped_ |= left_ == 0;
        left_ -= !wasStopped_;
        return wasStopped_;
    }
    LWait WaitAny(const LWaitSet& set, int timeoutMs) override {
        return ShouldStop() ? LWait::Stopped : LPlainTaskContext::WaitAny(set, timeoutMs);
    }
    bool WasStopped() const { return wasStopped_; }

private:
    int left_;
    bool wasStopped_ = false;
};
