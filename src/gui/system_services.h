// Programs, processes and settings of the system; see also platform/desktop.h. No operation shows messages.
#pragma once

#include <string>

#include "corelib/os/process.h"

void BringApplicationToFront();
void RevealInFinder(const std::string& path);  // selects it in the file manager; for a folder, its first file
bool OpenSoundSettings();

std::string ResolveToolPath(const std::string& tool);  // finds a program on the user's PATH; empty: none
bool IsProcessRunning(const std::string& name);        // the name of its program file
int FindRunningProcess(const std::string& program);    // by the path of its program file; 0: it doesn't run

std::string GetApplicationsFolder();  // of the user; each installed program has a folder there

// Returns the command that starts an application with these files or options. It looks in the user's applications, then
// for a desktop entry, then on the PATH. Empty: it isn't installed.
LCommand FindApplication(const std::string& name, const std::vector<std::string>& arguments = {});

LDescriptor WatchApplicationQuit(int process);  // readable when the process ends; none: it isn't running

// Waits until a new process has probably opened its first window. Failed: it has ended.
LResult WaitApplicationToLaunch(LTaskContext& task, int process);

// Asks for the password, and runs a tool as administrator. Cancelled: the user has refused.
LRunResult RunWithPrivileges(LTaskContext& task, const LCommand& command);

std::string ReadReferralCode();  // of the partner who has recommended the program; "": none
