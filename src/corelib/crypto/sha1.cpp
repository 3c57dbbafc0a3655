/*
 * Computes SHA-1 digests and the HMAC built on them. Sha1 folds the message into five state words,
 * 64 bytes at a time, then adds the padding with the message length and writes the state out as
 * big-endian bytes. HmacSha1 runs Sha1 twice, each time behind a block derived from the key.
 */
#include "corelib/crypto/sha1.h"

#include <array>
#include <bit>
#include <cstdint>

namespace {

constexpr size_t kBlock = 64;

using State = std::array<uint32_t, 5>;

void AppendBigEndian(std::string& to, uint64_t value, int bytes) {
    for (int i = bytes - 1; i >= 0; --i) to += static_cast<char>(value >> (8 * i));
}

void AddBlock(State& state, std::string_view block) {
    std::array<uint32_t, 80> words;
    for (size_t i = 0; i < 16; ++i) {
        words[i] = 0;
        for (size_t byte = 0; byte < 4; ++byte) words[i] = words[i] << 8 | static_cast<uint8_t>(block[4 * i + byte]);
    }
    for (size_t i = 16; i < 80; ++i) {
        words[i] = std::rotl(words[i - 3] ^ words[i - 8] ^ words[i - 14] ^ words[i - 16], 1);
    }

    // These are copies, so `state` still holds the old values when the results are added to it
    // below.
    auto [a, b, c, d, e] = state;
    for (size_t i = 0; i < 80; ++i) {
        const uint32_t mixed = i < 20   ? ((b & c) | (~b & d)) + 0x5A827999
                               : i < 40 ? (b ^ c ^ d) + 0x6ED9EBA1
                               : i < 60 ? ((b & c) | (b & d) | (c & d)) + 0x8F1BBCDC
                                        : (b ^ c ^ d) + 0xCA62C1D6;
        const uint32_t next = std::rotl(a, 5) + mixed + e + words[i];
        e = d;
        d = c;
        c = std::rotl(b, 30);
        b = a;
        a = next;
    }
    const State change = {a, b, c, d, e};
    for (size_t i = 0; i < state.size(); ++i) state[i] += change[i];
}

}  // namespace

std::string Sha1(std::string_view message) {
    State state = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
    const uint64_t bits = message.size() * 8;
    // AddBlock reads just the first 64 bytes of the view. The loop shortens `message`, so `bits`
    // has to be computed before it.
    for (; message.size() >= kBlock; message.remove_prefix(kBlock)) AddBlock(state, message);

    std::string end(message);
    end += '\x80';
    // Leaves room for the 8 length bytes. A rest of 55 bytes makes 56 with the mark and fits one
    // block; a rest of 56 makes 57 and needs two, so `end` grows to 120.
    end.resize(end.size() > kBlock - 8 ? 2 * kBlock - 8 : kBlock - 8);
    AppendBigEndian(end, bits, 8);
    for (size_t at = 0; at < end.size(); at += kBlock) AddBlock(state, std::string_view(end).substr(at));

    std::string digest;
    for (const uint32_t word : state) AppendBigEndian(digest, word, 4);
    return digest;
}

std::string HmacSha1(std::string_view key, std::string_view message) {
    std::string inner = key.size() > kBlock ? Sha1(key) : std::string(key);
    // Fills short keys, and the 20 bytes of a hashed one, with zeros to exactly one block.
    inner.resize(kBlock);
    std::string outer = inner;
    for (char& byte : inner) byte ^= 0x36;
    for (char& byte : outer) byte ^= 0x5C;
    return Sha1(outer + Sha1(inner.append(message)));
}
