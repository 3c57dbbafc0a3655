// Reads and writes whole files, or parts of them. Programs that we start don't inherit the open files.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// An open file with a buffer for reading. The destructor closes it.
class LFile {
public:
    enum Mode {
        Read,    // the file must exist
        Write,   // creates or empties the file, and locks it against other writers
        Update,  // for reading and writing; keeps the contents, and creates a missing file
        New,     // for reading and writing; the file must not exist yet
        Append,  // creates a missing file; each write goes to the end as a whole, even with several writers
    };

    LFile() = default;
    LFile(LFile&& other) noexcept;
    LFile& operator=(LFile&& other) noexcept;
    ~LFile() { Close(); }

    // The permissions are limited by the user's mask.
    bool Open(const std::string& path, Mode mode, int permissions = 0666);
    // Creates a new file, whose path consists of `start`, eight random digits and `end`. Returns the path, or "" on
    // failure.
    std::string OpenUnique(std::string_view start, std::string_view end, int permissions = 0600);
    // Creates a new file without a name in this folder. Unless it is given a name, it disappears when it is closed.
    // False if the disk doesn't support this.
    bool OpenUnnamed(const std::string& folder, int permissions);
    bool GiveName(const std::string& path);  // false if the name is taken
    bool Close();  // false if data didn't reach the disk; network disks may report this only now
    bool IsOpen() const { return descriptor_ >= 0; }
    int Descriptor() const { return descriptor_; }

    uint64_t Size() const;
    uint64_t Tell() const;
    bool Seek(uint64_t position);
    bool Skip(int64_t bytes);

    size_t ReadBytes(void* to, size_t count);  // returns fewer bytes at the end of the file, and after an error
    // Accepts all kinds of line ends; the rest of longer lines is dropped.
    bool ReadLine(std::string& line, size_t maxBytes = 1 << 20);
    [[nodiscard]] bool WriteBytes(const void* data, size_t count);
    bool Truncate(uint64_t size);  // a larger size appends zeros
    [[nodiscard]] bool WriteText(std::string_view text) { return WriteBytes(text.data(), text.size()); }
    LResult WriteWithProgress(LTaskContext& task, const void* data, size_t count);

    bool Lock(bool exclusive, int timeoutMs);  // an advisory lock between processes; closing the file releases it

private:
    bool Fill();

    int descriptor_ = -1;
    std::string buffer_;
    size_t bufferAt_ = 0;
};

// Replaces a file as a whole: writes a new file beside it, and renames that at the end. The old file is unchanged until
// Commit succeeds. Without Commit the new file is deleted.
class LSaveFile {
public:
    LSaveFile() = default;
    LSaveFile(const LSaveFile&) = delete;
    LSaveFile& operator=(const LSaveFile&) = delete;
    ~LSaveFile();

    // -1 keeps the permissions of the old file, or uses the default ones.
    bool Open(const std::string& path, int permissions = -1);
    bool Write(std::string_view data);  // after a failure, Commit fails as well
    LFile& File() { return file_; }     // Commit doesn't notice failures of this file
    // Writes the data to the disk and renames the file. Without `flush`, it doesn't wait for the disk; use this for
    // files that are saved often.
    [[nodiscard]] bool Commit(bool flush = true);

private:
    std::string GetFolder() const;  // ends with a slash

    std::string path_, temporary_;  // `temporary_` is "" while the file has no name
    LFile file_;
    bool failed_ = false;
};

std::optional<std::string> ReadWholeFile(const std::string& path);
// Accepts UTF-8, and UTF-16 with a byte order mark; returns UTF-8.
std::optional<std::string> ReadTextFile(const std::string& path);

// Writes through LSaveFile. If it returns false, errno has the reason.
[[nodiscard]] bool WriteWholeFile(const std::string& path, std::string_view data, int permissions = -1,
                                  bool flush = true);

bool IsOutOfSpace(int error);  // for errors of writing: the disk is full, or doesn't support such large files

// Renames a damaged file instead of deleting it, since the user may need it.
void SetFileAside(const std::string& path);
