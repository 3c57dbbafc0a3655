/*
 * Starts the program as a child process and drives it through two named pipes, one for commands
 * and one for answers. The child learns the pipes' path and the temporary home from its
 * environment, so a FreshHome has to exist before the programs meant to use it.
 */
#include "tests/app/running_program.h"

#include <csignal>
#include <filesystem>
#include <tuple>

#include <fcntl.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/os/folders.h"
#include "corelib/os/program.h"
#include "corelib/threads/signal.h"

namespace {

constexpr int kLongestMs = 60'000;  // even on a busy machine

// Opened for both directions, a FIFO on Linux doesn't wait for its other end, and the program's
// death causes neither an end of file nor SIGPIPE.
LDescriptor OpenFifo(const std::string& path) {
    mkfifo(path.c_str(), 0600);
    return LDescriptor(open(path.c_str(), O_RDWR | O_CLOEXEC));
}

}  // namespace

FreshHome::FreshHome()
    : folder(MakeTemporaryFolder("/tmp")), usualHome_(getenv("HOME")), usualRuntime_(getenv("XDG_RUNTIME_DIR")) {
    setenv("HOME", folder.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", MakeAppDataSubfolder("run").c_str(), 1);
}

FreshHome::~FreshHome() {
    setenv("HOME", usualHome_.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", usualRuntime_.c_str(), 1);
    std::error_code ignored;  // the program may still write into this folder while it ends
    std::filesystem::remove_all(folder, ignored);
}

RunningProgram::RunningProgram(const std::vector<std::string>& arguments) {
    const std::string drive = JoinPath(MakeTemporaryFolder(), "drive");
    commands_ = OpenFifo(drive);
    answers_ = OpenFifo(drive + ".out");
    std::vector<std::string> texts = {JoinPath(GetParentFolder(GetExecutablePath()), "morvane")};
    texts.insert(texts.end(), arguments.begin(), arguments.end());
    std::vector<char*> argv;
    // The pointers are taken once texts is complete, as growth would move the strings.
    for (std::string& text : texts) argv.push_back(text.data());
    argv.push_back(nullptr);

    setenv("PLATFORM_DRIVE", drive.c_str(), 1);
    id_ = fork();
    if (id_ == 0) {
        execv(argv[0], argv.data());
        _exit(127);
    }
    unsetenv("PLATFORM_DRIVE");
}

RunningProgram::~RunningProgram() {
    // The number of a reaped process may already belong to another one.
    if (!IsRunning()) return;
    kill(id_, SIGKILL);
    Wait();
}

void RunningProgram::Tell(const std::string& command) const {
    const std::string line = command + "\n";
    std::ignore = write(commands_.Get(), line.data(), line.size());
}

// Long answers come in several blocks, each with its own time limit. The answer to an earlier
// Tell, if still in the pipe, would be taken for this one.
std::string RunningProgram::Do(const std::string& command) const {
    Tell(command);
    LWaitSet ready;
    ready.Add(answers_.Get());
    std::string answer;
    while (!answer.ends_with("ok\n") && answer.find("failed: ") == answer.npos) {
        char block[4096];
        if (!ready.Poll(kLongestMs)) return "no answer";
        answer.append(block, static_cast<size_t>(read(answers_.Get(), block, sizeof block)));
    }
    return answer;
}

bool RunningProgram::IsRunning() { return !Reap(WNOHANG); }

int RunningProgram::Wait() {
    Reap(0);
    return exit_.value_or(-1);
}

// A child can be reaped only once, so the result is kept: exit code 1 gives 1, SIGKILL gives -9.
// With WNOHANG a living child leaves exit_ empty.
bool RunningProgram::Reap(int options) {
    int status = 0;
    if (!exit_ && waitpid(id_, &status, options) == id_) {
        exit_ = WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }
    return exit_.has_value();
}
