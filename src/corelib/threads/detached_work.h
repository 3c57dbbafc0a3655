// For work that may hang for as long as it likes, such as saving to a disk in a network whose server is gone.
#pragma once

#include <atomic>
#include <functional>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Runs the work on a thread of its own, and waits for it through the task. If the task is stopped, this returns
// Cancelled at once, and the work ends by itself some time later. So it must own everything that it uses, and check
// `isStopped` before it changes anything for good. It returns false if it has failed.
LResult RunDetached(LTaskContext& task, std::function<bool(const std::atomic<bool>& isStopped)> work);
