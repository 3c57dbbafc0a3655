// The container "lsdf" of projects, caches and saved states: a tree of chunks, each with a tag that says what it
// is, a kind that says how it is stored, and a length. Readers skip the tags they don't know.
//
//   LChunkFile file(kProjectDocument, 4);
//   file.BeginChunk(20);
//   file.WriteString(21, "Сцена");
//   file.CloseChunk();
//   saved = file.Save(path);
//
//   LChunkReader reader;
//   if (!reader.Load(path, kProjectDocument)) ...
//   for (const LChunk& item : reader.Root())
//       if (item.tag == 20)
//           for (const LChunk& field : item) ...
//
// Of a file that was cut off, all chunks before that place can still be read.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/os/blocks.h"

// How a chunk's payload is stored. Numbers are little-endian.
enum class LChunkKind : uint16_t { Container, Byte, Int32, Int64, Float, Double, Text, Raw };

// Writes the file in memory, so that the many small values of a project need no system calls.
class LChunkFile {
public:
    LChunkFile() = default;  // a piece of another file, which is inserted there
    LChunkFile(uint32_t documentKind, uint16_t formatWord);
    void Reserve(size_t bytes) { bytes_.reserve(bytes); }  // allocates memory in advance

    void BeginChunk(uint16_t tag, LChunkKind kind = LChunkKind::Container);
    void CloseChunk();  // closes the innermost open chunk
    template <class Write>
    void WriteContainer(uint16_t tag, Write write) {  // the chunk contains everything that `write` adds
        BeginChunk(tag);
        write();
        CloseChunk();
    }

    void WriteByte(uint16_t tag, uint8_t value);
    void WriteInt32(uint16_t tag, int32_t value);
    void WriteInt64(uint16_t tag, int64_t value);
    void WriteFloat(uint16_t tag, float value);
    void WriteDouble(uint16_t tag, double value);
    void WriteString(uint16_t tag, std::string_view text);
    void WriteBytes(uint16_t tag, std::string_view data, LChunkKind kind = LChunkKind::Raw);
    void WriteRaw(const void* data, size_t size);  // adds to the payload of the open chunk

    // A large file can be written in pieces: take the bytes written so far, end the piece and continue with an empty
    // one. Chunks that are open at that moment get their lengths later, when they are closed.
    struct Length {
        size_t position;  // in the whole file
        uint64_t length;
    };
    const std::string& GetPiece() const { return bytes_; }
    void EndPiece();
    const std::vector<Length>& GetMissingLengths() const { return missingLengths_; }

    const std::string& Finish();  // closes all open chunks; returns the bytes of the whole file, or of its last piece
    // Finishes the file and replaces the old one, which stays if this fails. Without `flush`, it doesn't wait for the
    // disk.
    [[nodiscard]] bool Save(const std::string& path, bool flush = true);

private:
    std::string bytes_;
    size_t piece_ = 0;          // where the current piece starts in the file
    std::vector<size_t> open_;  // where the payloads of the open chunks start
    std::vector<Length> missingLengths_;
    bool finished_ = false;
};

class LChunkIterator;

// A chunk that was read. Its getters return 0 or "" if the payload is too short, and 0 for numbers that aren't finite.
struct LChunk {
    uint16_t tag = 0;
    LChunkKind kind = LChunkKind::Container;
    std::string_view data;  // valid while the reader exists

    int64_t Integer() const;   // of any integer type, by the length of the payload
    double Number() const;     // of any number type
    std::string Text() const;  // up to the terminating zero

    LChunkIterator begin() const;  // iterates over the inner chunks; empty if this isn't a container
    LChunkIterator end() const;

    bool* damaged = nullptr;  // set if the length of an inner chunk is wrong, or by users; belongs to the reader
    int depth = 0;            // 0 for the root
};

class LChunkIterator {
public:
    LChunkIterator() = default;
    LChunkIterator(std::string_view payload, bool* damaged, int depth);

    const LChunk& operator*() const { return chunk_; }
    const LChunk* operator->() const { return &chunk_; }
    LChunkIterator& operator++();
    // Only for comparisons with end().
    bool operator==(const LChunkIterator& other) const { return atEnd_ == other.atEnd_; }

private:
    void ReadHeader();

    std::string_view rest_;  // the bytes after the current chunk
    LChunk chunk_;
    bool atEnd_ = true;
};

class LChunkReader {
public:
    LChunkReader() = default;
    LChunkReader(const LChunkReader&) = delete;  // not copyable, since chunks point into it
    LChunkReader& operator=(const LChunkReader&) = delete;

    bool Load(const std::string& path, uint32_t documentKind);  // false if the file can't be read, or has another kind
    bool Open(LSharedBytes bytes, uint32_t documentKind);

    uint16_t FormatWord() const { return formatWord_; }
    const LChunk& Root() const { return root_; }

    // Check it after reading all chunks. False if the file was cut off, or if `damaged` was set.
    bool IsWhole() const { return !damaged_; }

private:
    LSharedBytes bytes_;
    uint16_t formatWord_ = 0;
    LChunk root_;
    bool damaged_ = true;
};
