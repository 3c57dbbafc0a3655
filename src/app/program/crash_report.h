// Asks users about runs that ended badly, and offers to send a report to the maker.
#pragma once

#include <functional>
#include <string>

#include "corelib/base/result.h"
#include "corelib/text/dates.h"
#include "corelib/threads/task_context.h"

void CheckPreviousRun(LDateTime start);  // `start` is the start of the previous run, which didn't end normally

int RunCrashHandlerMode();  // runs in a separate process right after a crash; returns the exit code

// Sends a crash log to the maker under a unique name. The log can be deleted if the result is Done. If no sender is
// set, the log is shown to the user instead.
using LCrashLogSender = std::function<LResult(LTaskContext& task, const std::string& path, const std::string& name)>;
void SetCrashLogSender(LCrashLogSender sender);
