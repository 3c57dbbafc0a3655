// Functions for UTF-8 texts. Texts are std::string of any length; only stored records and network messages have fixed
// sizes.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// Here and in all text formats of the program, white space means the bytes 1 to 32.
std::string_view TrimWhitespace(std::string_view text);
std::string_view TrimSpaces(std::string_view text);  // removes all spaces at the end, but at most one at the start

std::string ReplaceChar(std::string text, char from, char to);
std::string MakeLowerCase(std::string text);  // only ASCII letters; use platform::lower for others
bool EqualNoCase(std::string_view a, std::string_view b);
int CompareNoCase(std::string_view a, std::string_view b);
// Npos if it isn't found, or if the pattern is empty.
size_t FindNoCase(std::string_view text, std::string_view pattern);

// Compares numbers within the texts by their value: "a2" comes before "A10". Letters other than A to Z come first,
// sorted by code. For lists that users read, platform::collate is better.
int NaturalCompare(std::string_view a, std::string_view b);

// Removes and returns the text before the first delimiter. The delimiter itself stays.
std::string_view TakeUntil(std::string_view& text, std::string_view delimiters);
std::string_view FirstLine(std::string_view text);

// Counts first bytes of characters, so it also works with damaged texts.
size_t UTF8CharacterCount(std::string_view text);
size_t Utf8CharsToBytes(std::string_view text, size_t characters);
std::string_view CutText(std::string_view text, size_t maxBytes);  // never cuts inside a character

// Removes the middle, so that the end of a file name stays readable: "Летний отп...2024.mp4".
std::string EllipsizeMiddle(std::string_view text, size_t maxCharacters);

// For records with `size` bytes, including the terminating zero. Never cuts inside a character.
void CopyUtf8Truncated(char* destination, std::string_view text, size_t size);

// Reads one line of comma-separated fields. Quoted fields may contain commas and doubled quotes. The line must outlive
// the reader.
class LCsvReader {
public:
    explicit LCsvReader(std::string_view text);

    const std::string& Field() const { return field_; }  // the current field
    bool AtEnd() const { return atEnd_; }                // true after the last field
    void NextField();

private:
    std::string_view rest_;
    std::string field_;
    bool atEnd_ = false;
};

// Adds quotes; control characters are replaced by spaces.
void AppendCsvField(std::string& line, std::string_view text);

// Splits a command line at blanks. Double quotes keep text together, and "\ " is a blank within an argument.
std::vector<std::string> SplitArguments(std::string_view commandLine);
