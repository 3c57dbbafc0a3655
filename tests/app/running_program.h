// The program itself, in a process of its own.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "corelib/os/descriptor.h"

// While it lives, programs that are started have a home folder and a session that are empty and theirs alone.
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
    ~RunningProgram();  // kills it
    RunningProgram(const RunningProgram&) = delete;
    RunningProgram& operator=(const RunningProgram&) = delete;

    // A command for its driver, as "key Return" or "tree", and the answer. After a crash the process that asks about it
    // is the one to answer.
    std::string Do(const std::string& command) const;
    void Tell(const std::string& command) const;  // one that ends it, so that no answer may come

    int Id() const { return id_; }
    bool IsRunning();
    int Wait();  // for its end: the exit code, or the signal that ended it as a negative number

private:
    bool Reap(int options);

    int id_ = -1;
    std::optional<int> exit_;
    LDescriptor commands_, answers_;
};
