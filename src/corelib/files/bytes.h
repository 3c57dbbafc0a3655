// Reads and writes the bytes and numbers of files in memory.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Reads a file from start to end. After the end it returns zeros and HasFailed becomes true. It is enough to check this
// after a header or a row.
class LByteReader {
public:
    explicit LByteReader(std::string_view bytes) : next_(bytes.data()), end_(bytes.data() + bytes.size()) {}

    uint8_t Byte() {
        if (next_ < end_) return static_cast<uint8_t>(*next_++);
        failed_ = true;
        return 0;
    }
    uint8_t Peek() const { return next_ < end_ ? static_cast<uint8_t>(*next_) : 0; }

    // Read a number with this many bytes, little-endian or big-endian.
    uint32_t Little(int bytes) {
        uint32_t value = 0;
        for (int i = 0; i < bytes; ++i) value |= static_cast<uint32_t>(Byte()) << 8 * i;
        return value;
    }
    uint32_t Big(int bytes) {
        uint32_t value = 0;
        for (int i = 0; i < bytes; ++i) value = value << 8 | Byte();
        return value;
    }

    // Returns the next bytes and skips them. Null if there are fewer.
    const uint8_t* Bytes(uint64_t count) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(next_);
        failed_ |= count > Left();
        next_ += std::min<uint64_t>(count, Left());
        return failed_ ? nullptr : bytes;
    }
    void Skip(uint64_t count) { Bytes(count); }

    size_t Left() const { return static_cast<size_t>(end_ - next_); }
    bool HasFailed() const { return failed_; }

private:
    const char *next_, *end_;
    bool failed_ = false;
};

inline void AppendLittle(std::string& to, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) to += static_cast<char>(value >> 8 * i);
}
inline void AppendBig(std::string& to, uint32_t value, int bytes) {
    while (bytes-- > 0) to += static_cast<char>(value >> 8 * bytes);
}
