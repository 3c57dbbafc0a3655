// Runs long work in a second process of this program, started as "morvane -exe NAME", so that the editor survives if
// the work crashes or needs too much memory. Progress, messages and requests to stop are passed on through task
// contexts on both sides.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/os/program.h"
#include "corelib/threads/task_context.h"

// Called by the editor. `block` is sent to the worker, which returns a result of the same length. If the worker reports
// nothing for two hours, or for two minutes if `quick` is set, it counts as hanging and is killed.
LResult RunWorkerProcess(LTaskContext& task, const std::string& name, std::string& block, bool quick = false,
                         const std::string& program = GetExecutablePath());

// The task context of the worker. It talks to the editor through two descriptors, and must be used by only one thread.
class LConsoleTaskContext : public LTaskContext {
public:
    LConsoleTaskContext(int input, int output) : input_(input), output_(output) {}

    bool ShouldStop() override;  // also true if the editor has ended
    bool Sleep(uint32_t milliseconds) override;
    LWait WaitAny(const LWaitSet& set, int timeoutMs = -1) override;

    void SetStatus(const std::string& text) override;
    void SetStatusLine(const std::string& text, unsigned line = 0) override;
    void SetProgress(double fraction) override;
    void BeginIndeterminateProgress() override;
    void EndIndeterminateProgress() override;

    std::string ReadInput(size_t length);  // the editor's block; shorter if the editor has ended
    void Finish(LResult result, std::string_view block = {});

private:
    void Send(uint8_t tag, std::string_view data = {});
    void SendText(uint8_t tag, std::string_view text);

    const int input_, output_;
    int64_t nextHeartbeat_ = 0, nextProgress_ = 0;  // in milliseconds
};

// A function that can run in a worker. It ends by calling Finish.
using LExeSubprogram = std::function<LResult(LConsoleTaskContext& task)>;
void AddExeSubprogram(const std::string& name, LExeSubprogram run);
LResult RunExeSubprogram(const std::string& name);  // uses standard input and output
