// Starts other programs of ours, for example the sound editor or the video converter.
//
//   RunRelatedProgram(this, {.name = "Pictavo", .installedBy = "co"});
//
// Missing programs are installed first. A dialog shows the progress, lets the user cancel, and reports failures.
#pragma once

#include <string>
#include <vector>

#include "corelib/os/process.h"

class LWindow;

struct LRelatedProgram {
    std::string name;  // as shown to users
    std::vector<std::string> arguments = {};
    bool wait = false;             // returns only after the user has closed the program
    std::string installedBy = {};  // written into the program's settings if it had to be installed
};

bool IsSuiteProgramInstalled(const std::string& name);

LResult RunRelatedProgram(LWindow* owner, const LRelatedProgram& program);

// The same for jobs that already show a dialog.
LResult StartRelatedProgram(LTaskContext& task, const LRelatedProgram& program);
LResult RunProgramAndWait(LTaskContext& task, const LCommand& command, bool wait);  // for any program

// Downloads the program from the maker's server, if one is set up. The caller has to report failures.
LResult InstallRelatedProgram(LTaskContext& task, const std::string& name, const std::string& installedBy);
