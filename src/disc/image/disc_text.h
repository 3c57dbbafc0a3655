// Converts names and labels to the forms that discs store.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Keeps only Latin capitals, digits, "_" and, if `keepsSpaces` is true, spaces. A Russian text becomes "".
std::string ToDCharacters(std::string_view text, size_t maxLength, bool keepsSpaces);

std::string ToLatin1(std::string_view text);  // replaces all other characters by "_"
std::string ToUtf16Big(std::string_view text, size_t maxBytes = std::string::npos);  // big-endian
// Shortens the title, not the extension, until the name takes at most `units` in UTF-16.
std::string FitDiscName(const std::string& name, size_t units);

// Returns UDF's compressed text: a byte with the number of bits per character, followed by the characters.
std::string ToCompressedUnicode(std::string_view text, bool is8Bit, size_t maxBytes);
// Returns the same in a field of fixed size. Its last byte contains the length. For an empty text, all bytes are 0.
std::string MakeDString(std::string_view text, size_t fieldBytes, bool is8Bit = false);
