#include <chrono>
#include <csignal>
#include <deque>
#include <filesystem>
#include <thread>

#include <sys/socket.h>

#include "app/crash_log.h"
#include "app/hand_over.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "tests/app/program.h"

using testing::AnyOf;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

bool WaitFor(const std::function<bool()>& condition) {
    for (int i = 0; i < 3000 && !condition(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return condition();
}

void SendRaw(const std::string& bytes) {
    const LDescriptor socket = ConnectLocalSocket("Morvane");
    ASSERT_TRUE(socket);
    EXPECT_EQ(write(socket.Get(), bytes.data(), bytes.size()), static_cast<ssize_t>(bytes.size()));
    char answer;
    shutdown(socket.Get(), SHUT_WR);
    LWaitSet ready;
    ready.Add(socket.Get());
    EXPECT_TRUE(ready.Poll(10'000));
    EXPECT_LE(read(socket.Get(), &answer, 1), 0) << "it took a message that is none";
}

}  // namespace

using StartTest = ProgramTest;

TEST_F(StartTest, LaterOnesHandTheirFilesOver) {
    const Program first;
    EXPECT_THAT(first.Do("tree"), HasSubstr("LWindowView"));

    const std::string longFolder = JoinPath(JoinPath(home_, std::string(200, 'a')), std::string(200, 'b'));
    CreateFolderTree(longFolder);
    MakeProject(JoinPath(longFolder, "Длинный путь.apj"));
    EXPECT_EQ(Program({JoinPath(longFolder, "Длинный путь.apj")}).Wait(), 0);
    EXPECT_TRUE(WaitFor([&] { return ReadSettings().find("Длинный путь.apj") != std::string::npos; }));

    MakeProject(JoinPath(home_, "рядом.apj"));
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(home_);
    EXPECT_EQ(Program({"рядом.apj"}).Wait(), 0);
    std::filesystem::current_path(before);
    EXPECT_TRUE(WaitFor([&] { return ReadSettings().find(home_ + "/рядом.apj") != std::string::npos; }));

    SendRaw("too short");
    for (const char count : {'\0', '\xFF'}) SendRaw(std::string(4, count) + std::string(33'280, 'x'));
    EXPECT_EQ(Program().Wait(), 0);
    EXPECT_THAT(first.Do("tree"), StartsWith("0 LWindowView")) << "nothing more was to open";
}

TEST_F(StartTest, OneOfTenStaysAndOpensAllFiles) {
    std::deque<Program> programs;
    for (int i = 0; i < 10; ++i)
        programs.emplace_back(std::vector{MakeProject(home_ + "/" + std::to_string(i) + ".apj")});
    const auto isRunning = [](Program& program) { return program.IsRunning(); };
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count_if(programs, isRunning) == 1; }));
    EXPECT_TRUE(WaitFor([&] { return ReadSettings().find("File9=" + home_) != std::string::npos; }));
    EXPECT_EQ(std::ranges::count_if(programs, isRunning), 1);
}

TEST_F(StartTest, TakesOverFromTheDeadButNotFromWhoHangs) {
    LRunMarker running, mine;
    EXPECT_EQ(FindInstance(running, {}, 0), LStart::Instance);
    EXPECT_EQ(FindInstance(mine, {"film.apj"}, 100), LStart::NoAnswer) << "it doesn't even listen";
    {
        LPipeListenerWithThreads hanging;
        hanging.Start("Morvane", [](LTaskContext& task, int) { task.Sleep(60'000); });
        EXPECT_EQ(FindInstance(mine, {"film.apj"}, 100), LStart::NoAnswer);
    }
    std::thread ending([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        running.Clear();
    });
    EXPECT_EQ(FindInstance(mine, {"film.apj"}, 60'000), LStart::Instance);
    EXPECT_EQ(mine.CutOffRunStart(), 0);
    ending.join();
}

TEST_F(StartTest, CrashesAreWrittenDownAndAskedAboutOnce) {
    for (int i = 0; i < 2; ++i) {  // a crash after a crash, too
        Program program;
        if (i) program.Do("key Escape");
        EXPECT_THAT(program.Do("tree"), HasSubstr("LWindowView"));
        program.Send(SIGSEGV);
        EXPECT_EQ(program.Wait(), -SIGSEGV);
        EXPECT_THAT(program.Do("tree"), HasSubstr("Заявить об ошибке"));
        program.Do("key Return");
        EXPECT_THAT(program.Do("tree"), HasSubstr(GetCrashLogFolder()));
        program.Tell("key Escape");
    }
    std::string log;
    int logs = 0;
    for (LDirectoryIterator file(GetCrashLogFolder()); file.Next(); ++logs)
        log = ReadWholeFile(file.Path()).value_or("");
    EXPECT_EQ(logs, 2);
    EXPECT_THAT(log, HasSubstr("platform::App::run()"));

    Program next;
    EXPECT_THAT(next.Do("tree"), HasSubstr("зависла или закрылась"));
    next.Do("key Escape");
    next.Tell("quit");
    EXPECT_EQ(next.Wait(), 0);
    const Program last;
    EXPECT_THAT(last.Do("tree"), StartsWith("0 LWindowView")) << "that one ended well";
}

TEST_F(StartTest, WhoAsksAboutACrashStartsNobodyWhenItCrashes) {
    Program reporter({kCrashHandlerOption});
    EXPECT_THAT(reporter.Do("tree"), HasSubstr("Заявить об ошибке"));
    reporter.Send(SIGSEGV);
    EXPECT_EQ(reporter.Wait(), -SIGSEGV);
    EXPECT_FALSE(LDirectoryIterator(GetCrashLogFolder()).Next());
}

TEST_F(StartTest, WhatWasKilledIsOfferedAgain) {
    Program program({MakeProject(home_ + "/film.apj")});
    EXPECT_TRUE(WaitFor([&] { return ReadSettings().find("film.apj") != std::string::npos; }));
    program.Do("key Ctrl+A");
    program.Do("key Delete");
    program.Send(SIGKILL);
    program.Wait();

    Program next;
    next.Do("key Escape");  // what happened?
    EXPECT_THAT(next.Do("tree"), HasSubstr("Найден автоматически сохраненный проект"));
    next.Do("key Escape");
    next.Tell("quit");
    next.Wait();
    EXPECT_THAT(Program().Do("tree"), StartsWith("0 LWindowView"));
}
