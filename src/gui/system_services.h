// Programs, processes and settings of the system; see also platform/desktop.h. No operation shows messages.
#pragma once

#include <string>

#include "corelib/os/process.h"

void BringApplicationToFront();
void RevealInFinder(const std::string& path);  // selects it in the file manager; for a folder, its first file
bool OpenSoundSettings();

std::string ResolveToolPath(const std::string& tool);  // finds a program on the user's PATH; empty if there is none
bool IsProcessRunning(const std::string& name);        // `name` is that of the program file
int FindRunningProcess(const std::string& program);  // `program` is the path of the program file; 0 if it isn't running

std::string GetApplicationsFolder();  // of the user; each installed program has a folder there

// Returns the command that starts an application with these files or options. Looks in the user's applications, then
// for a desktop entry, then on the PATH. Returns an empty command if the application isn't installed.
LCommand FindApplication(const std::string& name, const std::vector<std::string>& arguments = {});

LDescriptor WatchApplicationQuit(int process);  // becomes readable when the process ends; empty if it isn't running

// Waits until a new process has probably opened its first window. Returns Failed if the process isn't running, or has
// ended with an error.
LResult WaitApplicationToLaunch(LTaskContext& task, int process);

// Asks for the password, and runs a tool as administrator. Returns Cancelled if the user has refused.
LRunResult RunWithPrivileges(LTaskContext& task, const LCommand& command);

std::string ReadReferralCode();  // identifies the partner who has recommended the program; "" if there is none
