// The user's folder of applications. Each application has a folder there, with the program and its resources.
#pragma once

#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Moves a folder with a complete application to the applications, and replaces an earlier version. If that fails,
// returns false, keeps the earlier version and deletes `folder`.
bool PutIntoApplications(const std::string& folder, const std::string& name);

// An application to download. It is unpacked only if its SHA-256 checksum is the one in the settings; see
// docs/services.md.
struct LProgramArchive {
    std::string name;                    // the name of its folder among the applications
    std::string program;                 // the file to start in that folder
    std::vector<std::string> addresses;  // tried in this order; empty if the host isn't set up
    std::string checksumName;            // the name of the checksum in the settings

    bool IsSetUp() const;
    std::string GetProgramPath() const;
};
LResult InstallProgramArchive(LTaskContext& task, const LProgramArchive& archive);
