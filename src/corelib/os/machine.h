// Information about this machine, for reports and for dividing work. For its memory see memory.h.
#pragma once

#include <string>
#include <vector>

int GetProcessorCount();
int GetIdleProcessorCount();  // those that had nothing to do during the last minute, on average
std::string GetProcessorName();
std::vector<std::string> GetGpuNames();  // vendor and device numbers, for example "10de:1c82"
std::string GetSystemName();             // for example "Debian GNU/Linux 12 (bookworm)"
std::string GetHostName();
bool IsRootUser();
