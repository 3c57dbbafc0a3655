// Long work in a second process of this program, started as "morvane -exe NAME": when it crashes or eats the memory,
// the editor lives on. The worker's reports and the way to stop it go through a task context on both sides.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/os/program.h"
#include "corelib/threads/task_context.h"

// In the editor. `block` goes to the worker and comes back with its result, in the same length. A quick worker may be
// silent for two minutes, others for two hours, before they count as hanging.
LResult RunWorkerProcess(LTaskContext& task, const std::string& name, std::string& block, bool quick = false,
                         const std::string& program = GetExecutablePath());

// In the worker: speaks to the editor on two descriptors, from one thread only.
class LConsoleTaskContext : public LTaskContext {
public:
    LConsoleTaskContext(int input, int output) : input_(input), output_(output) {}

    bool ShouldStop() override;  // true also when the editor has gone
    bool Sleep(uint32_t milliseconds) override;
    LWait WaitAny(const LWaitSet& set, int timeoutMs = -1) override;

    void SetStatus(const std::string& text) override;
    void SetStatusLine(const std::string& text, unsigned line = 0) override;
    void SetProgress(double fraction) override;
    void BeginIndeterminateProgress() override;
    void EndIndeterminateProgress() override;

    std::string ReadInput(size_t length);  // the editor's block; shorter when the editor has gone
    void Finish(LResult result, std::string_view block = {});

private:
    void Send(uint8_t tag, std::string_view data = {});
    void SendText(uint8_t tag, std::string_view text);

    const int input_, output_;
    int64_t nextHeartbeat_ = 0, nextProgress_ = 0;  // milliseconds
};

// What can run as a worker. The work ends with a Finish of its own.
using LExeSubprogram = std::function<LResult(LConsoleTaskContext& task)>;
void AddExeSubprogram(const std::string& name, LExeSubprogram run);
LResult RunExeSubprogram(const std::string& name);  // on standard input and output
