/*
 * Runs the built program as a child process and steers it through two named pipes, one for command
 * lines and one for answers. The fixture first points HOME and XDG_RUNTIME_DIR at folders of the
 * test, and the child inherits them through fork. Do sends a line and gathers the answer up to its
 * end marker, while Tell reads nothing back. Wait and IsRunning store the result in exit_, and the
 * destructor kills a child that neither has found ended.
 */
#include "tests/app/program.h"

#include <chrono>
#include <csignal>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/program.h"
#include "corelib/threads/signal.h"
#include "model/composition.h"
#include "model/shape_object.h"
#include "render/project_file.h"
#include "tests/support/scratch.h"

namespace {

constexpr int kLongestMs = 60'000;  // on a machine that has much else to do

LDescriptor OpenFifo(const std::string& path) {
    EXPECT_EQ(mkfifo(path.c_str(), 0600), 0);
    // With O_RDWR open doesn't block until the other side comes. O_CLOEXEC closes the descriptor
    // at execv, so the program has to open the pipes by their paths.
    return LDescriptor(open(path.c_str(), O_RDWR | O_CLOEXEC));
}

}  // namespace

ProgramTest::ProgramTest()
    : home_(ScratchFolder()), usualHome_(getenv("HOME")), usualRuntime_(getenv("XDG_RUNTIME_DIR")) {
    setenv("HOME", home_.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", MakeAppDataSubfolder("run").c_str(), 1);
}

ProgramTest::~ProgramTest() {
    setenv("HOME", usualHome_.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", usualRuntime_.c_str(), 1);
}

ProgramTest::Program::Program(const std::vector<std::string>& arguments) : drive_(JoinPath(ScratchFolder(), "drive")) {
    commands_ = OpenFifo(drive_);
    answers_ = OpenFifo(drive_ + ".out");
    // Set before fork so that the child gets it, and removed afterwards so that later children
    // don't. Both pipes exist by now.
    setenv("PLATFORM_DRIVE", drive_.c_str(), 1);
    std::vector<std::string> texts = {JoinPath(GetParentFolder(GetExecutablePath()), "morvane")};
    texts.insert(texts.end(), arguments.begin(), arguments.end());
    std::vector<char*> argv;
    // These pointers lead into texts, which must not change until execv has run.
    for (std::string& text : texts) argv.push_back(text.data());
    argv.push_back(nullptr);
    id_ = fork();
    if (id_ == 0) {
        execv(argv[0], argv.data());
        // _exit skips the exit handlers and stdio buffers copied from the test process. Wait then
        // returns 127.
        _exit(127);
    }
    unsetenv("PLATFORM_DRIVE");
}

ProgramTest::Program::~Program() {
    // A reaped id may belong to another process by now, and kill with -1 would reach far more than
    // one.
    if (id_ <= 0 || exit_) return;
    Send(SIGKILL);
    Wait();
}

void ProgramTest::Program::Tell(const std::string& command) const {
    const std::string line = command + "\n";
    EXPECT_EQ(write(commands_.Get(), line.data(), line.size()), static_cast<ssize_t>(line.size()));
}

std::string ProgramTest::Program::Do(const std::string& command) const {
    Tell(command);
    LWaitSet ready;
    ready.Add(answers_.Get());
    std::string answer;
    // The gathered text is checked, not the last block, so "o" followed by "k\n" still counts as
    // the end.
    while (!answer.ends_with("ok\n") && answer.find("failed: ") == answer.npos) {
        char block[4096];
        if (!ready.Poll(kLongestMs)) {
            ADD_FAILURE() << "no answer to " << command;
            break;
        }
        answer.append(block, static_cast<size_t>(read(answers_.Get(), block, sizeof block)));
    }
    return answer;
}

void ProgramTest::Program::Send(int signal) const { kill(id_, signal); }

int ProgramTest::Program::Wait() {
    int status = 0;
    if (!exit_ && waitpid(id_, &status, 0) == id_) exit_ = WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    return exit_.value_or(-1);
}

bool ProgramTest::Program::IsRunning() {
    int status = 0;
    // WNOHANG returns 0 at once while the child runs. If it has ended, this call reaps it, so the
    // result is stored for Wait.
    if (!exit_ && waitpid(id_, &status, WNOHANG) == id_)
        exit_ = WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    return !exit_;
}

std::string ProgramTest::MakeProject(const std::string& path) {
    MVProject project;
    auto scene = std::make_unique<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, 5000);
    scene->InsertChild(0, std::make_unique<MVObjectShape>("круг"));
    // Read before the move, which leaves scene null.
    project.activeComposition = scene->Serial();
    project.compositions.push_back(std::move(scene));
    EXPECT_TRUE(SaveProject(path, project));
    return path;
}

std::string ProgramTest::ReadSettings() const {
    return ReadWholeFile(JoinPath(GetSettingsFolder(), "morvane.settings")).value_or("");
}
