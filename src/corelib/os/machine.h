// What kind of machine this is, for reports. Its memory is in memory.h.
#pragma once

#include <string>
#include <vector>

int GetProcessorCount();
std::string GetProcessorName();
std::vector<std::string> GetGpuNames();  // maker and model by their numbers: "10de:1c82"
std::string GetSystemName();             // "Debian GNU/Linux 12 (bookworm)"
std::string GetHostName();
bool IsRootUser();
