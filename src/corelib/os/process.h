// Other programs, started with a list of arguments and never through a shell, so that no path can become a command.
// They share our standard error and none of our other descriptors.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/os/descriptor.h"
#include "corelib/threads/task_context.h"

// The program, by path or by name as the system finds it, and its arguments.
using LCommand = std::vector<std::string>;

struct LRunResult {
    LResult result = LResult::Failed;  // Done: it ran to its end, whatever its exit code
    int exitCode = -1;                 // -1: it never ended by itself
    std::string output;                // what it printed

    bool Succeeded() const { return result == LResult::Done && exitCode == 0; }
};

// Runs a program to its end. It is killed when the task is stopped, when the time is up and when it prints without end;
// the last two count as a failure.
LRunResult RunProgram(LTaskContext& task, const LCommand& command, int timeoutMs = -1);

// Starts a program that lives on when we end. Returns its process id; 0: it can't be started.
int LaunchProgram(const LCommand& command);

// A program to talk with. Dies with this object.
class LProcess {
public:
    LProcess() = default;
    ~LProcess() { Kill(); }
    LProcess(const LProcess&) = delete;
    LProcess& operator=(const LProcess&) = delete;

    bool Start(const LCommand& command);
    void Kill();

    int ExitDescriptor() const { return exit_.Get(); }  // ready once the program has ended
    std::optional<int> ExitCode();                      // none while it runs; -1 when a signal ended it

    int OutputDescriptor() const {
        return output_.Get();
    }                                  // ready when there is something to read, or nothing will come
    bool ReadOutput(std::string& to);  // appends what is there, up to a megabyte; false: that was all
    int InputDescriptor() const { return input_.Get(); }  // ready to write to: it takes up to 4096 bytes at once
    bool WriteInput(std::string_view data);               // false when the program doesn't listen any more
    void CloseInput() { input_.Close(); }

private:
    int id_ = -1;
    LDescriptor exit_, output_, input_;
    std::optional<int> exitCode_;
};
