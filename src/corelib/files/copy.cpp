/*
 * Copies a file through LSaveFile, which collects the new contents in an unfinished file and puts
 * it in the destination's place on Commit. Both public functions share the block loop and differ
 * in what surrounds it: one carries over permissions and attributes and flushes, the other locks
 * the source, reports progress and can be cancelled. Returning before Commit discards the
 * unfinished file.
 */
#include "corelib/files/copy.h"

#include <algorithm>

#include <linux/limits.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/strings.h"

namespace {

constexpr size_t kBlockBytes = 1 << 20;
constexpr int kReadLockMs = 1000;
constexpr double kProgressStep = 0.01;
constexpr size_t kShownCharacters = 50;

LResult CopyContents(LTaskContext& task, LFile& from, LSaveFile& to) {
    // Read once: bytes appended during the copy are left out, while a file that shrinks causes a
    // short read and fails.
    const uint64_t size = from.Size();
    std::string block(kBlockBytes, '\0');
    double reported = 0;
    for (uint64_t done = 0; done < size;) {
        if (task.ShouldStop()) return LResult::Cancelled;
        const auto wanted = static_cast<size_t>(std::min<uint64_t>(size - done, block.size()));
        if (from.ReadBytes(block.data(), wanted) != wanted) return LResult::Failed;
        if (!to.Write({block.data(), wanted})) return LResult::Failed;
        done += wanted;
        const double progress = static_cast<double>(done) / static_cast<double>(size);
        // Limits the updates to steps of one percent. With 1 GiB, a block is about 0.001 of the
        // file, so roughly each eleventh one reports. Empty files skip the loop, so nothing is
        // divided by zero.
        if (progress - reported >= kProgressStep) task.SetProgress(reported = progress);
    }
    return LResult::Done;
}

void CopyDate(const LFile& from, const LFile& to) {
    struct stat info;
    if (fstat(from.Descriptor(), &info) != 0) return;
    // futimens expects the access time first. Callers copy the date after the contents, since
    // writing would change the modification time again.
    const timespec times[] = {info.st_atim, info.st_mtim};
    futimens(to.Descriptor(), times);
}

// Leaves out attributes that the destination's disk doesn't support.
void CopyPermissionsAndAttributes(const LFile& from, const LFile& to) {
    // These are the largest sizes that Linux allows, so one call is enough for the list and for
    // each value.
    std::string names(XATTR_LIST_MAX, '\0'), value(XATTR_SIZE_MAX, '\0');
    const ssize_t length = flistxattr(from.Descriptor(), names.data(), names.size());
    std::string_view rest(names.data(), static_cast<size_t>(std::max<ssize_t>(length, 0)));
    for (; !rest.empty(); rest.remove_prefix(1)) {
        // The length 1 is needed, since "\0" alone would make an empty view.
        const std::string name(TakeUntil(rest, std::string_view("\0", 1)));
        const ssize_t size = fgetxattr(from.Descriptor(), name.c_str(), value.data(), value.size());
        if (size >= 0) fsetxattr(to.Descriptor(), name.c_str(), value.data(), static_cast<size_t>(size), 0);
    }
    struct stat info;  // permissions come last, since read-only files accept no attributes
    // The mask leaves out the setuid, setgid and sticky bits.
    if (fstat(from.Descriptor(), &info) == 0) fchmod(to.Descriptor(), info.st_mode & 0777);
}

bool IsSameFile(const std::string& a, const std::string& b) {
    struct stat first, second;
    // Device and inode also match when the paths differ, as with links. A destination that doesn't
    // exist yet counts as different.
    return stat(a.c_str(), &first) == 0 && stat(b.c_str(), &second) == 0 && first.st_dev == second.st_dev &&
           first.st_ino == second.st_ino;
}

}  // namespace

bool ReplaceFileSafely(const std::string& source, const std::string& destination) {
    LFile from;
    LSaveFile to;
    LPlainTaskContext task;
    if (IsSameFile(source, destination) || !from.Open(source, LFile::Read) || !to.Open(destination)) return false;
    if (CopyContents(task, from, to) != LResult::Done) return false;
    CopyPermissionsAndAttributes(from, to.File());
    CopyDate(from, to.File());
    return to.Commit();
}

LResult CopyFileWithProgress(LTaskContext& task, const std::string& source, const std::string& destination) {
    task.SetStatusLine("Копировать файл");
    task.SetStatusLine(EllipsizeMiddle(GetFileName(destination), kShownCharacters), 1);
    task.SetProgress(0);

    LFile from;
    LSaveFile to;
    if (IsSameFile(source, destination) || !from.Open(source, LFile::Read)) return LResult::Failed;
    // A shared lock, so other readers can continue. The result is ignored: if a writer keeps its
    // lock for longer than a second, the copy starts anyway.
    from.Lock(false, kReadLockMs);
    if (!to.Open(destination)) return LResult::Failed;
    if (const LResult result = CopyContents(task, from, to); result != LResult::Done) return result;
    CopyDate(from, to.File());
    if (!to.Commit(false)) return LResult::Failed;  // doesn't flush, which could take long and can't be cancelled
    task.SetProgress(1);
    return LResult::Done;
}
