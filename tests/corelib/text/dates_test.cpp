/*
 * Checks dates as texts and back, steps by months and the date of the build, in a fixed time zone
 * with summer time. Results therefore don't depend on the machine, and clock changes are covered.
 */
#include "corelib/text/dates.h"

#include <cstdlib>
#include <ctime>

#include <gtest/gtest.h>

#include "tests/support/scratch.h"

namespace {

// Moscow's time zone, but with summer time.
class Dates : public testing::Test {
protected:
    // POSIX counts these offsets westwards, so -3 is three hours ahead of UTC. Summer time runs
    // from the last Sunday of March to the last Sunday of October.
    Dates() { SetZone("MSK-3MSD,M3.5.0,M10.5.0"); }
    ~Dates() override { SetZone("UTC0"); }

private:
    static void SetZone(const char* zone) {
        setenv("TZ", zone, 1);
        tzset();
    }
};

}  // namespace

TEST_F(Dates, TextsAndBack) {
    const RussianLocale russian;
    const LDateTime time = 1709611689;  // 04:08:09 in UTC
    EXPECT_EQ(FormatDateTime(time), "2024-03-05 07:08:09");
    EXPECT_EQ(FormatTimeForFileName(time), "07-08-09");
    EXPECT_EQ(ParseDateTime(FormatDate(time), FormatTime(time)), time);
    EXPECT_EQ(ParseDateTime("24-3-5", "7:8:9"), time);
    EXPECT_EQ(ParseDateTime("1999-12-31"), MakeDateTime(99, 12, 31));
    // Parts that are missing or unreadable fall back to the start of the year or day, but without
    // any date the result is 0, which is written as an empty text.
    EXPECT_EQ(ParseDateTime("2024", "x"), MakeDateTime(2024, 1, 1));
    EXPECT_EQ(ParseDateTime("", "07:08:09"), 0);
    EXPECT_EQ(FormatDateTime(0), "");
}

TEST_F(Dates, MonthsKeepTheClock) {
    // A day that the target month lacks becomes its last day: 31 January plus one month is 28
    // February, or 29 in 2024. The step from March to September enters summer time, yet the clock
    // must still show 12:30.
    const struct {
        const char* from;
        int months;
        const char* to;
    } cases[] = {
        {"2023-01-31", 1, "2023-02-28"},   {"2024-01-31", 1, "2024-02-29"},  {"2024-01-15", -1, "2023-12-15"},
        {"2024-01-15", -13, "2022-12-15"}, {"2023-12-31", 14, "2025-02-28"}, {"2024-03-05", 6, "2024-09-05"},
    };
    for (const auto& c : cases) {
        const LDateTime moved = AddMonths(ParseDateTime(c.from, "12:30:00"), c.months);
        EXPECT_EQ(FormatDateTime(moved), std::string(c.to) + " 12:30:00") << c.from << " " << c.months;
    }
    EXPECT_EQ(DaysInMonth(1900, 2), 28);
    EXPECT_EQ(DaysInMonth(2000, 13), 0);
}

TEST_F(Dates, BuildDateIsADay) {
    EXPECT_EQ(FormatTime(GetBuildDate()), "00:00:00");
    // The extra day covers a build in a time zone where the next date had already begun.
    EXPECT_LE(GetBuildDate(), time(nullptr) + 86400);
    EXPECT_GT(GetBuildDate(), MakeDateTime(2020, 1, 1));
}
