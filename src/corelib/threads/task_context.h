// Every long operation gets a task context from its caller: it says when to stop, and takes messages and progress.
//
// Ask ShouldStop between units of work, and sleep and wait only through the task. If it belongs to a modal dialog, all
// of these calls run the event loop: commands, timers and other windows may run before they return.
#pragma once

#include <cstdint>
#include <string>

#include "corelib/threads/signal.h"

enum class LWait { Ready, Stopped, TimedOut };

class LTaskContext {
public:
    virtual ~LTaskContext() = default;

    virtual bool ShouldStop() = 0;
    virtual bool Sleep(uint32_t milliseconds) = 0;                       // true: stopped meanwhile
    virtual LWait WaitAny(const LWaitSet& set, int timeoutMs = -1) = 0;  // -1: never times out
    LWait WaitSignal(const LSignalObject& signal, int timeoutMs = -1);

    virtual void SetStatus(const std::string& text);  // a message for the user; a dialog returns once it was read
    virtual void SetStatusLine(const std::string& text, unsigned line = 0);
    virtual void SetProgress(double fraction);  // 0 to 1
    virtual void BeginIndeterminateProgress();
    virtual void EndIndeterminateProgress();
};

// For work that nobody waits for and nobody can stop.
class LPlainTaskContext : public LTaskContext {
public:
    bool ShouldStop() override { return false; }
    bool Sleep(uint32_t milliseconds) override;
    LWait WaitAny(const LWaitSet& set, int timeoutMs) override;
};

// Passes on everything except progress: for a step that is too short to have its own.
class LQuietTaskContext : public LTaskContext {
public:
    explicit LQuietTaskContext(LTaskContext& inner) : inner_(inner) {}

    bool ShouldStop() override { return inner_.ShouldStop(); }
    bool Sleep(uint32_t milliseconds) override { return inner_.Sleep(milliseconds); }
    LWait WaitAny(const LWaitSet& set, int timeoutMs) override { return inner_.WaitAny(set, timeoutMs); }
    void SetStatus(const std::string& text) override { inner_.SetStatus(text); }
    void SetStatusLine(const std::string& text, unsigned line) override { inner_.SetStatusLine(text, line); }

protected:
    LTaskContext& inner_;
};

// A step of a larger operation: its progress fills a part of the whole, its status lines stand one lower.
class LRangeTaskContext : public LQuietTaskContext {
public:
    LRangeTaskContext(LTaskContext& inner, double offset, double scale)
        : LQuietTaskContext(inner), offset_(offset), scale_(scale) {}

    void SetStatusLine(const std::string& text, unsigned line) override { inner_.SetStatusLine(text, line + 1); }
    void SetProgress(double fraction) override { inner_.SetProgress(offset_ + fraction * scale_); }

private:
    double offset_, scale_;
};
