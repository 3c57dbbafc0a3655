#include "corelib/os/memory.h"

#include <algorithm>
#include <fstream>
#include <optional>
#include <string>

#include <sys/resource.h>

#include "corelib/text/numbers.h"

namespace {

constexpr uint64_t kAlwaysGranted = 1'000'000;  // checking takes too long for so little memory
constexpr uint64_t kUnknown = std::numeric_limits<uint64_t>::max();

// Reads a line such as "MemAvailable:   12345 kB", and returns the number in bytes.
std::optional<uint64_t> ReadMemoryFigure(const char* path, std::string_view name) {
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with(name)) return static_cast<uint64_t>(ParseInt64(line.substr(name.size()))) * 1024;
    }
    return std::nullopt;
}

}  // namespace

uint64_t GetPhysicalMemory() { return ReadMemoryFigure("/proc/meminfo", "MemTotal:").value_or(0); }
uint64_t GetFreeMemory() { return ReadMemoryFigure("/proc/meminfo", "MemFree:").value_or(0); }

uint64_t GetAvailableMemory() {
    const uint64_t host = ReadMemoryFigure("/proc/meminfo", "MemAvailable:").value_or(kUnknown);
    rlimit limit{};
    if (getrlimit(RLIMIT_DATA, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY) return host;
    const uint64_t used = ReadMemoryFigure("/proc/self/status", "VmData:").value_or(0);
    return std::min(host, limit.rlim_cur - std::min<uint64_t>(limit.rlim_cur, used));
}

bool HasMemoryFor(uint64_t bytes) { return bytes <= kAlwaysGranted || bytes <= GetAvailableMemory() / 2; }
