/*
 * Converts bytes to base64 text in groups of three, and back by collecting 6 bits from each
 * character until a byte is full.
 */
#include "corelib/crypto/base64.h"

#include <array>
#include <cstdint>

namespace {

constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
// 19 groups of 4 characters make a line of 76, which holds 57 bytes.
constexpr size_t kGroupsInLine = 19;

constexpr auto kValues = [] {
    std::array<int8_t, 256> values{};
    values.fill(-1);
    for (size_t i = 0; i < kAlphabet.size(); ++i) values[static_cast<uint8_t>(kAlphabet[i])] = static_cast<int8_t>(i);
    return values;
}();

}  // namespace

std::string Base64Encode(std::string_view bytes, int flags) {
    std::string text;
    text.reserve(bytes.size() * 78 / 57 + 8);
    for (size_t at = 0; at < bytes.size(); at += 3) {
        const std::string_view group = bytes.substr(at, 3);
        uint32_t bits = 0;
        for (size_t i = 0; i < 3; ++i) bits = bits << 8 | (i < group.size() ? static_cast<uint8_t>(group[i]) : 0u);
        // A group of n bytes needs n + 1 characters, and the filling completes the four: the
        // single byte "M" becomes "TQ==".
        for (size_t i = 0; i <= group.size(); ++i) text += kAlphabet[bits >> (18 - 6 * i) & 63];
        if (!(flags & kBase64NoFilling)) text.append(3 - group.size(), '=');

        // A shorter group is the last one and never ends a line, but 57 bytes exactly do get a
        // line end.
        const bool lineFull = group.size() == 3 && (at / 3 + 1) % kGroupsInLine == 0;
        if (lineFull && !(flags & kBase64OneLine)) text += "\r\n";
    }
    return text;
}

std::string Base64Decode(std::string_view text) {
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3 + 3);
    uint32_t bits = 0;
    int count = 0;  // of the bits that don't fill a byte yet
    for (const char c : text) {
        const int8_t value = kValues[static_cast<uint8_t>(c)];
        if (value < 0) continue;
        bits = bits << 6 | static_cast<uint32_t>(value);
        count += 6;
        if (count < 8) continue;
        count -= 8;
        // The cast drops the older bits above the new byte. Bits left over at the end of the text
        // are ignored, such as the last 4 of "TQ==".
        bytes += static_cast<char>(bits >> count);
    }
    return bytes;
}
