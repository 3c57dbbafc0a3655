// Helpers for UTF-8 texts. Texts are std::string of any length; only stored and wire records have fixed sizes.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// "Blank" means the bytes 1 to 32, as everywhere in the program's text formats.
std::string_view TrimWhitespace(std::string_view text);
std::string_view TrimSpaces(std::string_view text);  // every trailing space, but at most one leading one

std::string ReplaceChar(std::string text, char from, char to);
std::string MakeLowerCase(std::string text);  // ASCII letters; platform::lower knows all of them
bool EqualNoCase(std::string_view a, std::string_view b);
int CompareNoCase(std::string_view a, std::string_view b);
size_t FindNoCase(std::string_view text, std::string_view pattern);  // npos also for an empty pattern

// Numbers within the texts count by their value: "a2" comes before "A10". Letters beyond A to Z come first, by their
// codes: what people read is better sorted with platform::collate.
int NaturalCompare(std::string_view a, std::string_view b);

// Removes and returns the text up to the first of the delimiters, which stays.
std::string_view TakeUntil(std::string_view& text, std::string_view delimiters);
std::string_view FirstLine(std::string_view text);

// Characters are counted by their lead bytes, so that damaged text has a length, too.
size_t UTF8CharacterCount(std::string_view text);
size_t Utf8CharsToBytes(std::string_view text, size_t characters);
std::string_view CutText(std::string_view text, size_t maxBytes);  // never inside a character

// Leaves out the middle, so that the end of a file name stays readable: "Летний отп...2024.mp4".
std::string EllipsizeMiddle(std::string_view text, size_t maxCharacters);

// For records with room for `size` bytes, the terminating zero included; cuts at a whole character.
void CopyUtf8Truncated(char* destination, std::string_view text, size_t size);

// Reads one line of comma-separated fields; quoted fields may hold commas and doubled quotes. The line must
// outlive its reader.
class LCsvReader {
public:
    explicit LCsvReader(std::string_view text);

    const std::string& Field() const { return field_; }  // the current one
    bool AtEnd() const { return atEnd_; }                // there is no current field any more
    void NextField();

private:
    std::string_view rest_;
    std::string field_;
    bool atEnd_ = false;
};

void AppendCsvField(std::string& line, std::string_view text);  // always quoted; control bytes become spaces

// Splits a command line: blanks separate, double quotes hold together, "\ " is a blank inside a token.
std::vector<std::string> SplitArguments(std::string_view commandLine);
