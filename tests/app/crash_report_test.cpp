/*
 * Writes crash logs by hand, then checks which of them the program takes for its own and what
 * becomes of one when it is sent. The folder of the logs is emptied before each test, since any
 * file left there could be the newest.
 */
#include "app/program/crash_report.h"

#include <ctime>

#include <gmock/gmock.h>

#include "app/program/crash_log.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/program.h"
#include "corelib/text/format.h"
#include "platform/loop.h"
#include "platform/testing.h"

namespace {

constexpr char kOwnVersion[] = "7.55 (beta)";

// The age goes into the log's text as its date, and the path is that of the running test program.
std::string WriteLog(const std::string& name, int secondsAgo, const std::string& version) {
    const std::string path = JoinPath(GetCrashLogFolder(), name, ".crash");
    EXPECT_TRUE(WriteWholeFile(
        path, FormatString("Process:     Morvane [1]\nPath:        %s\nIdentifier:  tessaly.morvane\n"
                           "Version:     %s\nDate/Time:   %s\nVersion: 1\n\n00  _ZN8platform3App3runEv  a.cpp:1\n",
                           GetExecutablePath(), version, FormatDateTime(time(nullptr) - secondsAgo))));
    return path;
}

}  // namespace

TEST(CrashLog, TheNewestCountsIfItIsOurs) {
    DeleteFolderTree(GetCrashLogFolder());
    const time_t anHourAgo = time(nullptr) - 3600;
    EXPECT_EQ(FindNewestOwnCrashLog(anHourAgo), "");
    WriteLog("old", 4000, kOwnVersion);
    EXPECT_EQ(FindNewestOwnCrashLog(anHourAgo), "");
    const std::string recent = WriteLog("recent", 1000, kOwnVersion);
    // Written after the recent one though its date is older, so the order of writing can't decide.
    WriteLog("before", 2000, kOwnVersion);
    EXPECT_EQ(FindNewestOwnCrashLog(anHourAgo), recent);
    // The newest log is from another version. The answer is then empty, with no return to an older
    // log that would fit.
    WriteLog("other", 500, "7.5");
    EXPECT_EQ(FindNewestOwnCrashLog(anHourAgo), "");
}

TEST(CrashReport, GoesOnlyOnceItHasArrived) {
    DeleteFolderTree(GetCrashLogFolder());
    const platform::App app("test");
    const std::string log = WriteLog("log", 5, kOwnVersion);
    for (const LResult result : {LResult::Failed, LResult::Cancelled, LResult::Done}) {
        std::string sent;
        SetCrashLogSender([&](LTaskContext&, const std::string& path, const std::string&) {
            sent = ReadWholeFile(path).value_or("");
            return result;
        });
        EXPECT_EQ(platform::runDriven([](platform::Driver& user) {
                      // Posted, so that onMain can return while the dialog is open and the Return
                      // key can be sent to it.
                      user.onMain([] { platform::post([] { RunCrashHandlerMode(); }); });
                      user.key("Return");
                  }),
                  0);
        // The log has the mangled name, and what is sent has the readable one.
        EXPECT_THAT(sent, testing::HasSubstr("platform::App::run()"));
        EXPECT_EQ(FileExists(log), result != LResult::Done);
    }
    // The last sender refers to variables of the loop, which are gone by now.
    SetCrashLogSender({});
}
