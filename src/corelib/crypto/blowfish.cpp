/*
 * Enciphers and deciphers memory in place with Blowfish. The constructor mixes the key into the
 * round words and the four tables, and afterwards both directions only read them. A buffer is
 * handled block by block: two halves are read, sent through sixteen rounds and written back.
 * Deciphering uses the same tables and takes the round words in reverse order.
 */
#include "corelib/crypto/blowfish.h"

#include <algorithm>
#include <utility>

#include "corelib/crypto/pi_words.h"

namespace {

constexpr size_t kBlock = 8;

uint32_t ReadHalf(const uint8_t* bytes) {
    return bytes[0] | static_cast<uint32_t>(bytes[1]) << 8 | static_cast<uint32_t>(bytes[2]) << 16 |
           static_cast<uint32_t>(bytes[3]) << 24;
}

void WriteHalf(uint8_t* bytes, uint32_t half) {
    for (int i = 0; i < 4; ++i) bytes[i] = static_cast<uint8_t>(half >> (8 * i));
}

template <class Change>
void ChangeBlocks(void* bytes, size_t size, Change change) {
    auto* block = static_cast<uint8_t*>(bytes);
    for (size_t left = size; left >= kBlock; left -= kBlock, block += kBlock) {
        uint32_t first = ReadHalf(block), second = ReadHalf(block + 4);
        change(first, second);
        WriteHalf(block, first);
        WriteHalf(block + 4, second);
    }
}

}  // namespace

LBlowfishContext::LBlowfishContext(std::string_view key) {
    const uint32_t* pi = kPiWords;
    for (uint32_t& round : rounds_) round = *pi++;
    for (auto& box : boxes_) {
        for (uint32_t& word : box) word = *pi++;
    }
    // Without key bytes, `at++ % key.size()` would divide by zero, so the tables keep their start
    // values.
    if (key.empty()) return;

    size_t at = 0;
    for (uint32_t& round : rounds_) {
        uint32_t word = 0;
        // The key repeats until all round words are covered: "abc" gives 0x61626361, then
        // 0x62636162. The cast keeps bytes from 0x80 up from being sign-extended over the earlier
        // ones.
        for (int i = 0; i < 4; ++i) word = word << 8 | static_cast<uint8_t>(key[at++ % key.size()]);
        round ^= word;
    }
    uint32_t left = 0, right = 0;
    const auto replace = [&](auto& words) {
        for (size_t i = 0; i < words.size(); i += 2) {
            // Each result is the input of the next call, which already uses the words replaced so
            // far. So `rounds_` must come before the boxes, and the order can't change.
            EncipherBlock(left, right);
            words[i] = left;
            words[i + 1] = right;
        }
    };
    replace(rounds_);
    for (auto& box : boxes_) replace(box);
}

void LBlowfishContext::EncipherBuffer(void* bytes, size_t size) const {
    ChangeBlocks(bytes, size, [this](uint32_t& left, uint32_t& right) { EncipherBlock(left, right); });
}

void LBlowfishContext::DecipherBuffer(void* bytes, size_t size) const {
    ChangeBlocks(bytes, size, [this](uint32_t& left, uint32_t& right) { DecipherBlock(left, right); });
}

void LBlowfishContext::EncipherBlock(uint32_t& left, uint32_t& right) const {
    for (size_t i = 0; i < 16; i += 2) {
        left ^= rounds_[i];
        right ^= Mix(left) ^ rounds_[i + 1];
        left ^= Mix(right);
    }
    left ^= rounds_[16];
    right ^= rounds_[17];
    // Thanks to this swap, DecipherBlock can start with `rounds_[17]` on its left half, which is
    // the half that received that word last.
    std::swap(left, right);
}

void LBlowfishContext::DecipherBlock(uint32_t& left, uint32_t& right) const {
    for (size_t i = 16; i > 0; i -= 2) {
        left ^= rounds_[i + 1];
        right ^= Mix(left) ^ rounds_[i];
        left ^= Mix(right);
    }
    left ^= rounds_[1];
    right ^= rounds_[0];
    std::swap(left, right);
}

uint32_t LBlowfishContext::Mix(uint32_t half) const {
    return ((boxes_[0][half >> 24] + boxes_[1][half >> 16 & 255]) ^ boxes_[2][half >> 8 & 255]) + boxes_[3][half & 255];
}
