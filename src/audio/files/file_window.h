// Reads bytes at any position of a file, through a buffer. For decoders that go through a file frame by frame.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "corelib/files/file.h"

class LFileWindow {
public:
    explicit LFileWindow(LFile file) : file_(std::move(file)), size_(file_.Size()) {}

    uint64_t Size() const { return size_; }

    // Returns fewer bytes at the end of the file. They are valid until the next call.
    std::span<const uint8_t> Bytes(uint64_t offset, size_t count) {
        if (offset < start_ || offset + count > start_ + bytes_.size()) Move(offset, count);
        const size_t at = size_t(std::min<uint64_t>(offset - start_, bytes_.size()));
        return {bytes_.data() + at, std::min(count, bytes_.size() - at)};
    }

private:
    static constexpr size_t kReadBytes = 256 << 10;

    void Move(uint64_t offset, size_t count) {
        start_ = std::min(offset, size_);
        bytes_.resize(size_t(std::min<uint64_t>(std::max(count, kReadBytes), size_ - start_)));
        bytes_.resize(file_.Seek(start_) ? file_.ReadBytes(bytes_.data(), bytes_.size()) : 0);
    }

    LFile file_;
    uint64_t size_, start_ = 0;
    std::vector<uint8_t> bytes_;
};

inline std::string_view AsText(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Returns the position after any ID3 tags, which hold titles and images before the sound.
inline uint64_t SkipTags(LFileWindow& file, uint64_t start) {
    for (;;) {
        const auto tag = file.Bytes(start, 10);
        const bool isTag = tag.size() == 10 && AsText(tag).starts_with("ID3") && tag[3] != 0xFF && tag[4] != 0xFF &&
                           ((tag[6] | tag[7] | tag[8] | tag[9]) & 0x80) == 0;
        if (!isTag) return start;
        start += 10 + (uint64_t{tag[6]} << 21 | uint64_t{tag[7]} << 14 | uint64_t{tag[8]} << 7 | tag[9]);
    }
}
