#include "corelib/text/strings.h"

#include <algorithm>
#include <cstring>

namespace {

bool IsBlank(char c) { return c >= 1 && c <= 32; }

char Lowered(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; }

char Raised(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - ('a' - 'A')) : c; }

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

std::string_view TakeDigits(std::string_view& text) {
    const auto end = std::find_if_not(text.begin(), text.end(), IsDigit);
    const std::string_view taken = text.substr(0, static_cast<size_t>(end - text.begin()));
    text.remove_prefix(taken.size());
    return taken;
}

int Compare(size_t a, size_t b) { return a < b ? -1 : a > b; }

// The numbers may have any length.
int CompareNumbers(std::string_view a, std::string_view b) {
    const auto withoutZeros = [](std::string_view digits) {
        return digits.substr(std::min(digits.find_first_not_of('0'), digits.size()));
    };
    a = withoutZeros(a);
    b = withoutZeros(b);
    return a.size() == b.size() ? a.compare(b) : Compare(a.size(), b.size());
}

// Stray continuation bytes count as characters.
size_t CharacterLength(char lead) {
    const auto byte = static_cast<unsigned char>(lead);
    return byte < 192 ? 1 : byte < 224 ? 2 : byte < 240 ? 3 : byte < 248 ? 4 : byte < 252 ? 5 : 6;
}

std::string_view WithoutLeadingBlanks(std::string_view text) {
    const auto first = std::find_if_not(text.begin(), text.end(), IsBlank);
    return text.substr(static_cast<size_t>(first - text.begin()));
}

}  // namespace

std::string_view TrimWhitespace(std::string_view text) {
    text = WithoutLeadingBlanks(text);
    while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
    return text;
}

std::string_view TrimSpaces(std::string_view text) {
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    if (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    return text;
}

std::string ReplaceChar(std::string text, char from, char to) {
    std::replace(text.begin(), text.end(), from, to);
    return text;
}

std::string MakeLowerCase(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(), Lowered);
    return text;
}

int CompareNoCase(std::string_view a, std::string_view b) {
    const size_t shared = std::min(a.size(), b.size());
    for (size_t i = 0; i < shared; ++i) {
        const int difference = static_cast<unsigned char>(Lowered(a[i])) - static_cast<unsigned char>(Lowered(b[i]));
        if (difference) return difference;
    }
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

bool EqualNoCase(std::string_view a, std::string_view b) { return a.size() == b.size() && CompareNoCase(a, b) == 0; }

size_t FindNoCase(std::string_view text, std::string_view pattern) {
    if (pattern.empty()) return std::string_view::npos;
    const auto same = [](char a, char b) { return Lowered(a) == Lowered(b); };
    const auto found = std::search(text.begin(), text.end(), pattern.begin(), pattern.end(), same);
    return found == text.end() ? std::string_view::npos : static_cast<size_t>(found - text.begin());
}

int NaturalCompare(std::string_view a, std::string_view b) {
    while (!a.empty() && !b.empty()) {
        if (IsDigit(a.front()) && IsDigit(b.front())) {
            const std::string_view first = TakeDigits(a), second = TakeDigits(b);
            if (const int order = CompareNumbers(first, second)) return order;
            if (a.empty() && b.empty()) return Compare(first.size(), second.size());  // "x1" before "x01"
            continue;
        }
        const auto first = static_cast<signed char>(Raised(a.front()));
        const auto second = static_cast<signed char>(Raised(b.front()));
        if (first != second) return first < second ? -1 : 1;
        a.remove_prefix(1);
        b.remove_prefix(1);
    }
    return Compare(a.size(), b.size());
}

std::string_view TakeUntil(std::string_view& text, std::string_view delimiters) {
    const std::string_view taken = text.substr(0, text.find_first_of(delimiters));
    text.remove_prefix(taken.size());
    return taken;
}

std::string_view FirstLine(std::string_view text) { return TakeUntil(text, "\r\n"); }

size_t Utf8CharsToBytes(std::string_view text, size_t characters) {
    size_t at = 0;
    for (; characters && at < text.size(); --characters) at += CharacterLength(text[at]);
    return std::min(at, text.size());
}

size_t UTF8CharacterCount(std::string_view text) {
    size_t count = 0;
    for (size_t at = 0; at < text.size(); at += CharacterLength(text[at])) ++count;
    return count;
}

std::string_view CutText(std::string_view text, size_t maxBytes) {
    if (text.size() <= maxBytes) return text;
    constexpr size_t kMostInside = 5;  // continuation bytes in a character; a longer run of them is damaged text
    const size_t least = maxBytes - std::min(maxBytes, kMostInside);
    size_t end = maxBytes;
    while (end > least && (static_cast<unsigned char>(text[end]) & 0xC0) == 0x80) --end;
    return text.substr(0, end);
}

std::string EllipsizeMiddle(std::string_view text, size_t maxCharacters) {
    const size_t length = UTF8CharacterCount(text);
    if (length < maxCharacters) return std::string(text);
    if (maxCharacters <= 4) return std::string("...").substr(0, maxCharacters ? maxCharacters - 1 : 0);

    const size_t head = (maxCharacters - 4) / 2 + (maxCharacters & 1);
    const size_t tail = maxCharacters - 3 - head;
    std::string result(text.substr(0, Utf8CharsToBytes(text, head)));
    result += "...";
    result += text.substr(Utf8CharsToBytes(text, length - tail));
    return result;
}

void CopyUtf8Truncated(char* destination, std::string_view text, size_t size) {
    if (!size) return;
    text = CutText(text.substr(0, text.find('\0')), size - 1);
    std::memcpy(destination, text.data(), text.size());
    destination[text.size()] = 0;
}

LCsvReader::LCsvReader(std::string_view text) : rest_(WithoutLeadingBlanks(text)) { NextField(); }

void LCsvReader::NextField() {
    field_.clear();
    if (rest_.empty()) {
        atEnd_ = true;
        return;
    }
    if (rest_.front() == '"') {
        rest_.remove_prefix(1);
        while (true) {
            field_ += TakeUntil(rest_, "\"");
            if (!rest_.empty()) rest_.remove_prefix(1);
            if (rest_.empty() || rest_.front() != '"') break;
            field_ += '"';  // a doubled quote stands for one
            rest_.remove_prefix(1);
        }
        TakeUntil(rest_, ",");
    } else {
        field_ = TrimWhitespace(TakeUntil(rest_, ","));
    }
    if (!rest_.empty()) rest_.remove_prefix(1);
    rest_ = WithoutLeadingBlanks(rest_);
}

void AppendCsvField(std::string& line, std::string_view text) {
    if (!line.empty()) line += ',';
    line += '"';
    for (const char c : text) {
        if (c == '"') line += '"';
        line += c >= 1 && c < 32 ? ' ' : c;
    }
    line += '"';
}

std::vector<std::string> SplitArguments(std::string_view text) {
    std::vector<std::string> tokens;
    for (text = WithoutLeadingBlanks(text); !text.empty(); text = WithoutLeadingBlanks(text)) {
        std::string token;
        bool quoted = false;
        while (!text.empty()) {
            const char c = text.front();
            text.remove_prefix(1);
            if (c == '"') {
                if (quoted) break;  // the closing quote ends the token, whatever follows
                quoted = true;
            } else if (c == ' ' && !quoted) {
                break;
            } else if (c == '\\' && !text.empty() && text.front() == ' ') {
                token += ' ';
                text.remove_prefix(1);
            } else {
                token += c;
            }
        }
        if (token.empty()) break;  // an empty pair of quotes ends the list
        tokens.push_back(std::move(token));
    }
    return tokens;
}
