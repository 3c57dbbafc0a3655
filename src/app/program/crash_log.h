// Crash logs: text files for the developers with the version, the time of the crash and the call stack.
#pragma once

#include <string>

#include "corelib/text/dates.h"

std::string GetCrashLogFolder();

// After this call, a fatal error writes a crash log, starts the program again with kCrashHandlerOption, and then ends
// this process with the original signal. The new process asks the user about the crash. It must never call this
// function: if it crashed as well, this would go on forever.
void InstallCrashCatcher();
inline constexpr char kCrashHandlerOption[] = "-crashhandler";

// Returns "" if there is no crash log since then, or if the newest one is from another version.
std::string FindNewestOwnCrashLog(LDateTime since);

// Replaces mangled function names in the log by their names in C++. A crashing program can't do that itself.
void DemangleCrashLog(const std::string& path);
