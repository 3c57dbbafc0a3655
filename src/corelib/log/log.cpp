/*
 * Appends messages to the file of their day, which stays open between calls and is shared by all
 * threads under one lock.
 */
#include "corelib/log/log.h"

#include <mutex>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/strings.h"

namespace {

constexpr size_t kMaxMessageBytes = 511;

struct Log {
    std::mutex lock;
    std::string date;  // of the open file
    LFile file;
};

}  // namespace

void AppendLogLine(std::string_view message, LDateTime time) {
    if (message.empty()) return;
    static Log& log = *new Log;  // never destroyed: threads may log while the program ends
    std::lock_guard guard(log.lock);

    // A new date switches to another file. After a failed open the next message tries again, since
    // the file isn't open.
    if (const std::string date = FormatDate(time); date != log.date || !log.file.IsOpen()) {
        log.date = date;
        log.file.Open(JoinPath(MakeAppDataSubfolder("Logs"), date, " Morvane Log.txt"), LFile::Append);
    }
    (void)log.file.WriteText(FormatString("%s %s\r\n", FormatTime(time), CutText(message, kMaxMessageBytes)));
}
