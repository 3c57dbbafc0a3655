// Bytes that grow where they are written, like a file in memory: sectors and tables whose parts refer to each other.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

class LMemoryStream {
public:
    // Writes at the position, over what is there. False: too little memory, and nothing was written. The data may come
    // from this very stream.
    bool Write(const void* data, size_t size);

    size_t Position() const { return position_; }
    void Seek(size_t position) { position_ = position; }  // places skipped this way become zeros

    const uint8_t* Data() const { return bytes_.data(); }
    size_t Length() const { return bytes_.size(); }  // up to the last byte ever written

private:
    std::vector<uint8_t> bytes_;
    size_t position_ = 0;
};
