/*
 * Gives tasks their defaults: status and progress calls do nothing unless overridden, and
 * LPlainTaskContext blocks its thread in sleeps and waits.
 */
#include "corelib/threads/task_context.h"

#include <chrono>
#include <thread>

LWait LTaskContext::WaitSignal(const LSignalObject& signal, int timeoutMs) {
    LWaitSet set;
    set.Add(signal);
    return WaitAny(set, timeoutMs);
}

void LTaskContext::SetStatus(const std::string&) {}
void LTaskContext::SetStatusLine(const std::string&, unsigned) {}
void LTaskContext::SetProgress(double) {}
void LTaskContext::BeginIndeterminateProgress() {}
void LTaskContext::EndIndeterminateProgress() {}

bool LPlainTaskContext::Sleep(uint32_t milliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    return false;
}

LWait LPlainTaskContext::WaitAny(const LWaitSet& set, int timeoutMs) {
    // An empty set returns at once, as polling nothing with a timeout of -1 would never end.
    return !set.IsEmpty() && set.Poll(timeoutMs) ? LWait::Ready : LWait::TimedOut;
}
