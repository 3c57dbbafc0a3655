// Desktop entries: files such as "sonvelt.desktop", in which the desktop stores how to start an application.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/os/process.h"

// The user's own entry takes precedence over that of the machine. "" if there is none.
std::string FindDesktopEntry(const std::string& application);

// The command that opens these files with the application. Empty if it can't be started.
LCommand ReadStartCommand(const std::string& entry, const std::vector<std::string>& arguments = {});

// The line of an entry that starts the program. `more` is appended, for example " %F" for the files to open.
std::string FormatStartCommand(const std::string& program, std::string_view more = {});
