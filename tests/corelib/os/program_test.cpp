/*
 * Changes the environment, the locale and the standard streams, then checks what InitProgram and
 * the functions that describe the program and machine make of them.
 */
#include "corelib/os/program.h"

#include <clocale>

#include <fcntl.h>
#include <gmock/gmock.h>
#include <stdlib.h>
#include <unistd.h>

#include "corelib/os/machine.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;

TEST(Program, Arguments) {
    const RussianLocale installed;
    setenv("LC_ALL", "ru_RU.UTF-8", 1);
    const char* arguments[] = {"morvane", "-psn_0_12345", "-open", "фильм.apj", "-psn"};
    InitProgram(5, arguments);
    // "-psn_0_12345" is dropped, but the bare "-psn" stays.
    EXPECT_THAT(GetArguments(), ElementsAre("morvane", "-open", "фильм.apj", "-psn"));
    EXPECT_STREQ(setlocale(LC_TIME, nullptr), "ru_RU.UTF-8");
    // Numbers keep the decimal point although the other locale settings are Russian.
    EXPECT_STREQ(localeconv()->decimal_point, ".");
    unsetenv("LC_ALL");
    EXPECT_TRUE(GetExecutablePath().ends_with("corelib_tests"));
}

TEST(Program, NoFileBecomesAStandardStream) {
    const int kept = dup(STDIN_FILENO);
    close(STDIN_FILENO);
    const char* name = "morvane";
    InitProgram(1, &name);
    // With descriptor 0 left free, the next file opened would become standard input.
    EXPECT_GE(fcntl(STDIN_FILENO, F_GETFD), 0);
    dup2(kept, STDIN_FILENO);
    close(kept);
}

TEST(Program, Language) {
    const struct {
        const char *lcAll, *lang, *language;
    } cases[] = {
        {"", "de_DE.UTF-8", "de"}, {"pt_BR@x", "de", "pt"}, {"C.UTF-8", "de", "ru"},
        {"", "POSIX", "ru"},       {"", "", "ru"},
    };
    // LC_ALL goes before LANG unless it is empty. "C.UTF-8" therefore gives "ru" and doesn't fall
    // through to "de", while "pt_BR@x" is cut to "pt".
    for (const auto& c : cases) {
        setenv("LC_ALL", c.lcAll, 1);
        setenv("LANG", c.lang, 1);
        EXPECT_EQ(GetLocaleLanguageCode(), c.language) << c.lcAll << c.lang;
    }
    unsetenv("LC_ALL");
    unsetenv("LANG");
}

TEST(Machine, HasNames) {
    EXPECT_GE(GetProcessorCount(), 1);
    EXPECT_NE(GetProcessorName(), "");
    EXPECT_EQ(GetSystemName().find('"'), std::string::npos);
    char host[256];
    gethostname(host, sizeof host);
    EXPECT_EQ(GetHostName(), host);
}
