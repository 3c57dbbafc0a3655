/*
 * Checks how starts of the program affect each other: a later one hands its files to the running
 * one, and one that follows a crash or a kill asks about it. Most tests start real processes in a
 * temporary home, drive them by commands and watch the settings file and the crash logs, which the
 * test process finds through the same environment. As the processes run on their own, results are
 * polled for instead of being expected at once.
 */
#include <chrono>
#include <csignal>
#include <deque>
#include <filesystem>
#include <thread>

#include <gmock/gmock.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "app/program/crash_log.h"
#include "app/program/hand_over.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "model/composition.h"
#include "model/shape_object.h"
#include "project/project_file.h"
#include "tests/app/running_program.h"
#include "tests/support/scratch.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Parts of the two questions, looked for in the answer to "tree", so they have to match the texts
// on screen.
constexpr char kLostWork[] = "Найден автоматически сохраненный проект", kWhatHappened[] = "зависла или закрылась";

// Sleeps for up to 3000 * 10 ms = 30 seconds, plus the time the condition itself takes. The
// condition is called once more after it was met, so it has to stay true when repeated.
bool WaitFor(const std::function<bool()>& condition) {
    for (int i = 0; i < 3000 && !condition(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return condition();
}

class StartTest : public testing::Test {
protected:
    // The member `home` is built before this body runs, so the settings go into the temporary
    // home, and before any program could read them.
    StartTest() {
        EXPECT_TRUE(
            WriteWholeFile(JoinPath(GetSettingsFolder(), "morvane.settings"), "Settings/EnableWelcomeDialog=0\n"));
    }

    std::string MakeProject(const std::string& path) {
        MVProject project;
        auto composition = std::make_unique<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, 5000);
        composition->InsertChild(0, std::make_unique<MVObjectShape>("круг"));
        // Read before the move below, which leaves the pointer empty.
        project.activeComposition = composition->Serial();
        project.compositions.push_back(std::move(composition));
        EXPECT_TRUE(SaveProject(path, project));
        return path;
    }

    static bool IsAsked(const RunningProgram& program, const char* question) {
        return WaitFor([&] { return program.Do("tree").find(question) != std::string::npos; });
    }

    // Waits until the file is in the settings' list of recent files.
    bool WaitUntilOpened(const std::string& path) {
        return WaitFor([&] {
            const auto settings = ReadWholeFile(JoinPath(GetSettingsFolder(), "morvane.settings"));
            return settings && settings->find("=" + path + "\n") != std::string::npos;
        });
    }

    const FreshHome home;
    // Refers into `home`, which therefore has to be declared first.
    const std::string& home_ = home.folder;
};

void SendRaw(const std::string& bytes) {
    const LDescriptor socket = ConnectLocalSocket("Morvane");
    ASSERT_TRUE(socket);
    EXPECT_EQ(write(socket.Get(), bytes.data(), bytes.size()), static_cast<ssize_t>(bytes.size()));
    char answer;
    // Tells the receiver that the message is complete, while the answer can still be read. A
    // closed connection then gives 0 and a reset one -1; a byte would mean that the message was
    // accepted.
    shutdown(socket.Get(), SHUT_WR);
    LWaitSet ready;
    ready.Add(socket.Get());
    EXPECT_TRUE(ready.Poll(10'000));
    EXPECT_LE(read(socket.Get(), &answer, 1), 0) << "it took a message that is none";
}

}  // namespace

TEST_F(StartTest, LaterOnesHandTheirFilesOver) {
    const RunningProgram first;
    EXPECT_THAT(first.Do("tree"), HasSubstr("LWindowView"));

    // Two folders, because Linux allows at most 255 bytes in one name; together they make a path
    // of more than 400.
    const std::string longFolder = JoinPath(JoinPath(home_, std::string(200, 'a')), std::string(200, 'b'));
    CreateFolderTree(longFolder);
    const std::string video = MakeProject(JoinPath(longFolder, "Фильм.apj"));
    EXPECT_EQ(RunningProgram({video}).Wait(), 0);
    EXPECT_TRUE(WaitUntilOpened(video));

    const std::string nearby = MakeProject(JoinPath(home_, "рядом.apj"));
    const std::filesystem::path before = std::filesystem::current_path();
    // The new process inherits this folder but the first one doesn't, so the bare name is of use
    // to the first only if it is handed over with its folder.
    std::filesystem::current_path(home_);
    EXPECT_EQ(RunningProgram({"рядом.apj"}).Wait(), 0);
    std::filesystem::current_path(before);
    EXPECT_TRUE(WaitUntilOpened(nearby));

    std::vector<std::string> many;
    for (int i = 0; i < 150; ++i) many.push_back(JoinPath(home_, std::to_string(i), ".png"));
    EXPECT_EQ(RunningProgram(many).Wait(), 0);
    // The files don't exist, and the complaint about the last of the 150 shows that the list
    // arrived uncut.
    EXPECT_TRUE(WaitFor([&] { return first.Do("tree").find("149.png: Файл не найден.") != std::string::npos; }));
    first.Do("key Escape");

    SendRaw("too short");
    // Four equal bytes read the same in either byte order: 0, or all bits set, which is -1 or the
    // largest number.
    for (const char count : {'\0', '\xFF'}) SendRaw(std::string(4, count) + std::string(33'280, 'x'));
    // The first one must still be listening after the malformed messages.
    EXPECT_EQ(RunningProgram().Wait(), 0);
    EXPECT_THAT(first.Do("tree"), StartsWith("0 LWindowView")) << "nothing more was to open";
}

TEST_F(StartTest, FindsTheRunningOneFromAnotherSession) {
    const RunningProgram first;
    first.Do("tree");
    const std::string video = MakeProject(JoinPath(home_, "Фильм.apj"));
    // Only programs started from here on get the other runtime folder; the home, and with it the
    // settings, stays shared. FreshHome restores the variable.
    setenv("XDG_RUNTIME_DIR", MakeAppDataSubfolder("run2").c_str(), 1);
    EXPECT_EQ(RunningProgram({video}).Wait(), 0);
    EXPECT_TRUE(WaitUntilOpened(video));
}

TEST_F(StartTest, WithoutADisplayItEndsAndIsForgotten) {
    const std::string usual = getenv("QT_QPA_PLATFORM");
    const std::string display = getenv("DISPLAY") ? getenv("DISPLAY") : "";
    setenv("QT_QPA_PLATFORM", "xcb;wayland", 1);
    // No X server is expected under this number, so the start fails. It has to end with code 1,
    // not by a signal, and leave no crash log.
    setenv("DISPLAY", ":9999", 1);
    EXPECT_EQ(RunningProgram().Wait(), 1);
    EXPECT_FALSE(LDirectoryIterator(GetCrashLogFolder()).Next());
    setenv("QT_QPA_PLATFORM", usual.c_str(), 1);
    display.empty() ? unsetenv("DISPLAY") : setenv("DISPLAY", display.c_str(), 1);
    EXPECT_THAT(RunningProgram().Do("tree"), StartsWith("0 LWindowView")) << "nothing to ask about";
}

TEST_F(StartTest, WhatComesWhileItEndsIsOpenedByTheNext) {
    const std::string first = MakeProject(JoinPath(home_, "1.apj")), second = MakeProject(JoinPath(home_, "2.apj"));
    RunningProgram program({first});
    EXPECT_TRUE(WaitUntilOpened(first));
    // Without a change to the project there would be no question about saving, which holds the
    // program open while the second file arrives.
    program.Do("key Ctrl+A");
    program.Do("key Delete");
    program.Do("key Ctrl+Q");
    EXPECT_THAT(program.Do("tree"), HasSubstr("Вы хотите сохранить текущий проект?"));
    EXPECT_EQ(RunningProgram({second}).Wait(), 0);
    program.Tell("click \"\" 3");  // "No"
    EXPECT_EQ(program.Wait(), 0);
    EXPECT_TRUE(WaitUntilOpened(second));
    program.Tell("quit");  // now answered by the program that was started next
    RunMarker marker;
    // The successor is no child of this process, so Wait can't be used; its end shows in the
    // marker becoming free.
    EXPECT_TRUE(WaitFor([&] { return marker.Acquire(); }));
}

TEST_F(StartTest, OneOfTenStaysAndOpensAllFiles) {
    std::vector<std::string> paths;
    for (int i = 0; i < 10; ++i) paths.push_back(MakeProject(JoinPath(home_, std::to_string(i), ".apj")));
    // A RunningProgram can be neither copied nor moved, and a deque, unlike a vector, never moves
    // its elements as it grows at the end.
    std::deque<RunningProgram> programs;
    for (const std::string& path : paths) programs.emplace_back(std::vector{path});
    const auto isRunning = [](RunningProgram& program) { return program.IsRunning(); };
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count_if(programs, isRunning) == 1; }));
    for (const std::string& path : paths) EXPECT_TRUE(WaitUntilOpened(path)) << path;
    EXPECT_EQ(std::ranges::count_if(programs, isRunning), 1);
}

TEST_F(StartTest, TakesOverFromTheDeadButNotFromWhoHangs) {
    // Two markers in one process stand for two instances. The first gets the role without waiting;
    // the second gives up after 100 ms, both without a listener and with one that accepts but
    // doesn't answer in time.
    RunMarker running, mine;
    EXPECT_EQ(HandOverToRunningInstance(running, {}, 0), LStart::Instance);
    EXPECT_EQ(HandOverToRunningInstance(mine, {"video.apj"}, 100), LStart::NoAnswer) << "it doesn't even listen";
    {
        LPipeListenerWithThreads hanging;
        hanging.Start("Morvane", [](LTaskContext& task, int) { task.Sleep(60'000); });
        EXPECT_EQ(HandOverToRunningInstance(mine, {"video.apj"}, 100), LStart::NoAnswer);
    }
    // The role becomes free after 50 ms, well within the 60 seconds that `mine` is willing to
    // wait. The thread uses `running` by reference and is joined before the markers go.
    std::thread ending([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        running.Clear();
    });
    EXPECT_EQ(HandOverToRunningInstance(mine, {"video.apj"}, 60'000), LStart::Instance);
    EXPECT_EQ(mine.CutOffRunStart(), 0);
    ending.join();
}

TEST_F(StartTest, CrashesAreWrittenDownAndAskedAboutOnce) {
    for (int i = 0; i < 2; ++i) {  // the second crash happens after a crash report
        RunningProgram program;
        EXPECT_THAT(program.Do("tree"), HasSubstr("LWindowView"));
        if (i) EXPECT_TRUE(IsAsked(program, kWhatHappened));
        if (i) program.Do("key Escape");
        syscall(SYS_tgkill, program.Id(), program.Id(), SIGSEGV);  // `kill` would let any thread take the signal
        EXPECT_EQ(program.Wait(), -SIGSEGV);
        // The reporting process uses the same pipes as the crashed one, so it is asked only after
        // Wait has shown that the program can't take the command itself.
        EXPECT_THAT(program.Do("tree"), HasSubstr("Заявить об ошибке"));
        program.Do("key Return");
        EXPECT_THAT(program.Do("tree"), HasSubstr(GetCrashLogFolder()));
        program.Tell("key Escape");
    }
    std::string log;  // both logs; if the crashes happen within the same second, there is only one
    int logs = 0;
    for (LDirectoryIterator file(GetCrashLogFolder()); file.Next(); ++logs)
        log += ReadWholeFile(file.Path()).value_or("");
    EXPECT_EQ(logs, 2);
    EXPECT_THAT(log, HasSubstr("platform::App::run()"));

    // The second crash is still to be asked about; after this orderly end the last start has
    // nothing to ask.
    RunningProgram next;
    EXPECT_TRUE(IsAsked(next, kWhatHappened));
    next.Do("key Escape");
    next.Tell("quit");
    EXPECT_EQ(next.Wait(), 0);
    const RunningProgram last;
    EXPECT_THAT(last.Do("tree"), StartsWith("0 LWindowView")) << "that one ended well";
}

TEST_F(StartTest, WhoAsksAboutACrashStartsNobodyWhenItCrashes) {
    // Started directly in the role of the reporter, without a crash before it. Its own abort must
    // leave no log.
    RunningProgram reporter({kCrashHandlerOption});
    EXPECT_THAT(reporter.Do("tree"), HasSubstr("Заявить об ошибке"));
    kill(reporter.Id(), SIGABRT);
    EXPECT_EQ(reporter.Wait(), -SIGABRT);
    EXPECT_FALSE(LDirectoryIterator(GetCrashLogFolder()).Next());
}

TEST_F(StartTest, WhatWasKilledIsOfferedAgain) {
    const std::string video = MakeProject(JoinPath(home_, "video.apj"));
    RunningProgram program({video});
    EXPECT_TRUE(WaitUntilOpened(video));
    program.Do("key Ctrl+A");
    program.Do("key Delete");
    // SIGKILL can't be caught, so whatever is offered later was saved before this line.
    kill(program.Id(), SIGKILL);
    // The next start must not find this one alive, or it would hand its file over and end.
    program.Wait();

    // Escape only puts the offer off, so the second pass gets it again. That pass declines and
    // confirms, after which the last start asks nothing. The question about the crash is expected
    // only in the first pass, as that one ends by "quit".
    for (const char* answer : {"key Escape", "click \"\" 2"}) {  // only this button declines
        RunningProgram next({video});
        EXPECT_TRUE(IsAsked(next, kLostWork));
        next.Do(answer);
        if (answer != std::string_view("key Escape")) next.Do("click \"\" 2");  // yes, the changes may go
        if (answer == std::string_view("key Escape")) {
            EXPECT_TRUE(IsAsked(next, kWhatHappened));
            next.Do("key Escape");
        }
        next.Tell("quit");
        next.Wait();
    }
    EXPECT_THAT(RunningProgram().Do("tree"), StartsWith("0 LWindowView"));
}

// If the desktop session ends, no changes are lost, and the next start doesn't mention a crash.
TEST_F(StartTest, WhatWasToldToEndIsOfferedAtOnce) {
    const std::string video = MakeProject(JoinPath(home_, "video.apj"));
    RunningProgram program({video});
    EXPECT_TRUE(WaitUntilOpened(video));
    program.Do("key Ctrl+A");
    program.Do("key Delete");
    // Unlike SIGKILL, this signal can be handled, which gives the program a chance to save. It
    // must still end by the signal itself, so Wait gives -15 and not an exit code.
    kill(program.Id(), SIGTERM);
    EXPECT_EQ(program.Wait(), -SIGTERM);
    // Left at its question; the destructor kills it.
    const RunningProgram next;
    EXPECT_TRUE(IsAsked(next, kLostWork));
}
