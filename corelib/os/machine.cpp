/*
 * Describes the machine from system files, uname, sysconf and the environment, asking anew at each
 * call. Processor and system names fall back to uname when their file or field yields nothing.
 */
#include "corelib/os/machine.h"

#include <fstream>
#include <string_view>

#include <stdlib.h>
#include <sys/utsname.h>
#include <unistd.h>

#include "corelib/text/strings.h"

namespace {

// What stands behind the separator in the first line of a system file that starts with `name`.
std::string readField(const char* path, std::string_view name, char separator) {
    // A file that cannot be opened gives no lines, so the result is empty, as for a missing field.
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(name)) continue;
        const size_t at = line.find(separator);
        return at == line.npos ? std::string() : std::string(TrimWhitespace(std::string_view(line).substr(at + 1)));
    }
    return {};
}

utsname systemNames() {
    // Zeroed, so that the names are empty strings if uname fails.
    utsname names{};
    uname(&names);
    return names;
}

}  // namespace

// Counts configured processors, including any that are offline.
int GetProcessorCount() { return static_cast<int>(sysconf(_SC_NPROCESSORS_CONF)); }

std::string GetProcessorName() {
    const std::string name = readField("/proc/cpuinfo", "model name", ':');
    return name.empty() ? systemNames().machine : name;
}

std::string GetSystemName() {
    const std::string quoted = readField("/etc/os-release", "PRETTY_NAME", '=');
    // Cuts the quotes off: "Ab" with its quotes has 4 characters, and substr(1, 2) leaves Ab.
    if (quoted.size() > 2 && quoted.front() == '"') return quoted.substr(1, quoted.size() - 2);
    return quoted.empty() ? systemNames().sysname : quoted;
}

std::string GetHostName() { return systemNames().nodename; }

std::string GetLoginName() {
    for (const char* variable : {"LOGNAME", "USER"}) {
        const char* name = getenv(variable);
        // An empty LOGNAME counts as unset and lets USER answer.
        if (name && *name) return name;
    }
    return {};
}
