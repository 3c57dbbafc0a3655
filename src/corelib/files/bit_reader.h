// Read numbers of a few bits each, the most significant bit first: from a stream, or faster from memory.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <functional>
#include <utility>

class LBitRingReader {
public:
    // Gives the next bytes, at most `size` of them; none at the end.
    using Source = std::function<size_t(void* to, size_t size)>;

    explicit LBitRingReader(Source source) : source_(std::move(source)) {}

    // At most 32 bits. False: fewer are left, or `count` is larger. Then none is taken.
    bool ReadBits(uint32_t& value, unsigned count) {
        value = 0;
        if (count > 32 || (cachedBits_ < count && !Fill(count))) return false;
        cachedBits_ -= count;
        value = static_cast<uint32_t>(cache_ >> cachedBits_ & ((uint64_t{1} << count) - 1));
        return true;
    }

    void Reset() {  // forgets what was read ahead: after the source has moved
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

// For decoders, which read a few bits millions of times. Bits behind the end are zeros: ask HasFailed now and then.
class LBitReader {
public:
    LBitReader(const uint8_t* bytes, size_t size) : bytes_(bytes), size_(size) {}

    // At most 32 bits each.
    uint32_t Peek(unsigned count) {
        if (cachedBits_ < count) Fill();
        return static_cast<uint32_t>(cache_ >> 32 >> (32 - count));
    }
    void Skip(unsigned count) {  // no more than was peeked at
        cache_ <<= count;
        cachedBits_ -= count;
    }
    uint32_t Read(unsigned count) {
        const uint32_t value = Peek(count);
        Skip(count);
        return value;
    }
    int32_t ReadSigned(unsigned count) {
        const auto value = static_cast<int64_t>(uint64_t{Read(count)} << 32 << (32 - count));
        return static_cast<int32_t>(value >> 32 >> (32 - count));
    }
    uint32_t ReadUnary() {  // the number of zeros before the next one
        uint32_t zeros = 0;
        while (Peek(32) == 0) {
            if (HasFailed()) return zeros;
            Skip(32);
            zeros += 32;
        }
        const auto last = static_cast<unsigned>(std::countl_zero(cache_));
        Skip(last + 1);
        return zeros + last;
    }

    size_t BitPosition() const { return next_ * 8 - cachedBits_; }
    void SeekBit(size_t position) {
        next_ = position / 8;
        cache_ = 0;
        cachedBits_ = 0;
        Peek(8);
        Skip(position % 8);
    }
    bool HasFailed() const { return BitPosition() > size_ * 8; }

private:
    void Fill() {  // up to at least 56 bits
        if (next_ + 8 <= size_) {
            uint64_t word;
            std::memcpy(&word, bytes_ + next_, sizeof word);
            cache_ |= __builtin_bswap64(word) >> cachedBits_;
            next_ += (63 - cachedBits_) / 8;
            cachedBits_ |= 56;
            return;
        }
        for (; cachedBits_ <= 56; cachedBits_ += 8, next_++) {
            if (next_ < size_) cache_ |= uint64_t{bytes_[next_]} << (56 - cachedBits_);
        }
    }

    const uint8_t* bytes_;
    size_t size_;
    size_t next_ = 0;     // the first byte that isn't in the cache as a whole
    uint64_t cache_ = 0;  // its highest bits are the next ones; below them may stand bits of that byte
    unsigned cachedBits_ = 0;
};
