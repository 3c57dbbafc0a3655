// Names and labels as discs record them.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Latin capitals, digits and "_", and spaces if they are kept. All else is left out: a Russian text becomes "".
std::string ToDCharacters(std::string_view text, size_t maxLength, bool keepsSpaces);

std::string ToLatin1(std::string_view text);                                         // "_" for all other characters
std::string ToUtf16Big(std::string_view text, size_t maxBytes = std::string::npos);  // the high byte first
std::string FitDiscName(std::string name, size_t bytes);  // cuts the title, not the extension

// UDF's compressed text: a byte with the width of the characters, then the characters.
std::string ToCompressedUnicode(std::string_view text, bool is8Bit, size_t maxBytes);
// The same in a field of fixed size, whose last byte tells how much of it is used; all zeros for an empty text.
std::string MakeDString(std::string_view text, size_t fieldBytes, bool is8Bit = false);
