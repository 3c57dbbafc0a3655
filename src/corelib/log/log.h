// The program's log: a file for each day in the folder "Logs" of its data, with a line for each message. Any thread.
//
//   LogMessage("Посылается Email: %s", address);
#pragma once

#include <ctime>
#include <string_view>

#include "corelib/text/dates.h"
#include "corelib/text/format.h"

void AppendLogLine(std::string_view message, LDateTime time);  // ignores empty messages

template <class... Args>
void LogMessage(std::string_view format, const Args&... args) {
    AppendLogLine(FormatString(format, args...), std::time(nullptr));
}
