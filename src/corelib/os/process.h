// Starts other programs with a list of arguments, never through a shell, so that no path can become a command. Of our
// open files, they inherit only the standard error; those of LaunchProgram also the standard output.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/os/descriptor.h"
#include "corelib/threads/task_context.h"

// The program, as a path or a name, followed by its arguments.
using LCommand = std::vector<std::string>;

struct LRunResult {
    LResult result = LResult::Failed;  // Done if the program has ended by itself, with any exit code
    int exitCode = -1;                 // -1 if the program didn't end by itself
    std::string output;                // everything that the program has printed

    bool Succeeded() const { return result == LResult::Done && exitCode == 0; }
};

// Runs a program until it ends. It is killed if the task is stopped, after the timeout, and if it prints too much; the
// last two count as failures.
LRunResult RunProgram(LTaskContext& task, const LCommand& command, int timeoutMs = -1);

// Starts a program that keeps running after we end. Returns its process id, or 0 if it can't be started.
int LaunchProgram(const LCommand& command);

// A program with which we exchange data. It is killed together with this object.
class LProcess {
public:
    LProcess() = default;
    ~LProcess() { Kill(); }
    LProcess(const LProcess&) = delete;
    LProcess& operator=(const LProcess&) = delete;

    bool Start(const LCommand& command);
    void Kill();

    int ExitDescriptor() const { return exit_.Get(); }  // becomes readable when the program has ended
    std::optional<int> ExitCode();                      // nothing while the program runs; -1 if a signal ended it

    int OutputDescriptor() const { return output_.Get(); }  // becomes readable when there is output, or at its end
    bool ReadOutput(std::string& to);  // appends the available output, at most a megabyte; false at the end
    int InputDescriptor() const { return input_.Get(); }  // becomes writable when the program accepts 4096 bytes
    bool WriteInput(std::string_view data);               // false if the program no longer reads its input
    void CloseInput() { input_.Close(); }

private:
    int id_ = -1;
    LDescriptor exit_, output_, input_;
    std::optional<int> exitCode_;
};
