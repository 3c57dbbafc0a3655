// The program installs itself: "morvane -installer" copies it with its resources into the user's own folder of
// applications, and starts the copy. The first start of each version then prepares what all versions share.
#pragma once

#include "app/program/hand_over.h"
#include "corelib/os/program.h"

bool IsInstallerStart();                           // and this isn't the installed copy itself
bool InstallProgram(const LArguments& arguments);  // these go to the copy
int TellThatInstallationFailed();                  // gives the exit code

// The first start of a version, or the one after the installation, or something that it made has gone.
bool NeedsInstallationStep();
bool RunFirstRunInstallation();  // false: the user has chosen the program in another language, and that one started
void FinishInstallation();       // at the end of a run: gives the program its place on the desktop

void FetchRefData(LTaskContext& task);  // from the maker: how the user came to the program

// Into what may be there: other files of the user stay, but for those that belong to the program.
bool CopyInstallTree(const std::string& source, const std::string& target);
