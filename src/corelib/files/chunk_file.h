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
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/os/blocks.h"

// How a chunk's payload is stored. Numbers are little-endian.
enum class LChunkKind : uint16_t { Container, Byte, Int32, Int64, Float, Double, Text, Raw };

// Builds the file in memory, so that the many small values of a project cost no system calls.
class LChunkFile {
public:
    LChunkFile() = default;  // a part of another file, which takes it as a piece
    LChunkFile(uint32_t documentKind, uint16_t formatWord);
    void Reserve(size_t bytes) { bytes_.reserve(bytes); }  // saves growing to about that size

    void BeginChunk(uint16_t tag, LChunkKind kind = LChunkKind::Container);
    void CloseChunk();  // the innermost open one
    template <class Write>
    void WriteContainer(uint16_t tag, Write write) {  // with what `write` puts into it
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
    void WriteRaw(const void* data, size_t size);  // payload of the open chunk

    // A large file can be made in pieces: look at what was written, end the piece, and go on with an empty one. Chunks
    // that are open meanwhile lack their lengths, which are known when they are closed.
    struct Length {
        size_t position;  // in the whole file
        uint64_t length;
    };
    const std::string& GetPiece() const { return bytes_; }
    void EndPiece();
    const std::vector<Length>& GetMissingLengths() const { return missingLengths_; }

    const std::string& Finish();  // closes what is open; the bytes of the whole file, or of its last piece
    // Finishes and replaces the file; the old one stays when this fails. Without `flush` it doesn't wait for the disk.
    [[nodiscard]] bool Save(const std::string& path, bool flush = true);

private:
    std::string bytes_;
    size_t piece_ = 0;          // where they start in the file
    std::vector<size_t> open_;  // where the payloads of the open chunks do
    std::vector<Length> missingLengths_;
    bool finished_ = false;
};

class LChunkIterator;

// A chunk as read. Its getters answer 0 or "" when the payload is too short for what is asked, and 0 for a number that
// isn't finite.
struct LChunk {
    uint16_t tag = 0;
    LChunkKind kind = LChunkKind::Container;
    std::string_view data;  // valid while the reader lives

    int64_t Integer() const;   // of any whole-number kind, by its own width
    double Number() const;     // of any number kind
    std::string Text() const;  // up to the terminating zero

    LChunkIterator begin() const;  // the chunks inside; none when this isn't a container
    LChunkIterator end() const;

    bool* damaged = nullptr;  // the reader's flag: set when a length inside doesn't fit
    int depth = 0;            // below the root
};

class LChunkIterator {
public:
    LChunkIterator() = default;
    LChunkIterator(std::string_view payload, bool* damaged, int depth);

    const LChunk& operator*() const { return chunk_; }
    const LChunk* operator->() const { return &chunk_; }
    LChunkIterator& operator++();
    bool operator==(const LChunkIterator& other) const { return atEnd_ == other.atEnd_; }  // only end() is compared

private:
    void ReadHeader();

    std::string_view rest_;  // after the current chunk
    LChunk chunk_;
    bool atEnd_ = true;
};

class LChunkReader {
public:
    LChunkReader() = default;
    LChunkReader(const LChunkReader&) = delete;  // its chunks point into it
    LChunkReader& operator=(const LChunkReader&) = delete;

    bool Load(const std::string& path, uint32_t documentKind);  // false: can't be read, or isn't such a document
    bool Open(LSharedBytes bytes, uint32_t documentKind);

    uint16_t FormatWord() const { return formatWord_; }
    const LChunk& Root() const { return root_; }

    // Ask after walking the tree: false when the file was cut short or a chunk didn't fit into its parent.
    bool IsWhole() const { return !damaged_; }

private:
    LSharedBytes bytes_;
    uint16_t formatWord_ = 0;
    LChunk root_;
    bool damaged_ = true;
};
