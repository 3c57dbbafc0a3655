/*
 * Builds trees of chunks in a string and reads them back as views. The writer appends each
 * container with an unknown length, remembers on a stack where its payload starts, and fills in
 * the length when the chunk is closed. The reader checks the file header and the root, then
 * iterators step through the payloads without copying them. Chunks and iterators report wrong
 * lengths through a flag that belongs to the reader.
 */
#include "corelib/files/chunk_file.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cmath>
#include <cstring>

#include "corelib/files/file.h"

namespace {

static_assert(std::endian::native == std::endian::little, "the file's numbers are copied as they are");

constexpr std::string_view kMagic = "lsdf";  // at the start of each file, and at the end of complete ones
constexpr uint16_t kVersion = 1;
constexpr size_t kFileHeaderBytes = 12;   // magic, version, document kind, format word
constexpr size_t kChunkHeaderBytes = 12;  // tag, kind, payload length
constexpr int kMaxDepth = 500;            // more than any document has; keeps damaged files from using up the stack

template <class T>
void Append(std::string& to, T value) {
    to.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// `chunk` has room for the header.
void PutChunkHeader(char* chunk, uint16_t tag, LChunkKind kind, uint64_t length) {
    // The fields are packed and a chunk can start at any position, so they may be unaligned. That
    // is why they are copied with memcpy here and in NumberAt.
    std::memcpy(chunk, &tag, sizeof tag);
    std::memcpy(chunk + 2, &kind, sizeof kind);
    std::memcpy(chunk + 4, &length, sizeof length);
}

void AppendChunkHeader(std::string& to, uint16_t tag, LChunkKind kind, uint64_t length) {
    char header[kChunkHeaderBytes];
    PutChunkHeader(header, tag, kind, length);
    to.append(header, sizeof header);
}

template <class T>
void AppendValue(std::string& to, uint16_t tag, LChunkKind kind, T value) {
    char chunk[kChunkHeaderBytes + sizeof value];
    PutChunkHeader(chunk, tag, kind, sizeof value);
    std::memcpy(chunk + kChunkHeaderBytes, &value, sizeof value);
    to.append(chunk, sizeof chunk);
}

template <class T>
T NumberAt(std::string_view bytes, size_t at = 0) {
    T value{};  // returned if the bytes end too early
    if (bytes.size() >= at + sizeof value) std::memcpy(&value, bytes.data() + at, sizeof value);
    return value;
}

}  // namespace

LChunkFile::LChunkFile(uint32_t documentKind, uint16_t formatWord) : bytes_(kMagic) {
    Append(bytes_, kVersion);
    Append(bytes_, documentKind);
    Append(bytes_, formatWord);
    // The root is a container with tag 0. Its header starts at byte 12 and its payload at byte 24;
    // it stays open until Finish, unless the caller closes it.
    BeginChunk(0);
}

void LChunkFile::BeginChunk(uint16_t tag, LChunkKind kind) {
    AppendChunkHeader(bytes_, tag, kind, 0);
    // A position in the whole file, not in `bytes_`, so it stays valid when EndPiece empties the
    // string.
    open_.push_back(piece_ + bytes_.size());
}

void LChunkFile::CloseChunk() {
    assert(!open_.empty());
    const uint64_t length = piece_ + bytes_.size() - open_.back();
    const size_t position = open_.back() - sizeof length;
    // The length field lies in the 8 bytes before the payload, for the root at 16 to 23. If its
    // piece has already ended, the caller has to write the length there later. A field is never
    // split between pieces, since headers are appended whole.
    if (position >= piece_) {
        std::memcpy(bytes_.data() + position - piece_, &length, sizeof length);
    } else {
        missingLengths_.push_back({position, length});
    }
    open_.pop_back();
}

void LChunkFile::EndPiece() {
    piece_ += bytes_.size();
    bytes_.clear();
}

void LChunkFile::WriteByte(uint16_t tag, uint8_t value) { AppendValue(bytes_, tag, LChunkKind::Byte, value); }
void LChunkFile::WriteInt32(uint16_t tag, int32_t value) { AppendValue(bytes_, tag, LChunkKind::Int32, value); }
void LChunkFile::WriteInt64(uint16_t tag, int64_t value) { AppendValue(bytes_, tag, LChunkKind::Int64, value); }
void LChunkFile::WriteFloat(uint16_t tag, float value) { AppendValue(bytes_, tag, LChunkKind::Float, value); }
void LChunkFile::WriteDouble(uint16_t tag, double value) { AppendValue(bytes_, tag, LChunkKind::Double, value); }

void LChunkFile::WriteString(uint16_t tag, std::string_view text) {
    // The length counts the terminating zero: "abc" is stored with length 4. A zero inside the
    // text is stored too, but LChunk::Text stops at it.
    AppendChunkHeader(bytes_, tag, LChunkKind::Text, text.size() + 1);
    bytes_ += text;
    bytes_ += '\0';
}

void LChunkFile::WriteBytes(uint16_t tag, std::string_view data, LChunkKind kind) {
    AppendChunkHeader(bytes_, tag, kind, data.size());
    bytes_ += data;
}

void LChunkFile::WriteRaw(const void* data, size_t size) { bytes_.append(static_cast<const char*>(data), size); }

const std::string& LChunkFile::Finish() {
    // Lets Save follow an earlier Finish without adding the end mark twice. Chunks written after
    // Finish would land behind that mark.
    if (finished_) return bytes_;
    while (!open_.empty()) CloseChunk();
    bytes_ += kMagic;
    finished_ = true;
    return bytes_;
}

// The -1 keeps the permissions of a file that is being replaced.
bool LChunkFile::Save(const std::string& path, bool flush) { return WriteWholeFile(path, Finish(), -1, flush); }

int64_t LChunk::Integer() const {
    // The kind decides how the payload is read. A Byte is unsigned, so 200 stays 200, while Int32
    // and Int64 keep their sign. Other kinds give 0.
    switch (kind) {
        case LChunkKind::Byte: return NumberAt<uint8_t>(data);
        case LChunkKind::Int32: return NumberAt<int32_t>(data);
        case LChunkKind::Int64: return NumberAt<int64_t>(data);
        default: return 0;
    }
}

double LChunk::Number() const {
    const double value = kind == LChunkKind::Float    ? static_cast<double>(NumberAt<float>(data))
                         : kind == LChunkKind::Double ? NumberAt<double>(data)
                                                      : static_cast<double>(Integer());
    return std::isfinite(value) ? value : 0;
}

// If there is no zero, `find` returns npos and the whole payload is taken.
std::string LChunk::Text() const { return std::string(data.substr(0, data.find('\0'))); }

LChunkIterator LChunk::begin() const {
    return kind == LChunkKind::Container ? LChunkIterator(data, damaged, depth + 1) : LChunkIterator();
}

LChunkIterator LChunk::end() const { return {}; }

LChunkIterator::LChunkIterator(std::string_view payload, bool* damaged, int depth) : rest_(payload) {
    chunk_.damaged = damaged;
    chunk_.depth = depth;
    ReadHeader();
}

LChunkIterator& LChunkIterator::operator++() {
    ReadHeader();
    return *this;
}

void LChunkIterator::ReadHeader() {
    atEnd_ = true;
    // The normal end, which isn't damage. The root of a reader whose Open failed also stops here,
    // before its null `damaged` could be used.
    if (rest_.empty()) return;
    const auto length = NumberAt<uint64_t>(rest_, 4);
    const bool hasHeader = rest_.size() >= kChunkHeaderBytes && chunk_.depth <= kMaxDepth;
    // Subtracts instead of adding to `length`, which could overflow with a damaged value.
    // `hasHeader` is tested first, so the subtraction can't go below zero.
    const bool isWhole = hasHeader && length <= rest_.size() - kChunkHeaderBytes;
    if (!isWhole) *chunk_.damaged = true;
    chunk_.tag = NumberAt<uint16_t>(rest_);
    chunk_.kind = NumberAt<LChunkKind>(rest_, 2);
    // A container that is cut off is still entered, since its first chunks may be complete; a cut
    // value is dropped. With 100 bytes left and a length of 500, a container gets the remaining 88
    // bytes and is the last chunk at its level.
    atEnd_ = !hasHeader || (!isWhole && chunk_.kind != LChunkKind::Container);
    if (atEnd_) return;
    chunk_.data = rest_.substr(kChunkHeaderBytes, length);
    rest_.remove_prefix(kChunkHeaderBytes + chunk_.data.size());
}

bool LChunkReader::Load(const std::string& path, uint32_t documentKind) {
    std::optional<std::string> bytes = ReadWholeFile(path);
    // An unreadable file becomes an empty string, which Open rejects as too short.
    return Open(bytes ? std::move(*bytes) : std::string(), documentKind);
}

bool LChunkReader::Open(LSharedBytes bytes, uint32_t documentKind) {
    // Moved in first, because the views below must point into the member and not into the
    // parameter.
    bytes_ = std::move(bytes);
    root_ = LChunk();
    damaged_ = true;
    const std::string_view file = bytes_.bytes;
    if (file.size() < kFileHeaderBytes + kChunkHeaderBytes || !file.starts_with(kMagic) ||
        NumberAt<uint16_t>(file, 4) != kVersion || NumberAt<uint32_t>(file, 6) != documentKind) {
        return false;
    }
    formatWord_ = NumberAt<uint16_t>(file, 10);

    const std::string_view root = file.substr(kFileHeaderBytes);
    if (NumberAt<uint32_t>(root) != 0) return false;  // the tag and the kind of the root
    const std::string_view payload = root.substr(kChunkHeaderBytes);
    const auto length = static_cast<size_t>(std::min<uint64_t>(NumberAt<uint64_t>(root, 4), payload.size()));
    root_.data = payload.substr(0, length);
    root_.damaged = &damaged_;
    // The end mark must directly follow the root's payload. In a file that was cut off, `length`
    // is limited to what is there, nothing follows, and the flag stays set. Iterators can still
    // set it later.
    damaged_ = !payload.substr(length).starts_with(kMagic);
    return true;
}
