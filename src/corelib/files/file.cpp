#include "corelib/files/file.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <random>
#include <thread>
#include <tuple>
#include <utility>

#include <fcntl.h>
#include <limits.h>
#include <stdlib.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/memory.h"
#include "corelib/text/format.h"
#include "corelib/text/unicode.h"

namespace {

constexpr size_t kBufferBytes = 8192;
constexpr size_t kProgressBytes = 256 << 10;       // written at a time, before the task is asked whether to stop
constexpr uint64_t kMaxWholeFile = 3'000'000'000;  // larger files aren't read into memory
constexpr size_t kGrowBytes = 64 << 10;            // read at a time if a file is larger than it claims
constexpr int kReadLockMs = 5000;                  // how long to wait for a program that writes the file
constexpr int kWriteLockMs = 200;                  // how long to wait for a program that reads the file
constexpr int64_t kForgottenSeconds = 3600;        // see RemoveUnfinishedSaves
constexpr auto kLongestNap = std::chrono::milliseconds(10);  // between two attempts to lock a file

constexpr char kUnfinished[] = ".save-";  // the start of the names of unfinished files

// Like read, but continues after interruptions and short counts. Returns less than `count` at the end of the file, and
// -1 after an error.
ssize_t ReadFully(int descriptor, char* to, size_t count) {
    size_t done = 0;
    while (done < count) {
        const ssize_t got = read(descriptor, to + done, count - done);
        if (got == 0) break;
        if (got > 0) {
            done += static_cast<size_t>(got);
        } else if (errno != EINTR) {
            return -1;
        }
    }
    return static_cast<ssize_t>(done);
}

bool IsRegular(const LFile& file) {
    struct stat info;
    return fstat(file.Descriptor(), &info) == 0 && S_ISREG(info.st_mode);
}

// `bytes` doesn't include the byte order mark.
std::string FromUtf16(std::string_view bytes, bool bigEndian) {
    std::u16string units(bytes.size() / 2, 0);
    for (size_t i = 0; i < units.size(); ++i) {
        const auto first = static_cast<unsigned char>(bytes[2 * i]);
        const auto second = static_cast<unsigned char>(bytes[2 * i + 1]);
        units[i] = static_cast<char16_t>(bigEndian ? first << 8 | second : second << 8 | first);
    }
    return Utf16ToUtf8(units);
}

// Deletes files that killed saves have left behind. Others are locked, or have changed recently: not all network disks
// show the locks of other computers. `newFile` tells the time of the disk, which may differ from ours.
void RemoveUnfinishedSaves(const std::string& folder, const LFile& newFile) {
    struct stat now, info;
    if (fstat(newFile.Descriptor(), &now) != 0) return;
    for (LDirectoryIterator entry(folder, std::string(kUnfinished) + "????????"); entry.Next();) {
        const std::string path = entry.Path();
        if (stat(path.c_str(), &info) != 0 || now.st_mtime - info.st_mtime <= kForgottenSeconds) continue;
        LFile left;
        const bool isInUse = left.Open(path, LFile::Read) && !left.Lock(true, 0) && errno == EWOULDBLOCK;
        if (!isInUse) unlink(path.c_str());
    }
}

// Puts new names on the disk, too. Otherwise a USB stick that is pulled out soon after still has the old file.
void FlushFolder(const std::string& folder) {
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0) return;
    fsync(descriptor);
    close(descriptor);
}

// Gives an unnamed file a name that begins with `start`. Some network disks can't do that; there it is copied.
bool NameFile(LFile& file, const std::string& start, std::string& name) {
    std::random_device random;
    do {
        name = FormatString("%s%08x", start, random());
        if (file.GiveName(name)) return true;
    } while (errno == EEXIST);

    LFile copy;
    struct stat info;
    name = copy.OpenUnique(start, {});
    if (name.empty() || fstat(file.Descriptor(), &info) != 0 || !file.Seek(0)) return false;
    std::string block(kProgressBytes, '\0');
    while (const size_t count = file.ReadBytes(block.data(), block.size())) {
        if (!copy.WriteBytes(block.data(), count)) return false;
    }
    fchmod(copy.Descriptor(), info.st_mode & 0777);
    const timespec times[] = {info.st_atim, info.st_mtim};
    futimens(copy.Descriptor(), times);
    std::swap(file, copy);
    return file.Size() == copy.Size() && (fsync(file.Descriptor()) == 0 || errno == EINVAL);
}

}  // namespace

LFile::LFile(LFile&& other) noexcept
    : descriptor_(std::exchange(other.descriptor_, -1)),
      buffer_(std::move(other.buffer_)),
      bufferAt_(std::exchange(other.bufferAt_, 0)) {
    other.buffer_.clear();
}

LFile& LFile::operator=(LFile&& other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    std::swap(buffer_, other.buffer_);
    std::swap(bufferAt_, other.bufferAt_);
    return *this;
}

bool LFile::Open(const std::string& path, Mode mode, int permissions) {
    Close();
    // Doesn't block: the path may lead to a pipe or a terminal, where opening could wait for ever.
    constexpr int kFlags[] = {O_RDONLY | O_NONBLOCK, O_RDWR | O_CREAT, O_RDWR | O_CREAT, O_RDWR | O_CREAT | O_EXCL,
                              O_RDWR | O_CREAT | O_APPEND};
    descriptor_ = open(path.c_str(), kFlags[mode] | O_CLOEXEC, permissions);
    if (descriptor_ < 0) return false;

    struct stat info;
    bool usable = fstat(descriptor_, &info) == 0 && !S_ISDIR(info.st_mode);
    if (usable && mode == Write) {
        // The file is emptied only after it has been locked, since another program may be writing it.
        usable = (Lock(true, kWriteLockMs) || errno != EWOULDBLOCK) &&
                 (!S_ISREG(info.st_mode) || ftruncate(descriptor_, 0) == 0);
    }
    if (!usable) Close();
    return usable;
}

std::string LFile::OpenUnique(std::string_view start, std::string_view end, int permissions) {
    std::random_device random;
    std::string path;
    do {
        path = FormatString("%s%08x%s", start, random(), end);
    } while (!Open(path, New, permissions) && errno == EEXIST);
    return IsOpen() ? path : std::string();
}

bool LFile::OpenUnnamed(const std::string& folder, int permissions) {
    Close();
    descriptor_ = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, permissions);
    if (IsOpen() && access(FormatString("/proc/self/fd/%d", descriptor_).c_str(), F_OK) != 0) Close();
    return IsOpen();
}

bool LFile::GiveName(const std::string& path) {
    const std::string self = FormatString("/proc/self/fd/%d", descriptor_);
    return linkat(AT_FDCWD, self.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

bool LFile::Close() {
    const bool whole = descriptor_ < 0 || close(descriptor_) == 0;
    descriptor_ = -1;
    buffer_.clear();
    bufferAt_ = 0;
    return whole;
}

uint64_t LFile::Size() const {
    struct stat info;
    return fstat(descriptor_, &info) == 0 ? static_cast<uint64_t>(info.st_size) : 0;
}

uint64_t LFile::Tell() const {
    const off_t at = lseek(descriptor_, 0, SEEK_CUR);
    return at < 0 ? 0 : static_cast<uint64_t>(at) - (buffer_.size() - bufferAt_);
}

bool LFile::Seek(uint64_t position) {
    buffer_.clear();
    bufferAt_ = 0;
    return position <= INT64_MAX && lseek(descriptor_, static_cast<off_t>(position), SEEK_SET) >= 0;
}

bool LFile::Skip(int64_t bytes) {
    const auto at = static_cast<int64_t>(Tell());
    int64_t target;
    return !__builtin_add_overflow(at, bytes, &target) && target >= 0 && Seek(static_cast<uint64_t>(target));
}

bool LFile::Fill() {
    buffer_.resize(kBufferBytes);
    bufferAt_ = 0;
    ssize_t got;
    do {
        got = read(descriptor_, buffer_.data(), buffer_.size());
    } while (got < 0 && errno == EINTR);
    buffer_.resize(got > 0 ? static_cast<size_t>(got) : 0);
    return got > 0;
}

bool LFile::Truncate(uint64_t size) {
    return size <= INT64_MAX && ftruncate(descriptor_, static_cast<off_t>(size)) == 0;
}

size_t LFile::ReadBytes(void* to, size_t count) {
    auto* out = static_cast<char*>(to);
    size_t done = 0;
    while (done < count) {
        const size_t buffered = std::min(count - done, buffer_.size() - bufferAt_);
        if (buffered) {
            std::memcpy(out + done, buffer_.data() + bufferAt_, buffered);
            bufferAt_ += buffered;
            done += buffered;
        } else if (count - done >= kBufferBytes) {
            const ssize_t got = ReadFully(descriptor_, out + done, count - done);
            return done + static_cast<size_t>(std::max<ssize_t>(got, 0));
        } else if (!Fill()) {
            break;
        }
    }
    return done;
}

bool LFile::ReadLine(std::string& line, size_t maxBytes) {
    line.clear();
    bool any = false;
    while (bufferAt_ < buffer_.size() || Fill()) {
        any = true;
        const std::string_view rest = std::string_view(buffer_).substr(bufferAt_);
        const std::string_view part = rest.substr(0, rest.find_first_of("\r\n"));
        line += part.substr(0, maxBytes - line.size());
        bufferAt_ += part.size();
        if (part.size() == rest.size()) continue;

        const char end = buffer_[bufferAt_++];
        const char other = end == '\r' ? '\n' : '\r';  // two different characters are one line end
        if ((bufferAt_ < buffer_.size() || Fill()) && buffer_[bufferAt_] == other) ++bufferAt_;
        return true;
    }
    return any;
}

bool LFile::WriteBytes(const void* data, size_t count) {
    if (!buffer_.empty()) Seek(Tell());  // goes back to the place of the caller, since the buffer was read ahead
    const auto* from = static_cast<const char*>(data);
    while (count) {
        const ssize_t written = write(descriptor_, from, count);
        if (written > 0) {
            from += written;
            count -= static_cast<size_t>(written);
        } else if (written == 0 || errno != EINTR) {
            return false;
        }
    }
    return IsOpen();
}

LResult LFile::WriteWithProgress(LTaskContext& task, const void* data, size_t count) {
    const auto* from = static_cast<const char*>(data);
    for (size_t done = 0; done < count;) {
        if (task.ShouldStop()) return LResult::Cancelled;
        const size_t piece = std::min(count - done, kProgressBytes);
        if (!WriteBytes(from + done, piece)) return LResult::Failed;
        done += piece;
        task.SetProgress(static_cast<double>(done) / static_cast<double>(count));
    }
    return IsOpen() ? LResult::Done : LResult::Failed;
}

bool LFile::Lock(bool exclusive, int timeoutMs) {
    using namespace std::chrono;
    const auto end = steady_clock::now() + milliseconds(timeoutMs);
    const int operation = (exclusive ? LOCK_EX : LOCK_SH) | LOCK_NB;
    for (milliseconds nap(1);; nap = std::min(nap * 2, kLongestNap)) {
        if (flock(descriptor_, operation) == 0) return true;
        if (errno != EWOULDBLOCK && errno != EINTR) return false;
        if (steady_clock::now() >= end) return false;
        std::this_thread::sleep_for(nap);
    }
}

LSaveFile::~LSaveFile() {
    const int error = errno;  // callers read errno after a failed write
    if (!temporary_.empty()) unlink(temporary_.c_str());
    file_.Close();
    errno = error;
}

bool LSaveFile::Open(const std::string& path, int permissions) {
    char resolved[PATH_MAX];
    // A link is kept; the file that it leads to is replaced.
    path_ = realpath(path.c_str(), resolved) ? resolved : path;

    struct stat old;
    const bool exists = stat(path_.c_str(), &old) == 0;
    if (exists && !S_ISREG(old.st_mode)) return false;
    const bool keepsPermissions = exists && permissions < 0;
    if (permissions < 0) permissions = exists ? old.st_mode & 0777 : 0666;

    // The unfinished file is in the same folder, since rename can't move files to another disk. Its name is short,
    // since the target's name may already have the maximum length.
    if (!file_.OpenUnnamed(GetFolder(), permissions)) {
        temporary_ = file_.OpenUnique(GetFolder() + kUnfinished, {}, permissions);
        file_.Lock(true, 0);
    }
    if (!file_.IsOpen()) return false;
    RemoveUnfinishedSaves(GetFolder(), file_);
    if (keepsPermissions) {  // may fail on disks without permissions, which does no harm
        std::ignore = fchown(file_.Descriptor(), static_cast<uid_t>(-1), old.st_gid);
        fchmod(file_.Descriptor(), old.st_mode & 0777);
    }
    return true;
}

std::string LSaveFile::GetFolder() const {
    const size_t slash = path_.rfind('/');
    return slash == std::string::npos ? "./" : path_.substr(0, slash + 1);
}

bool LSaveFile::Write(std::string_view data) {
    if (!failed_) failed_ = !file_.WriteText(data);
    return !failed_;
}

bool LSaveFile::Commit(bool flush) {
    if (failed_ || !file_.IsOpen()) return false;
    if (!flush) {
        // Starts writing to the disk now, long before the new name is recorded there, so that a power cut leaves no
        // empty file.
        sync_file_range(file_.Descriptor(), 0, 0, SYNC_FILE_RANGE_WRITE);
    } else if (fsync(file_.Descriptor()) != 0 && errno != EINVAL) {  // EINVAL: the disk doesn't support flushing
        return false;
    }
    if (temporary_.empty() && !NameFile(file_, GetFolder() + kUnfinished, temporary_)) return false;
    if (!file_.Close() || rename(temporary_.c_str(), path_.c_str()) != 0) return false;
    temporary_.clear();
    if (flush) FlushFolder(GetFolder());
    return true;
}

std::optional<std::string> ReadWholeFile(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read) || !IsRegular(file)) return std::nullopt;  // devices may have no end
    file.Lock(false, kReadLockMs);

    std::string text;
    size_t wanted = file.Size() + 1;  // one byte more, to detect the end of the file
    while (true) {
        const size_t before = text.size();
        if (before + wanted > kMaxWholeFile + 1 || !HasMemoryFor(before + wanted)) return std::nullopt;
        text.resize(before + wanted);
        const ssize_t got = ReadFully(file.Descriptor(), text.data() + before, wanted);
        if (got < 0) return std::nullopt;
        text.resize(before + static_cast<size_t>(got));
        if (static_cast<size_t>(got) < wanted) return text;
        wanted = kGrowBytes;  // the file has grown meanwhile, or has no size, like the files in /proc
    }
}

std::optional<std::string> ReadTextFile(const std::string& path) {
    std::optional<std::string> text = ReadWholeFile(path);
    if (!text) return text;
    const std::string_view bytes = *text;
    if (bytes.starts_with("\xFF\xFE")) return FromUtf16(bytes.substr(2), false);
    if (bytes.starts_with("\xFE\xFF")) return FromUtf16(bytes.substr(2), true);
    if (bytes.starts_with("\xEF\xBB\xBF")) text->erase(0, 3);
    return text;
}

bool WriteWholeFile(const std::string& path, std::string_view data, int permissions, bool flush) {
    LSaveFile file;
    return file.Open(path, permissions) && file.Write(data) && file.Commit(flush);
}

bool IsOutOfSpace(int error) { return error == ENOSPC || error == EDQUOT || error == EFBIG; }

void SetFileAside(const std::string& path) {
    rename(path.c_str(), MakeUniquePath(GetParentFolder(path), GetFileName(path), ".damaged").c_str());
}
