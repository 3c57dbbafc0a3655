// The Blowfish cipher for stored secrets and enciphered recordings. Each block of 8 bytes is enciphered separately. The
// two halves of a block are little-endian, while other programs use big-endian.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

class LBlowfishContext {
public:
    explicit LBlowfishContext(std::string_view key);  // uses up to 72 bytes of the key

    // These work in place. Bytes after the last whole block stay unchanged.
    void EncipherBuffer(void* bytes, size_t size) const;
    void DecipherBuffer(void* bytes, size_t size) const;

    void EncipherBlock(uint32_t& left, uint32_t& right) const;
    void DecipherBlock(uint32_t& left, uint32_t& right) const;

private:
    uint32_t Mix(uint32_t half) const;

    std::array<uint32_t, 18> rounds_;
    std::array<std::array<uint32_t, 256>, 4> boxes_;
};
