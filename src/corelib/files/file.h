// Reading and writing whole files and their pieces. Every descriptor is closed in programs that we start.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// An open file with a read buffer. Closes itself.
class LFile {
public:
    enum Mode {
        Read,    // must exist
        Write,   // created or emptied, locked against other writers from the first moment
        Update,  // read and write, created when missing, contents kept
        New,     // read and write, must not exist yet
        Append,  // created when missing; every write lands at the end as a whole, whoever else writes
    };

    LFile() = default;
    LFile(LFile&& other) noexcept;
    LFile& operator=(LFile&& other) noexcept;
    ~LFile() { Close(); }

    bool Open(const std::string& path, Mode mode, int permissions = 0666);  // the user's mask applies
    // Makes a new file whose path is `start`, eight random digits and `end`. Returns the path, or "" when that fails.
    std::string OpenUnique(std::string_view start, std::string_view end, int permissions = 0600);
    // Makes a new file without a name in this folder. Unless it gets one, it vanishes with the program. False: the disk
    // doesn't support that.
    bool OpenUnnamed(const std::string& folder, int permissions);
    bool GiveName(const std::string& path);  // false: the name is taken
    bool Close();  // false: what was written didn't reach the disk; one in the network may tell only now
    bool IsOpen() const { return descriptor_ >= 0; }
    int Descriptor() const { return descriptor_; }

    uint64_t Size() const;
    uint64_t Tell() const;
    bool Seek(uint64_t position);
    bool Skip(int64_t bytes);

    size_t ReadBytes(void* to, size_t count);                     // less than asked for: the end, or an error
    bool ReadLine(std::string& line, size_t maxBytes = 1 << 20);  // any line end; longer lines lose their rest
    [[nodiscard]] bool WriteBytes(const void* data, size_t count);
    bool Truncate(uint64_t size);  // a larger size adds zeros
    [[nodiscard]] bool WriteText(std::string_view text) { return WriteBytes(text.data(), text.size()); }
    LResult WriteWithProgress(LTaskContext& task, const void* data, size_t count);

    bool Lock(bool exclusive, int timeoutMs);  // advisory, between processes; goes with the descriptor

private:
    bool Fill();

    int descriptor_ = -1;
    std::string buffer_;
    size_t bufferAt_ = 0;
};

// Replaces a file as a whole: writes beside it, and puts the new one in its place at the end. Until Commit has
// succeeded the old file stays untouched; without a Commit the new one vanishes.
class LSaveFile {
public:
    LSaveFile() = default;
    LSaveFile(const LSaveFile&) = delete;
    LSaveFile& operator=(const LSaveFile&) = delete;
    ~LSaveFile();

    bool Open(const std::string& path, int permissions = -1);  // -1: those of the file replaced, else the usual ones
    bool Write(std::string_view data);                         // a failure is remembered: Commit then fails, too
    LFile& File() { return file_; }                            // Commit doesn't know of failures there
    // Flushed to the disk, then renamed. Without `flush` it doesn't wait for the disk: for what is written often.
    [[nodiscard]] bool Commit(bool flush = true);

private:
    std::string GetFolder() const;  // with its slash

    std::string path_, temporary_;  // the latter is "" while the file has no name
    LFile file_;
    bool failed_ = false;
};

std::optional<std::string> ReadWholeFile(const std::string& path);
std::optional<std::string> ReadTextFile(const std::string& path);  // of UTF-8 or marked UTF-16; returns UTF-8

// Through LSaveFile. False: errno says why.
[[nodiscard]] bool WriteWholeFile(const std::string& path, std::string_view data, int permissions = -1,
                                  bool flush = true);

bool IsOutOfSpace(int error);  // errno of a write to a full disk, or of a file too large for it

void SetFileAside(const std::string& path);  // renames a damaged file, which may still be of use
