// Information about this machine for reports. For its memory see memory.h.
#pragma once

#include <string>
#include <vector>

int GetProcessorCount();
std::string GetProcessorName();
std::vector<std::string> GetGpuNames();  // vendor and device numbers, for example "10de:1c82"
std::string GetSystemName();             // for example "Debian GNU/Linux 12 (bookworm)"
std::string GetHostName();
bool IsRootUser();
