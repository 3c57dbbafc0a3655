// Converts dates for storing and showing them. All texts and numbers are in the user's local time.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

using LDateTime = int64_t;  // seconds since 1970 in UTC; 0 means no date, which is shown as ""

std::string FormatDate(LDateTime time);             // "2024-03-05"
std::string FormatTime(LDateTime time);             // "07:08:09"
std::string FormatDateTime(LDateTime time);         // "2024-03-05 07:08:09"
std::string FormatTimeForFileName(LDateTime time);  // "07-08-09"

// Accepts the formats above. A missing month or day means the first one, and a missing time midnight. Returns 0 for an
// empty date.
LDateTime ParseDateTime(std::string_view date, std::string_view time = {});

// Two-digit years are from 1970 to 2069. Returns 0 if the date or time doesn't exist.
LDateTime MakeDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);

int DaysInMonth(int year, int month);             // 0 for an invalid month
LDateTime AddMonths(LDateTime time, int months);  // one month after 31 January is the last day of February
LDateTime GetBuildDate();                         // when this program was built, at midnight
