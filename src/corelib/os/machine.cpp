#include "corelib/os/machine.h"

#include <algorithm>
#include <fstream>
#include <string_view>

#include <stdlib.h>
#include <sys/utsname.h>
#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/text/strings.h"

namespace {

// Returns the text after the separator in the first line that starts with `name`.
std::string ReadField(const char* path, std::string_view name, char separator) {
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(name)) continue;
        const size_t at = line.find(separator);
        return at == line.npos ? std::string() : std::string(TrimWhitespace(std::string_view(line).substr(at + 1)));
    }
    return {};
}

utsname SystemNames() {
    utsname names{};
    uname(&names);
    return names;
}

}  // namespace

int GetProcessorCount() { return static_cast<int>(sysconf(_SC_NPROCESSORS_CONF)); }

int GetIdleProcessorCount() {
    double busy = 0;
    return getloadavg(&busy, 1) == 1 ? std::max(0, GetProcessorCount() - static_cast<int>(busy + 0.5)) : 0;
}

std::string GetProcessorName() {
    const std::string name = ReadField("/proc/cpuinfo", "model name", ':');
    return name.empty() ? SystemNames().machine : name;
}

std::vector<std::string> GetGpuNames() {
    constexpr std::string_view kDisplays = "0x03";  // the device class of displays
    std::vector<std::string> names;
    for (LDirectoryIterator device("/sys/bus/pci/devices"); device.Next();) {
        const auto read = [&](const char* name) {
            return std::string(TrimWhitespace(ReadWholeFile(JoinPath(device.Path(), name)).value_or("")));
        };
        if (!read("class").starts_with(kDisplays)) continue;
        const std::string maker = read("vendor"), model = read("device");  // "0x10de"
        if (maker.size() > 2 && model.size() > 2) names.push_back(maker.substr(2) + ":" + model.substr(2));
    }
    return names;
}

std::string GetSystemName() {
    const std::string quoted = ReadField("/etc/os-release", "PRETTY_NAME", '=');
    if (quoted.size() > 2 && quoted.front() == '"') return quoted.substr(1, quoted.size() - 2);
    return quoted.empty() ? SystemNames().sysname : quoted;
}

std::string GetHostName() { return SystemNames().nodename; }

bool IsRootUser() {
    const char* const user = getenv("USER");
    return getuid() == 0 || (user && user == std::string_view("root"));
}
