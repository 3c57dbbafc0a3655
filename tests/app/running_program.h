// Runs the program in a separate process.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "corelib/os/descriptor.h"

// Gives the started programs an empty home folder and a separate session.
class FreshHome {
public:
    FreshHome();
    ~FreshHome();
    FreshHome(const FreshHome&) = delete;
    FreshHome& operator=(const FreshHome&) = delete;

    const std::string folder;

private:
    const std::string usualHome_, usualRuntime_;
};

class RunningProgram {
public:
    explicit RunningProgram(const std::vector<std::string>& arguments = {});
    ~RunningProgram();  // kills the program
    RunningProgram(const RunningProgram&) = delete;
    RunningProgram& operator=(const RunningProgram&) = delete;

    // Sends a command such as "key Return" or "tree" to the program's driver, and returns the answer. After a
    // crash the process that asks about it answers.
    std::string Do(const std::string& command) const;
    void Tell(const std::string& command) const;  // doesn't wait for an answer; for commands that end the program

    int Id() const { return id_; }
    bool IsRunning();
    // Waits until the program ends; returns its exit code, or the negative number of the signal that killed it.
    int Wait();

private:
    bool Reap(int options);

    int id_ = -1;
    std::optional<int> exit_;
    LDescriptor commands_, answers_;
};
