// The program's printf: numbers don't depend on the locale, and %U, %J and %H escape texts.
//
//   FormatString("key%d=%U", 3, "a&b")   gives   key3=a%26b
//
// Conversions: %d %i %u %x %X %o %c, %f %e %g, %s, %% and
//   %U  a text for URLs and key=value texts
//   %J  the inside of a JSON string, without its quotes
//   %H  HTML: line breaks become <br>, empty lines <p>
// Widths and precisions work for numbers ("%.2d", "%08x", "%.3f"); size letters ("%lld", "%zu") are accepted and
// not needed, since every argument knows its own type. There are no flags such as "-" or "+".
#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

// An argument of any type for the functions below.
class LFormatArg {
public:
    enum Kind : uint8_t { Integer, Double, LongDouble, Text };

    template <class T>
    requires(std::integral<T> || std::is_enum_v<T>) LFormatArg(T value)
        : kind(Integer),
          bytes(std::max(sizeof(T), sizeof(int))),
          isSigned(std::is_signed_v<T>),
          integer(static_cast<uint64_t>(value)) {}
    LFormatArg(double value) : kind(Double), real(value) {}
    LFormatArg(long double value) : kind(LongDouble), longReal(value) {}
    LFormatArg(const char* value) : kind(Text), text(value ? value : "") {}
    LFormatArg(const std::string& value) : kind(Text), text(value) {}
    LFormatArg(std::string_view value) : kind(Text), text(value) {}

    Kind kind;
    uint8_t bytes = 0;  // size of an integer; smaller ones are passed as int
    bool isSigned = false;
    union {
        uint64_t integer;
        double real;
        long double longReal;
        std::string_view text;
    };
};

void AppendFormatArgs(std::string& to, std::string_view format, std::initializer_list<LFormatArg> args);
std::string FormatArgs(std::string_view format, std::initializer_list<LFormatArg> args);

template <class... Args>
void AppendFormat(std::string& to, std::string_view format, const Args&... args) {
    AppendFormatArgs(to, format, {LFormatArg(args)...});
}

template <class... Args>
std::string FormatString(std::string_view format, const Args&... args) {
    return FormatArgs(format, {LFormatArg(args)...});
}

void AppendUrlEncoded(std::string& to, std::string_view text);  // escapes everything except letters, digits and "!-._~"
void AppendJsonEscaped(std::string& to, std::string_view text);
void AppendHtmlEscaped(std::string& to, std::string_view text);
