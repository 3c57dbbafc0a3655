// What the program asks of the system around it, beside platform/desktop.h. Failures are told by the result alone.
#pragma once

#include <string>

#include "corelib/os/process.h"

void BringApplicationToFront();
void RevealInFinder(const std::string& path);  // selected in the file manager; in a folder, its first file
bool OpenSoundSettings();

std::string ResolveToolPath(const std::string& tool);  // of a program that the user can start by name; empty: none
bool IsProcessRunning(const std::string& name);        // the name of its program file
int FindRunningProcess(const std::string& program);    // by the path of its program file; 0: it doesn't run

std::string GetApplicationsFolder();  // the user's own: what we install there has a folder each

// How to start an application with these files or options: the user's own, else as its desktop entry says, or by the
// name of its program. Empty: it isn't installed.
LCommand FindApplication(const std::string& name, const std::vector<std::string>& arguments = {});

LDescriptor WatchApplicationQuit(int process);  // ready once it has ended; none: it doesn't run

// Waits until an application that was just launched can have shown its first window. Failed: it has ended.
LResult WaitApplicationToLaunch(LTaskContext& task, int process);

// Runs a tool as administrator, once the user has given their password. Cancelled: they didn't.
LRunResult RunWithPrivileges(LTaskContext& task, const LCommand& command);

std::string ReadReferralCode();  // of whoever recommended the program; "": nobody did
