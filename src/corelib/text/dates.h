// Dates as the program stores and shows them. All parts and texts of a date are in the user's local time.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

using LDateTime = int64_t;  // seconds since 1970 in UTC; 0 stands for no date, and its texts are empty

std::string FormatDate(LDateTime time);             // "2024-03-05"
std::string FormatTime(LDateTime time);             // "07:08:09"
std::string FormatDateTime(LDateTime time);         // "2024-03-05 07:08:09"
std::string FormatTimeForFileName(LDateTime time);  // "07-08-09"

// Reads the forms above; missing numbers are the first of January and midnight. An empty date gives 0.
LDateTime ParseDateTime(std::string_view date, std::string_view time = {});

// Years of two digits are those from 1970 to 2069. 0 when there is no such time.
LDateTime MakeDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);

int DaysInMonth(int year, int month);             // 0 when there is no such month
LDateTime AddMonths(LDateTime time, int months);  // 31 January and one month: the last of February
LDateTime GetBuildDate();                         // of this program, at midnight
