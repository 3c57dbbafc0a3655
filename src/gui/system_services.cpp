#include "gui/system_services.h"

#include <cstdlib>
#include <filesystem>

#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/desktop_entry.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "platform/desktop.h"
#include "platform/loop.h"

namespace fs = std::filesystem;

namespace {

constexpr size_t kLongestProcessName = 15;  // the system cuts longer names

constexpr int kPasswordRefused = 126, kNotAllowed = 127;  // exit codes of pkexec

// Settings of the common desktops, and a mixer that many systems have.
const LCommand kSoundSettings[] = {
    {"gnome-control-center", "sound"}, {"systemsettings", "kcm_pulseaudio"}, {"pavucontrol"}};

std::string FirstFileIn(const std::string& folder) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        if (entry->is_regular_file(error) && !entry->is_symlink(error)) return entry->path().string();
    }
    return {};
}

// For a script, the running program is the interpreter, and the script is its first argument.
bool IsProcessOf(const fs::path& process, const std::string& program) {
    std::error_code error;
    if (fs::read_symlink(process / "exe", error) == program) return true;
    const std::string command = ReadWholeFile(process / "cmdline").value_or("");
    std::string_view rest = command;
    TakeUntil(rest, {"\0", 1});
    rest.remove_prefix(!rest.empty());
    return TakeUntil(rest, {"\0", 1}) == program;
}

// The processor time that the process has used, in ticks.
int64_t ReadProcessorTime(int process) {
    const std::string text = ReadWholeFile(FormatString("/proc/%d/stat", process)).value_or("");
    std::string_view rest(text);
    rest.remove_prefix(std::min(text.rfind(')') + 2, text.size()));  // skips the name, which can contain any character
    constexpr int kUser = 11;  // the field with the time in the program itself; the next one is the time in the system
    int64_t ticks = 0;
    for (int field = 0; field <= kUser + 1; ++field) {
        const std::string number(TakeUntil(rest, " "));
        if (field >= kUser) ticks += atoll(number.c_str());
        rest.remove_prefix(!rest.empty());
    }
    return ticks;
}

bool HasFailed(int process) {
    siginfo_t end{};
    waitid(P_PID, static_cast<id_t>(process), &end, WEXITED | WNOHANG | WNOWAIT);
    return end.si_pid == process && (end.si_code != CLD_EXITED || end.si_status != 0);
}

}  // namespace

void BringApplicationToFront() { platform::app()->activate(); }

void RevealInFinder(const std::string& path) {
    const std::string file = IsFolder(path) ? FirstFileIn(path) : std::string();
    platform::reveal(file.empty() ? path : file);
}

bool OpenSoundSettings() {
    for (const LCommand& command : kSoundSettings) {
        if (!ResolveToolPath(command[0]).empty()) return LaunchProgram(command) != 0;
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

int FindRunningProcess(const std::string& program) {
    std::error_code error;
    for (fs::directory_iterator process("/proc", error), end; !error && process != end; process.increment(error)) {
        const int id = atoi(process->path().filename().c_str());
        if (id > 0 && !program.empty() && IsProcessOf(process->path(), program)) return id;
    }
    return 0;
}

std::string GetApplicationsFolder() { return JoinPath(GetUserFolder(LUserFolder::Home), ".local/opt"); }

LCommand FindApplication(const std::string& name, const std::vector<std::string>& arguments) {
    if (name.empty()) return {};
    const std::string program = MakeLowerCase(name);
    const std::string own = JoinPath(JoinPath(GetApplicationsFolder(), program), program);
    LCommand command = ReadStartCommand(FindDesktopEntry(name), arguments);
    const bool isThere = !command.empty() && FileExists(ResolveToolPath(command[0]));
    if (isThere && !FileExists(own)) return command;
    for (const std::string& tool : {own, ResolveToolPath(program), ResolveToolPath(name)}) {
        if (!FileExists(tool)) continue;
        command = {tool};
        command.insert(command.end(), arguments.begin(), arguments.end());
        return command;
    }
    return {};
}

LDescriptor WatchApplicationQuit(int process) {
    return LDescriptor(static_cast<int>(syscall(SYS_pidfd_open, process, 0)));
}

// Desktops don't report when a program has started. But a starting program uses the processor, and then waits for the
// user. So this waits until the program has been idle for a moment.
LResult WaitApplicationToLaunch(LTaskContext& task, int process) {
    constexpr int kPause = 100, kQuiet = 500, kLongest = 15'000;  // milliseconds
    const LDescriptor end = WatchApplicationQuit(process);
    if (!end) return LResult::Failed;
    LWaitSet ended;
    ended.Add(end.Get());
    int64_t used = -1;
    for (int waited = 0, quiet = 0; waited < kLongest && quiet < kQuiet; waited += kPause) {
        const LWait wait = task.WaitAny(ended, kPause);
        if (wait == LWait::Stopped) return LResult::Cancelled;
        if (wait == LWait::Ready) return HasFailed(process) ? LResult::Failed : LResult::Done;
        const int64_t now = ReadProcessorTime(process);
        quiet = now == used ? quiet + kPause : 0;
        used = now;
    }
    return LResult::Done;
}

LRunResult RunWithPrivileges(LTaskContext& task, const LCommand& command) {
    // The full path is used because the password dialog shows it.
    const std::string tool = command.empty() ? std::string() : ResolveToolPath(command[0]);
    if (tool.empty()) return {};
    LCommand whole{"pkexec", tool};
    whole.insert(whole.end(), command.begin() + 1, command.end());
    LRunResult run = RunProgram(task, whole);
    if (run.exitCode == kPasswordRefused) run.result = LResult::Cancelled;
    if (run.exitCode == kNotAllowed) run.result = LResult::Failed;
    return run;
}

std::string ReadReferralCode() {
    return std::string(FirstLine(ReadWholeFile(JoinPath(GetResourcesFolder(), "ref.txt")).value_or("")));
}
