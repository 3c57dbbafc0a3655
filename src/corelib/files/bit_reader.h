// Readers for numbers of a few bits, with the most significant bit first: one reads from a stream, the other one, which
// is faster, from memory.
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
    // Reads the next bytes, at most `size`. Returns 0 at the end.
    using Source = std::function<size_t(void* to, size_t size)>;

    explicit LBitRingReader(Source source) : source_(std::move(source)) {}

    // Reads at most 32 bits. Returns false, without reading any, if there are fewer bits or if `count` is too large.
    bool ReadBits(uint32_t& value, unsigned count) {
        value = 0;
        if (count > 32 || (cachedBits_ < count && !Fill(count))) return false;
        cachedBits_ -= count;
        value = static_cast<uint32_t>(cache_ >> cachedBits_ & ((uint64_t{1} << count) - 1));
        return true;
    }

    void Reset() {  // drops the bits that were read ahead; call it after moving the source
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
    uint64_t cache_ = 0;  // the lowest bits are read next
    unsigned cachedBits_ = 0;
};

// For decoders that read a few bits millions of times. After the end it returns zeros, so check HasFailed from time to
// time.
class LBitReader {
public:
    LBitReader(const uint8_t* bytes, size_t size) : bytes_(bytes), size_(size) {}

    // Returns at most 32 bits.
    uint32_t Peek(unsigned count) {
        if (cachedBits_ < count) Fill();
        return static_cast<uint32_t>(cache_ >> 32 >> (32 - count));
    }
    void Skip(unsigned count) {  // at most as many bits as the last Peek returned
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
    uint32_t ReadUnary() {  // returns the number of zeros before the next one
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
    void Fill() {  // fills the cache to at least 56 bits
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
    size_t next_ = 0;     // the first byte that isn't completely in the cache
    uint64_t cache_ = 0;  // the highest bits are read next; the lower ones may hold a part of byte `next_`
    unsigned cachedBits_ = 0;
};
