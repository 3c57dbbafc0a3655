#include "app/program/run_marker.h"

#include <cerrno>
#include <cstdlib>

#include <limits.h>
#include <sys/time.h>
#include <unistd.h>

#include "corelib/os/folders.h"
#include "corelib/os/local_socket.h"
#include "corelib/os/program.h"

namespace {

struct Record {
    int64_t seconds = 0;  // since 1970
    uint64_t tick = 0;    // in milliseconds since 1970, the lower 32 bits
};
static_assert(sizeof(Record) == 16);

constexpr int64_t kTickTolerance = 2000;

Record Now() {
    timeval now;
    gettimeofday(&now, nullptr);
    return {now.tv_sec, static_cast<uint32_t>(now.tv_sec * 1000 + now.tv_usec / 1000)};
}

// False if the 32-bit tick has started again at 0 since the last run. That happens every seven weeks, and nobody
// remembers how such an old run ended.
bool IsRecent(const Record& last, const Record& now) {
    const int64_t expected = static_cast<int64_t>(last.tick) + (now.seconds - last.seconds) * 1000;
    return std::abs(expected - static_cast<int64_t>(now.tick)) < kTickTolerance;
}

}  // namespace

bool RunMarker::Acquire() {
    // A full or read-only disk must not prevent the start.
    if (!file_.Open(GetRunLockPath(), LFile::Update, 0600)) return true;
    if (!file_.Lock(true, 0) && errno == EWOULDBLOCK) {
        file_.Close();
        return false;
    }
    Record last;
    const Record now = Now();
    const bool wasCutOff = file_.ReadBytes(&last, sizeof last) == sizeof last && IsRecent(last, now);
    cutOffRunStart_ = wasCutOff ? last.seconds : 0;
    return true;
}

void RunMarker::Begin() {
    if (!file_.IsOpen()) return;
    const Record now = Now();
    std::string record(reinterpret_cast<const char*>(&now), sizeof now);
    record += GetLocalSocketPath(kProgramName);
    if (ftruncate(file_.Descriptor(), 0) == 0 && file_.Seek(0)) (void)file_.WriteText(record);
}

std::string RunMarker::GetInstanceSocket() const {
    LFile file;
    std::string record(sizeof(Record) + PATH_MAX, '\0');
    if (!file.Open(GetRunLockPath(), LFile::Read)) return "";
    record.resize(file.ReadBytes(record.data(), record.size()));
    return record.size() > sizeof(Record) ? record.substr(sizeof(Record)) : std::string();
}

// The empty file isn't deleted: all instances must lock the same file.
void RunMarker::Clear() {
    if (file_.IsOpen() && ftruncate(file_.Descriptor(), 0) != 0) unlink(GetRunLockPath().c_str());
    file_.Close();
}
