/*
 * Turns UTF-8 names and labels into the byte forms stored on a disc. MakeDString puts the result
 * of ToCompressedUnicode into a field of fixed size, and ToCompressedUnicode in turn picks
 * ToLatin1 or ToUtf16Big. Names are limited in UTF-16 units, labels and fields in bytes.
 */
#include "disc/image/disc_text.h"

#include "corelib/files/bytes.h"
#include "corelib/files/path.h"
#include "corelib/text/unicode.h"

namespace {

// Returns the beginning of the text that takes at most `units` in UTF-16.
std::string_view CutUnits(std::string_view text, size_t units) {
    std::string_view rest = text;
    while (!rest.empty()) {
        std::string_view next = rest;
        // A character above 0xFFFF needs two units, so it is taken whole or not at all.
        const size_t taken = TakeCharacter(next).value_or(0) > 0xFFFF ? 2 : 1;
        if (taken > units) break;
        units -= taken;
        rest = next;
    }
    return text.substr(0, text.size() - rest.size());
}

}  // namespace

std::string ToDCharacters(std::string_view text, size_t maxLength, bool keepsSpaces) {
    std::string allowed;
    for (const char c : text) {
        if (allowed.size() == maxLength) break;
        if (c >= 'a' && c <= 'z') {
            allowed += static_cast<char>(c - 'a' + 'A');
        } else if ((c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || (c == ' ' && keepsSpaces)) {
            allowed += c;
        }
    }
    return allowed;
}

std::string ToLatin1(std::string_view text) {
    std::string latin;
    for (const char32_t c : Utf8ToUtf32(text)) latin += static_cast<char>(c < 0x100 ? c : U'_');
    return latin;
}

std::string ToUtf16Big(std::string_view text, size_t maxBytes) {
    std::u16string units = Utf8ToUtf16(text);
    if (units.size() > maxBytes / 2) {
        units.resize(maxBytes / 2);
        // The cut may fall between the halves of a surrogate pair. The lone first half is dropped,
        // so the result can be two bytes shorter than the limit.
        const bool endsInPair = !units.empty() && units.back() >= 0xD800 && units.back() < 0xDC00;
        if (endsInPair) units.pop_back();
    }
    std::string bytes;
    for (const char16_t unit : units) AppendBig(bytes, unit, 2);
    return bytes;
}

std::string FitDiscName(const std::string& name, size_t units) {
    constexpr size_t kShortExtension = 7;
    if (Utf8ToUtf16(name).size() <= units) return name;
    std::string extension = PathExtension(name);
    // Keeps the subtraction below from wrapping around, provided that `units` is at least 7.
    if (Utf8ToUtf16(extension).size() >= units) extension = CutUnits(extension, kShortExtension);
    return std::string(CutUnits(FileTitle(name), units - Utf8ToUtf16(extension).size())) + extension;
}

std::string ToCompressedUnicode(std::string_view text, bool is8Bit, size_t maxBytes) {
    if (text.empty()) return {};
    return is8Bit ? '\x08' + ToLatin1(text).substr(0, maxBytes) : '\x10' + ToUtf16Big(text, maxBytes);
}

std::string MakeDString(std::string_view text, size_t fieldBytes, bool is8Bit) {
    // Two bytes are reserved: the leading one, which `maxBytes` doesn't count, and the length at
    // the end. A field of 32 bytes holds up to 15 UTF-16 units, and its last byte is then 31.
    std::string field = ToCompressedUnicode(text, is8Bit, fieldBytes - 2);
    const size_t used = field.size();
    field.resize(fieldBytes);
    field.back() = static_cast<char>(used);
    return field;
}
