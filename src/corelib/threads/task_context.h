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
    virtual bool Sleep(uint32_t milliseconds) = 0;  // returns true if the task was stopped meanwhile
    virtual LWait WaitAny(const LWaitSet& set, int timeoutMs = -1) = 0;  // a timeout of -1 waits forever
    LWait WaitSignal(const LSignalObject& signal, int timeoutMs = -1);

    // Shows a message; with a dialog, it returns after the user has closed the message.
    virtual void SetStatus(const std::string& text);
    virtual void SetStatusLine(const std::string& text, unsigned line = 0);
    virtual void SetProgress(double fraction);  // from 0 to 1
    virtual void BeginIndeterminateProgress();
    virtual void EndIndeterminateProgress();
};

// For work that can't be stopped, and whose progress nobody sees.
class LPlainTaskContext : public LTaskContext {
public:
    bool ShouldStop() override { return false; }
    bool Sleep(uint32_t milliseconds) override;
    LWait WaitAny(const LWaitSet& set, int timeoutMs) override;
};

// Passes everything on except progress, for steps that are too short to show any.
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

// A part of an operation. Its progress fills a part of the whole, and it uses the same status lines.
class LShareTaskContext : public LQuietTaskContext {
public:
    LShareTaskContext(LTaskContext& inner, double offset, double scale)
        : LQuietTaskContext(inner), offset_(offset), scale_(scale) {}

    void SetProgress(double fraction) override { inner_.SetProgress(offset_ + fraction * scale_); }

private:
    double offset_, scale_;
};

// A step of a larger operation, whose status lines are shown one line lower.
class LRangeTaskContext : public LShareTaskContext {
public:
    using LShareTaskContext::LShareTaskContext;

    void SetStatusLine(const std::string& text, unsigned line) override { inner_.SetStatusLine(text, line + 1); }
};
