/*
 * Writes log lines with given times and from several threads, then reads the files back from the
 * Logs folder. Each date has its own file, an empty message creates none, and lines of different
 * threads must not mix.
 */
#include "corelib/log/log.h"

#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/os/folders.h"

namespace {

std::string LogOf(const std::string& date) {
    return ReadWholeFile(GetAppDataFolder() + "/Logs/" + date + " Morvane Log.txt").value_or("none");
}

}  // namespace

TEST(Log, OneFileADay) {
    AppendLogLine("", MakeDateTime(2024, 3, 4));
    AppendLogLine("Посылается Email: a", MakeDateTime(2024, 3, 5, 9, 5, 7));
    AppendLogLine("before midnight", MakeDateTime(2024, 3, 5, 23, 59, 59));
    AppendLogLine("after it", MakeDateTime(2024, 3, 6));
    AppendLogLine("the same day of another month", MakeDateTime(2024, 4, 6));
    EXPECT_EQ(LogOf("2024-03-04"), "none");
    EXPECT_EQ(LogOf("2024-03-05"), "09:05:07 Посылается Email: a\r\n23:59:59 before midnight\r\n");
    EXPECT_EQ(LogOf("2024-03-06"), "00:00:00 after it\r\n");
    EXPECT_EQ(LogOf("2024-04-06"), "00:00:00 the same day of another month\r\n");
}

TEST(Log, ThreadsWriteWholeLines) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([i] {
            for (int n = 0; n < 200; ++n) LogMessage("%s", std::string(100, static_cast<char>('a' + i)));
        });
    }
    for (auto& thread : threads) thread.join();

    // All files are read, as the threads may write across midnight.
    int lines = 0;
    for (LDirectoryIterator file(GetAppDataFolder() + "/Logs"); file.Next();) {
        LFile log;
        log.Open(file.Path(), LFile::Read);
        for (std::string line; log.ReadLine(line);) {
            // A whole line has 8 characters of time, a blank and 100 equal letters: 8 + 1 + 100 =
            // 109. From position 9 on, each character must equal the last one.
            if (line.find_first_not_of(line.back(), 9) == std::string::npos) lines += line.size() == 109;
        }
    }
    EXPECT_EQ(lines, 800);
}
