// Runs a system look-up that can't be interrupted. It gets a separate thread, which ends by itself if the caller stops
// waiting.
#pragma once

#include <memory>
#include <system_error>
#include <thread>
#include <utility>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

template <class Answer, class LookUp>
LResult LookUpAside(LTaskContext& task, int timeoutMs, Answer& answer, LookUp lookUp) {
    struct Shared {
        Answer answer;
        LSignalObject arrived;
    };
    const auto shared = std::make_shared<Shared>();
    try {
        std::thread([shared, lookUp = std::move(lookUp)] {
            shared->answer = lookUp();
            shared->arrived.Set();
        }).detach();
    } catch (const std::system_error&) {  // thrown if the thread can't be started
        return LResult::Failed;
    }
    const LWait wait = task.WaitSignal(shared->arrived, timeoutMs);
    if (wait != LWait::Ready) return wait == LWait::Stopped ? LResult::Cancelled : LResult::Failed;
    answer = std::move(shared->answer);
    return LResult::Done;
}
