// Installs the program for the current user: "morvane -installer" copies the program and its resources into the user's
// folder of applications, and starts the copy. The first start of each version then prepares the files that all
// versions share.
#pragma once

#include "app/program/hand_over.h"
#include "corelib/os/program.h"

bool IsInstallerStart();                           // true for "morvane -installer", except in the installed copy
bool InstallProgram(const LArguments& arguments);  // passes the arguments on to the copy
int ReportFailedInstallation();                    // tells the user, and returns the exit code

// True at the first start of a version, after an installation, and if files that RunFirstRunInstallation creates are
// missing.
bool NeedsInstallationStep();
// False if the user has chosen another language, and the program in that language was started instead.
bool RunFirstRunInstallation();
void FinishInstallation();  // call it at the end of a run; adds the program to the desktop's menu

void FetchRefData(LTaskContext& task);  // asks the maker's server how the user found the program

// Copies a folder into an existing one. Existing files are kept, except those that each new version replaces.
bool CopyInstallTree(const std::string& source, const std::string& target);
