/*
 * Converts text between UTF-8, UTF-16, UTF-32 and code pages. The UTF conversions go through
 * single code points: TakeCharacter decodes and checks one, AppendUtf8 encodes one, and the loops
 * around them end at damaged UTF-8 but replace impossible code points. Code pages are left to
 * iconv, under the name that PageName finds; there, damage costs one byte and the conversion goes
 * on.
 */
#include "corelib/text/unicode.h"

#include <cerrno>

#include <iconv.h>

#include "corelib/text/format.h"

namespace {

constexpr char32_t kReplacement = 0xFFFD;

bool IsSurrogate(char32_t c) { return c >= 0xD800 && c < 0xE000; }
bool IsHighSurrogate(char32_t c) { return c >= 0xD800 && c < 0xDC00; }
bool IsLowSurrogate(char32_t c) { return c >= 0xDC00 && c < 0xE000; }

// Code pages that the C library doesn't have, or has under another name. Missing pages are replaced by similar ones.
constexpr struct {
    int codePage;
    const char* name;
} kNamedPages[] = {
    {42, "CP1252"},    {10000, "MACINTOSH"}, {10001, "CP932"},  {10002, "CP950"},
    {10003, "CP949"},  {10004, "CP1256"},    {10005, "CP1255"}, {10006, "CP1253"},
    {10008, "CP936"},  {10021, "CP874"},     {10081, "CP1254"}, {10029, "MAC-CENTRALEUROPE"},
    {20866, "KOI8-R"}, {21866, "KOI8-U"},    {65001, "UTF-8"},
};

// Tries the table first, then the ISO range, then the plain number: 28605 gives ISO-8859-15 and
// 1251 gives CP1251.
std::string PageName(int codePage) {
    for (const auto& page : kNamedPages) {
        if (page.codePage == codePage) return page.name;
    }
    constexpr int kIso = 28590;
    return codePage > kIso && codePage <= kIso + 16 ? FormatString("ISO-8859-%d", codePage - kIso)
                                                    : FormatString("CP%d", codePage);
}

}  // namespace

std::optional<char32_t> TakeCharacter(std::string_view& text) {
    if (text.empty()) return std::nullopt;
    const auto lead = static_cast<unsigned char>(text.front());
    // Continuation bytes, 0xC0 and 0xC1 also get length 2 here. The next line rejects them, and
    // checks the size before the loop reads on.
    const size_t length = lead < 0x80 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    bool valid = lead < 0x80 || (lead >= 0xC2 && lead < 0xF5 && length <= text.size());
    // The mask keeps the lead byte's share of the number. For E2 82 AC it is 0x0F, and the value
    // grows from 2 to 0x82 to 0x20AC.
    char32_t character = length == 1 ? lead : lead & (0x7Fu >> length);
    for (size_t i = 1; valid && i < length; ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        valid = (byte & 0xC0) == 0x80;
        character = character << 6 | (byte & 0x3F);
    }
    // Characters with more bytes than needed aren't valid.
    constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    valid = valid && character >= kSmallest[length] && character <= 0x10FFFF && !IsSurrogate(character);

    // Empty text returns nothing too, so a caller that wants to go on after damage must check for
    // the end itself.
    text.remove_prefix(valid ? length : 1);
    return valid ? std::optional(character) : std::nullopt;
}

void AppendUtf8(std::string& to, char32_t c) {
    if (c > 0x10FFFF || IsSurrogate(c)) c = kReplacement;
    const int tails = c < 0x80 ? 0 : c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
    constexpr unsigned kLeads[] = {0, 0xC0, 0xE0, 0xF0};
    // 0x20AC has two tails: the lead is 0xE0 | 2, then come 0x82 and 0xAC.
    to += static_cast<char>(kLeads[tails] | c >> (6 * tails));
    for (int i = tails - 1; i >= 0; --i) to += static_cast<char>(0x80 | (c >> (6 * i) & 0x3F));
}

std::u32string Utf8ToUtf32(std::string_view text) {
    std::u32string result;
    while (const auto character = TakeCharacter(text)) result += *character;
    return result;
}

std::string Utf32ToUtf8(std::u32string_view text) {
    std::string result;
    for (const char32_t character : text) AppendUtf8(result, character);
    return result;
}

std::u16string Utf8ToUtf16(std::string_view text) {
    std::u16string result;
    while (const auto character = TakeCharacter(text)) {
        if (*character > 0xFFFF) {
            // 0xD7C0 is 0xD800 less 0x10000 >> 10, so 0x1F600 becomes D83D DE00.
            result += static_cast<char16_t>(0xD7C0 + (*character >> 10));
            result += static_cast<char16_t>(0xDC00 + (*character & 0x3FF));
        } else {
            result += static_cast<char16_t>(*character);
        }
    }
    return result;
}

std::string Utf16ToUtf8(std::u16string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t character = text[i];
        // A half without its partner goes to AppendUtf8 as it is, and is replaced there.
        if (IsHighSurrogate(character) && i + 1 < text.size() && IsLowSurrogate(text[i + 1])) {
            character = 0x10000 + ((character - 0xD800) << 10) + (text[++i] - 0xDC00u);
        }
        AppendUtf8(result, character);
    }
    return result;
}

std::optional<std::string> CodePageTextToUtf8(int codePage, std::string_view text) {
    const iconv_t converter = iconv_open("UTF-8", PageName(codePage).c_str());
    if (converter == reinterpret_cast<iconv_t>(-1)) return std::nullopt;

    std::string result;
    char block[1024];
    char* from = const_cast<char*>(text.data());  // iconv doesn't write to it
    size_t left = text.size();
    while (left) {
        char* to = block;
        size_t room = sizeof block;
        const bool done = iconv(converter, &from, &left, &to, &room) != static_cast<size_t>(-1);
        // A full block isn't damage: the loop goes on with an empty one. errno is read before
        // other calls can change it.
        const bool damaged = !done && errno != E2BIG;
        // What was converted before the damage must come before its replacement.
        result.append(block, to);
        if (damaged) {
            AppendUtf8(result, kReplacement);
            ++from;
            --left;
        }
    }
    iconv(converter, nullptr, nullptr, nullptr, nullptr);
    iconv_close(converter);
    return result;
}
