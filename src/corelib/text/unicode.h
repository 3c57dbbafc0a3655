// UTF-8 to and from the other forms of text. Inside the program every text is UTF-8.
//
// The whole-text conversions end at the first byte that isn't valid UTF-8; a character that can't exist (half a
// surrogate pair, a number beyond Unicode) becomes U+FFFD.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Removes and returns the first character. If it is damaged, removes one byte and returns nothing.
std::optional<char32_t> TakeCharacter(std::string_view& text);
void AppendUtf8(std::string& to, char32_t character);

std::u32string Utf8ToUtf32(std::string_view text);
std::string Utf32ToUtf8(std::u32string_view text);
std::u16string Utf8ToUtf16(std::string_view text);
std::string Utf16ToUtf8(std::u16string_view text);

// Converts text in a Windows code page (1251, 932, 10007 and so on). Unknown bytes become U+FFFD. Returns nothing if
// the code page is unknown.
std::optional<std::string> CodePageTextToUtf8(int codePage, std::string_view text);
