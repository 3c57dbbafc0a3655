// The user's own folder of applications: one folder each, with the program and its resources.
#pragma once

#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// A folder with a whole application takes the place of an earlier one. False: that one is still there, the new one
// gone.
bool PutIntoApplications(const std::string& folder, const std::string& name);

// What a server has for us. Nothing but the file whose SHA-256 we know is ever unpacked; docs/services.md tells where
// the checksums stand.
struct LProgramArchive {
    std::string name;                    // of its folder among the applications
    std::string program;                 // the file to start in there
    std::vector<std::string> addresses;  // the first that answers; those whose host isn't set up are empty
    std::string checksumName;            // among the settings

    bool IsSetUp() const;
    std::string GetProgramPath() const;
};
LResult InstallProgramArchive(LTaskContext& task, const LProgramArchive& archive);
