// Other programs of ours, which this one hands work to: a sound to the sound editor, a video to the converter.
//
//   RunRelatedProgram(this, {.name = "Pictavo", .installedBy = "co"});
//
// What is missing is installed first. A dialog tells what happens and lets the user call it off, and a failure has been
// shown to them when these return.
#pragma once

#include <string>
#include <vector>

#include "corelib/os/process.h"

class LWindow;

struct LRelatedProgram {
    std::string name;  // as users know it
    std::vector<std::string> arguments = {};
    bool wait = false;             // until the user has closed it again
    std::string installedBy = {};  // noted in its settings when it had to be installed
};

bool IsProgramInstalled(const std::string& name);

LResult RunRelatedProgram(LWindow* owner, const LRelatedProgram& program);

// The same for a job that has its dialog already.
LResult StartRelatedProgram(LTaskContext& task, const LRelatedProgram& program);
LResult RunProgramAndWait(LTaskContext& task, const LCommand& command, bool wait);  // of any program

// Downloads it from the maker's server, if one is set up. The caller reports failures.
LResult InstallRelatedProgram(LTaskContext& task, const std::string& name, const std::string& installedBy);
