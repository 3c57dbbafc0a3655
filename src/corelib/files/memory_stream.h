// A file in memory that grows as needed, for tables whose parts refer to each other.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

class LMemoryStream {
public:
    // Writes at the current position, over existing bytes. False if there isn't enough memory; nothing is written then.
    // `data` may point into this stream.
    bool Write(const void* data, size_t size);

    size_t Position() const { return position_; }
    void Seek(size_t position) { position_ = position; }  // skipped bytes are filled with zeros

    const uint8_t* Data() const { return bytes_.data(); }
    size_t Length() const { return bytes_.size(); }  // the end of the last byte that was written

private:
    std::vector<uint8_t> bytes_;
    size_t position_ = 0;
};
