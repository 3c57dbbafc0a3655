// The Blowfish cipher, as stored secrets and enciphered recordings use it: every block of 8 bytes by itself, and the
// two halves of a block with their lowest byte first (other programs take the highest first).
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

class LBlowfishContext {
public:
    explicit LBlowfishContext(std::string_view key);  // up to 72 bytes of it count

    // In place; what is left over behind the last whole block stays as it is.
    void EncipherBuffer(void* bytes, size_t size) const;
    void DecipherBuffer(void* bytes, size_t size) const;

    void EncipherBlock(uint32_t& left, uint32_t& right) const;
    void DecipherBlock(uint32_t& left, uint32_t& right) const;

private:
    uint32_t Mix(uint32_t half) const;

    std::array<uint32_t, 18> rounds_;
    std::array<std::array<uint32_t, 256>, 4> boxes_;
};
