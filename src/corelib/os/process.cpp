#include "corelib/os/process.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <mutex>

#include <fcntl.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "corelib/os/program.h"

namespace {

constexpr size_t kLongestOutput = 256 << 20;
constexpr size_t kReadAtOnce = 1 << 20;  // more than a pipe holds, so that an ended program's output is read whole

// Returns the program's id, or -1. `input` and `output` are descriptors of ours that become its standard streams.
int Spawn(const LCommand& command, int input, int output, short flags) {
    if (command.empty()) return -1;
    std::vector<char*> arguments;
    for (const std::string& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    if (input >= 0) {
        posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
    } else {
        posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    }
    if (output >= 0) posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none, pipe;
    sigemptyset(&none);
    sigemptyset(&pipe);
    sigaddset(&pipe, SIGPIPE);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &pipe);
    posix_spawnattr_setflags(&attributes, static_cast<short>(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | flags));

    pid_t id = -1;
    const int error = posix_spawnp(&id, arguments[0], &files, &attributes, arguments.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    return error ? -1 : id;
}

}  // namespace

LRunResult RunProgram(LTaskContext& task, const LCommand& command, int timeoutMs) {
    using namespace std::chrono;
    const auto end = steady_clock::now() + milliseconds(timeoutMs);
    LRunResult run;
    LProcess process;
    if (!process.Start(command)) return run;
    process.CloseInput();
    bool printing = true;
    while (true) {
        LWaitSet set;
        set.Add(process.ExitDescriptor());
        if (printing) set.Add(process.OutputDescriptor());
        const int64_t left = duration_cast<milliseconds>(end - steady_clock::now()).count();
        const LWait wait = task.WaitAny(set, timeoutMs < 0 ? -1 : static_cast<int>(std::max<int64_t>(left, 0)));
        if (wait == LWait::Stopped) run.result = LResult::Cancelled;
        if (wait != LWait::Ready) return run;

        const std::optional<int> exitCode = process.ExitCode();
        printing = process.ReadOutput(run.output) && printing;
        if (run.output.size() > kLongestOutput) return run;
        if (exitCode) {  // its output has been read; other programs that it started may still be printing
            run.exitCode = *exitCode;
            run.result = LResult::Done;
            return run;
        }
    }
}

int LaunchProgram(const LCommand& command) {
    static std::mutex lock;
    static std::vector<pid_t> launched;
    const int id = Spawn(command, -1, -1, POSIX_SPAWN_SETSID);
    std::lock_guard guard(lock);
    // Removes programs that have ended.
    std::erase_if(launched, [](pid_t earlier) { return waitpid(earlier, nullptr, WNOHANG) != 0; });
    if (id <= 0) return 0;
    launched.push_back(id);
    return id;
}

bool LProcess::Start(const LCommand& command) {
    IgnoreBrokenPipes();
    Kill();
    exitCode_.reset();
    int output[2] = {-1, -1}, input[2] = {-1, -1};
    const bool piped = pipe2(output, O_CLOEXEC) == 0 && pipe2(input, O_CLOEXEC) == 0;
    output_ = LDescriptor(output[0]);
    input_ = LDescriptor(input[1]);
    const LDescriptor itsOutput(output[1]), itsInput(input[0]);
    if (piped) id_ = Spawn(command, itsInput.Get(), itsOutput.Get(), 0);
    if (id_ > 0) exit_ = LDescriptor(static_cast<int>(syscall(SYS_pidfd_open, id_, 0)));
    if (!exit_) {
        Kill();
        return false;
    }
    fcntl(output_.Get(), F_SETFL, O_NONBLOCK);
    return true;
}

void LProcess::Kill() {
    if (id_ > 0) {
        kill(id_, SIGKILL);
        while (waitpid(id_, nullptr, 0) < 0 && errno == EINTR) {
        }
        id_ = -1;
    }
    for (LDescriptor* descriptor : {&exit_, &output_, &input_}) descriptor->Close();
}

std::optional<int> LProcess::ExitCode() {
    int status = 0;
    const int ended = id_ > 0 ? waitpid(id_, &status, WNOHANG) : 0;
    if (ended != 0) {
        id_ = -1;
        exitCode_ = ended > 0 && WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    return exitCode_;
}

bool LProcess::ReadOutput(std::string& to) {
    char block[16384];
    for (size_t total = 0; total < kReadAtOnce;) {
        const ssize_t got = read(output_.Get(), block, sizeof block);
        if (got > 0) {
            to.append(block, static_cast<size_t>(got));
            total += static_cast<size_t>(got);
        } else if (got == 0 || errno != EINTR) {
            return got < 0 && errno == EAGAIN;
        }
    }
    return true;
}

bool LProcess::WriteInput(std::string_view data) {
    while (!data.empty()) {
        const ssize_t done = write(input_.Get(), data.data(), data.size());
        if (done < 0 && errno != EINTR) return false;
        if (done > 0) data.remove_prefix(static_cast<size_t>(done));
    }
    return true;
}
