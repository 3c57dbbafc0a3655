// Reads numbers of any few bits out of a stream of bytes, the most significant bit first.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <utility>

class LBitRingReader {
public:
    // Gives the next bytes, at most `size` of them; none at the end.
    using Source = std::function<size_t(void* to, size_t size)>;

    explicit LBitRingReader(Source source) : source_(std::move(source)) {}

    // Up to 32 bits. False: that many are not left (or were too many), and none was taken.
    bool ReadBits(uint32_t& value, unsigned count) {
        value = 0;
        if (count > 32 || (cachedBits_ < count && !Fill(count))) return false;
        cachedBits_ -= count;
        value = static_cast<uint32_t>(cache_ >> cachedBits_ & ((uint64_t{1} << count) - 1));
        return true;
    }

    // Whole bytes that came from the source but weren't read yet: the place in a file is its position less these.
    size_t BufferedBytes() const { return end_ - next_ + cachedBits_ / 8; }

    void Reset() {  // forgets them, once the source stands somewhere else
        next_ = end_ = 0;
        cachedBits_ = 0;
    }

private:
    bool Fill(unsigned count) {
        while (cachedBits_ <= 56) {
            if (next_ == end_) {
                next_ = 0;
                end_ = source_(buffer_.data(), buffer_.size());
                if (!end_) break;
            }
            cache_ = cache_ << 8 | buffer_[next_++];
            cachedBits_ += 8;
        }
        return cachedBits_ >= count;
    }

    Source source_;
    std::array<uint8_t, 32768> buffer_;
    size_t next_ = 0, end_ = 0;
    uint64_t cache_ = 0;  // its lowest bits are the next ones
    unsigned cachedBits_ = 0;
};
