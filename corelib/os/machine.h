// What kind of machine this is, for reports. Its memory is in memory.h.
#pragma once

#include <string>

int GetProcessorCount();
std::string GetProcessorName();
std::string GetSystemName();  // "Debian GNU/Linux 12 (bookworm)"
std::string GetHostName();
std::string GetLoginName();
