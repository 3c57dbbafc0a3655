// The program installs itself: "morvane -installer" copies it with its resources into the user's own folder of
// applications, and starts the copy. The first start of each version then prepares what all versions share.
#pragma once

#include "app/program/hand_over.h"
#include "corelib/os/program.h"

bool IsInstallerStart();                           // and this isn't the installed copy itself
bool InstallProgram(const LArguments& arguments);  // these go to the copy
int ReportFailedInstallation();                    // gives the exit code

// True at the first start of a version, after an installation, and when files that the step made are missing.
bool NeedsInstallationStep();
bool RunFirstRunInstallation();  // false: the user has chosen the program in another language, and that one started
void FinishInstallation();       // at the end of a run: adds the program to the desktop's menu

void FetchRefData(LTaskContext& task);  // from the maker: how the user came to the program

// Copies a folder over an existing one. Files that are there already stay, except for those that the program replaces
// with each version.
bool CopyInstallTree(const std::string& source, const std::string& target);
