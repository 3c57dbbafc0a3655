// Desktop entries: the files "sonvelt.desktop" by which the desktop knows its applications and starts them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/os/process.h"

// The user's own entry comes before that of the machine. Empty: there is none.
std::string FindDesktopEntry(const std::string& application);

// The command that opens these files with the application. Empty: it can't be started.
LCommand ReadStartCommand(const std::string& entry, const std::vector<std::string>& arguments = {});

// The line of an entry that starts the program; `more` goes behind it, such as " %F" for the files to open.
std::string FormatStartCommand(const std::string& program, std::string_view more = {});
