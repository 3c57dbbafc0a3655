// Asks the user about runs that ended badly, and lets them tell the maker.
#pragma once

#include <functional>
#include <string>

#include "corelib/base/result.h"
#include "corelib/text/dates.h"
#include "corelib/threads/task_context.h"

void CheckPreviousRun(LDateTime start);  // when it was cut off

int RunCrashHandlerMode();  // right after a crash, in a process of its own; gives its exit code

// Sends the log of a crash to the maker under a name that nobody else's has. Done: it has arrived and may go. As long
// as nothing can send it, the user gets to see the log.
using LCrashLogSender = std::function<LResult(LTaskContext& task, const std::string& path, const std::string& name)>;
void SetCrashLogSender(LCrashLogSender sender);
