#include "corelib/text/dates.h"

#include <algorithm>
#include <array>
#include <ctime>

#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"

namespace {

std::tm LocalParts(LDateTime time) {
    std::tm parts{};
    const std::time_t seconds = time;
    localtime_r(&seconds, &parts);
    return parts;
}

std::string Format(LDateTime time, const char* pattern) {
    if (!time) return {};
    const std::tm parts = LocalParts(time);
    char text[80];
    return std::string(text, std::strftime(text, sizeof text, pattern, &parts));
}

// Reads three numbers with a separator between them. Missing numbers keep their values.
void ReadNumbers(std::string_view text, std::string_view separator, std::array<int, 3>& numbers) {
    for (int& number : numbers) {
        const std::string_view digits = TrimWhitespace(TakeUntil(text, separator));
        if (digits.empty() || digits.front() < '0' || digits.front() > '9') return;
        number = static_cast<int>(std::min<int64_t>(ParseInt64(digits), 1'000'000));
        text.remove_prefix(std::min<size_t>(text.size(), 1));
    }
}

}  // namespace

std::string FormatDate(LDateTime time) { return Format(time, "%Y-%m-%d"); }
std::string FormatTime(LDateTime time) { return Format(time, "%H:%M:%S"); }
std::string FormatDateTime(LDateTime time) { return Format(time, "%Y-%m-%d %H:%M:%S"); }
std::string FormatTimeForFileName(LDateTime time) { return Format(time, "%H-%M-%S"); }

LDateTime ParseDateTime(std::string_view date, std::string_view time) {
    if (date.empty()) return 0;
    std::array<int, 3> day = {0, 1, 1}, clock = {0, 0, 0};
    ReadNumbers(date, "-", day);
    ReadNumbers(time, ":", clock);
    return MakeDateTime(day[0], day[1], day[2], clock[0], clock[1], clock[2]);
}

LDateTime MakeDateTime(int year, int month, int day, int hour, int minute, int second) {
    std::tm parts{};
    parts.tm_year = year < 70 ? year + 100 : year < 1900 ? year : year - 1900;
    parts.tm_mon = month - 1;
    parts.tm_mday = day;
    parts.tm_hour = hour;
    parts.tm_min = minute;
    parts.tm_sec = second;
    parts.tm_isdst = -1;  // the system finds out whether it is summer time
    const std::time_t time = std::mktime(&parts);
    return time == -1 ? 0 : time;
}

int DaysInMonth(int year, int month) {
    if (month < 1 || month > 12) return 0;
    const bool leapYear = year % 400 == 0 || (year % 4 == 0 && year % 100 != 0);
    if (month == 2) return leapYear ? 29 : 28;
    return month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31;
}

LDateTime AddMonths(LDateTime time, int months) {
    const std::tm from = LocalParts(time);
    const int total = (from.tm_year + 1900) * 12 + from.tm_mon + months;
    const int year = total / 12, month = total % 12 + 1;
    return MakeDateTime(year, month, std::min(from.tm_mday, DaysInMonth(year, month)), from.tm_hour, from.tm_min,
                        from.tm_sec);
}

LDateTime GetBuildDate() {
    constexpr std::string_view kDate = __DATE__;  // "Mar  5 2024"
    constexpr std::string_view kMonths = "JanFebMarAprMayJunJulAugSepOctNovDec";
    const auto month = static_cast<int>(kMonths.find(kDate.substr(0, 3))) / 3 + 1;
    const auto number = [](std::string_view text) { return static_cast<int>(ParseInt64(text)); };
    return MakeDateTime(number(kDate.substr(7)), month, number(kDate.substr(4, 2)));
}
