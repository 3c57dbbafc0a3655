// The user's own folder of applications: one folder each, with the program and its resources.
#pragma once

#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Moves a folder with a complete application there, in place of an earlier version. False: the earlier version stays,
// and the new one is deleted.
bool PutIntoApplications(const std::string& folder, const std::string& name);

// An application to download. It is unpacked only if its SHA-256 is the one in the settings; docs/services.md tells
// where the checksums stand.
struct LProgramArchive {
    std::string name;                    // of its folder among the applications
    std::string program;                 // the file to start in there
    std::vector<std::string> addresses;  // the first that answers; those whose host isn't set up are empty
    std::string checksumName;            // among the settings

    bool IsSetUp() const;
    std::string GetProgramPath() const;
};
LResult InstallProgramArchive(LTaskContext& task, const LProgramArchive& archive);
