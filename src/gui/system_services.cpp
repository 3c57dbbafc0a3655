#include "gui/system_services.h"

#include <cstdlib>
#include <filesystem>

#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/strings.h"
#include "platform/desktop.h"
#include "platform/loop.h"

namespace fs = std::filesystem;

namespace {

constexpr size_t kLongestProcessName = 15;  // the system cuts the others

constexpr int kPasswordRefused = 126;  // exit code of pkexec

// The settings of the common desktops, then a mixer that comes with most.
const LCommand kSoundSettings[] = {
    {"gnome-control-center", "sound"}, {"systemsettings", "kcm_pulseaudio"}, {"pavucontrol"}};

std::string FirstFileIn(const std::string& folder) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        if (entry->is_regular_file(error) && !entry->is_symlink(error)) return entry->path().string();
    }
    return {};
}

}  // namespace

void BringApplicationToFront() {
    platform::app()->unhide();
    platform::app()->activate();
}

void RevealInFinder(const std::string& path) {
    const std::string file = IsFolder(path) ? FirstFileIn(path) : std::string();
    platform::reveal(file.empty() ? path : file);
}

bool OpenSoundSettings() {
    for (const LCommand& command : kSoundSettings) {
        if (!ResolveToolPath(command[0]).empty()) return LaunchProgram(command);
    }
    return false;
}

std::string ResolveToolPath(const std::string& tool) {
    if (tool.starts_with('/')) return tool;
    const char* const variable = getenv("PATH");
    std::string_view folders = variable ? variable : "";
    while (!tool.empty() && !folders.empty()) {
        const std::string path = JoinPath(TakeUntil(folders, ":"), tool);
        if (path.starts_with('/') && !IsFolder(path) && access(path.c_str(), X_OK) == 0) return path;
        folders.remove_prefix(std::min<size_t>(1, folders.size()));
    }
    return {};
}

bool IsProcessRunning(const std::string& name) {
    std::error_code error;
    for (fs::directory_iterator process("/proc", error), end; !error && process != end; process.increment(error)) {
        const auto running = ReadWholeFile(JoinPath(process->path().string(), "comm"));
        if (running && !name.empty() && FirstLine(*running) == name.substr(0, kLongestProcessName)) return true;
    }
    return false;
}

LRunResult RunWithPrivileges(LTaskContext& task, const LCommand& command) {
    // By its full path: whoever enters the password sees what it is for.
    const std::string tool = command.empty() ? std::string() : ResolveToolPath(command[0]);
    if (tool.empty()) return {};
    LCommand whole{"pkexec", tool};
    whole.insert(whole.end(), command.begin() + 1, command.end());
    LRunResult run = RunProgram(task, whole);
    if (run.exitCode == kPasswordRefused) run.result = LResult::Cancelled;
    return run;
}

std::string ReadReferralCode() {
    return std::string(FirstLine(ReadWholeFile(JoinPath(GetResourcesFolder(), "ref.txt")).value_or("")));
}
