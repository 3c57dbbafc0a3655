// A crash leaves a text file for the developers: which version it was, when and where it happened.
#pragma once

#include <string>

#include "corelib/text/dates.h"

std::string GetCrashLogFolder();

// From now on a fatal error writes such a log, starts the program a second time with kCrashHandlerOption, so that it
// can ask the user about it, and then ends this one as the system wants it. That second process must never call this:
// if it crashed, too, there would be no end.
void InstallCrashCatcher();
inline constexpr char kCrashHandlerOption[] = "-crashhandler";

// "": there is none since then, or the newest one is of another version.
std::string FindNewestOwnCrashLog(LDateTime since);

// Gives functions their names in C++, which a crashing program can't do.
void DemangleCrashLog(const std::string& path);
