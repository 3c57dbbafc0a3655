#include "corelib/text/format.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

constexpr int kMaxWidth = 1000;  // more than any caller needs; keeps damaged formats from filling the memory
constexpr size_t kMaxDoubleText = 330 + kMaxWidth;
constexpr size_t kMaxLongDoubleText = 4950 + kMaxWidth;

struct Directive {
    char conversion = 0;  // 0 if the format ended inside the directive
    bool zeros = false;
    int width = 0;
    int precision = -1;
};

int ReadNumber(std::string_view& format) {
    int value = 0;
    while (!format.empty() && format.front() >= '0' && format.front() <= '9') {
        value = std::min(value * 10 + (format.front() - '0'), kMaxWidth);
        format.remove_prefix(1);
    }
    return value;
}

// `format` starts after the "%".
Directive ReadDirective(std::string_view& format) {
    Directive directive;
    directive.zeros = !format.empty() && format.front() == '0';
    directive.width = ReadNumber(format);
    if (!format.empty() && format.front() == '.') {
        format.remove_prefix(1);
        directive.precision = ReadNumber(format);
    }
    while (!format.empty() && (format.front() == 'l' || format.front() == 'L' || format.front() == 'z')) {
        format.remove_prefix(1);
    }
    if (!format.empty()) {
        directive.conversion = format.front();
        format.remove_prefix(1);
    }
    return directive;
}

// The text of a number. Before its digits there is room for everything that a directive can add.
template <size_t maxDigits>
struct NumberText {
    char buffer[kMaxWidth + 1 + maxDigits];
    char* begin = buffer + kMaxWidth + 1;
    char* end = begin;

    char* Limit() { return buffer + sizeof buffer; }
    void Fill(char c, int width) {
        while (end - begin < width) *--begin = c;
    }
    void AppendTo(std::string& to, bool negative, int width, bool zeros) {
        if (zeros) Fill('0', width - negative);
        if (negative) *--begin = '-';
        Fill(' ', width);
        to.append(begin, end);
    }
};

void AppendInteger(std::string& to, const Directive& directive, const LFormatArg& arg) {
    if (directive.conversion == 'c') {
        to += static_cast<char>(arg.integer);
        return;
    }
    const int unusedBits = 64 - 8 * arg.bytes;
    const bool asSigned = directive.conversion == 'd' || directive.conversion == 'i';
    const auto value = static_cast<int64_t>(arg.integer << unusedBits) >> unusedBits;
    const bool negative = asSigned && value < 0;
    const uint64_t magnitude = negative ? 0 - static_cast<uint64_t>(value) : arg.integer << unusedBits >> unusedBits;
    const int base = directive.conversion == 'o'                                  ? 8
                     : directive.conversion == 'x' || directive.conversion == 'X' ? 16
                                                                                  : 10;

    NumberText<24> text;
    text.end = std::to_chars(text.begin, text.Limit(), magnitude, base).ptr;
    if (directive.conversion == 'X') {
        std::transform(text.begin, text.end, text.begin,
                       [](char c) { return c >= 'a' ? static_cast<char>(c - 'a' + 'A') : c; });
    }
    text.Fill('0', directive.precision);
    text.AppendTo(to, negative, directive.width, directive.zeros && directive.precision < 0);
}

template <size_t maxDigits, class Real>
void AppendReal(std::string& to, const Directive& directive, Real value) {
    const auto style = directive.conversion == 'f'   ? std::chars_format::fixed
                       : directive.conversion == 'e' ? std::chars_format::scientific
                                                     : std::chars_format::general;
    NumberText<maxDigits> text;
    const int precision = directive.precision < 0 ? 6 : directive.precision;
    text.end = std::to_chars(text.begin, text.Limit(), value, style, precision).ptr;
    const bool negative = *text.begin == '-';
    text.begin += negative;
    text.AppendTo(to, negative, directive.width, directive.zeros && std::isfinite(value));
}

void AppendArg(std::string& to, const Directive& directive, const LFormatArg& arg) {
    switch (arg.kind) {
        case LFormatArg::Integer:
            if (std::string_view("feg").find(directive.conversion) == std::string_view::npos) {
                AppendInteger(to, directive, arg);
            } else {
                AppendReal<kMaxDoubleText>(to, directive,
                                           arg.isSigned ? static_cast<double>(static_cast<int64_t>(arg.integer))
                                                        : static_cast<double>(arg.integer));
            }
            break;
        case LFormatArg::Double: AppendReal<kMaxDoubleText>(to, directive, arg.real); break;
        case LFormatArg::LongDouble: AppendReal<kMaxLongDoubleText>(to, directive, arg.longReal); break;
        case LFormatArg::Text:
            switch (directive.conversion) {
                case 'U': AppendUrlEncoded(to, arg.text); break;
                case 'J': AppendJsonEscaped(to, arg.text); break;
                case 'H': AppendHtmlEscaped(to, arg.text); break;
                default: to += arg.text;
            }
    }
}

void AppendHex(std::string& to, std::string_view prefix, char byte) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    to += prefix;
    to += kDigits[static_cast<unsigned char>(byte) >> 4];
    to += kDigits[byte & 15];
}

bool IsPlainInUrl(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '!' || c == '-' ||
           c == '.' || c == '_' || c == '~';
}

}  // namespace

void AppendFormatArgs(std::string& to, std::string_view format, std::initializer_list<LFormatArg> args) {
    auto arg = args.begin();
    while (true) {
        const size_t percent = format.find('%');
        to += format.substr(0, percent);
        if (percent == std::string_view::npos) return;
        format.remove_prefix(percent + 1);

        const Directive directive = ReadDirective(format);
        if (directive.conversion == '%') {
            to += '%';
        } else if (directive.conversion && arg != args.end()) {
            AppendArg(to, directive, *arg++);
        }
    }
}

std::string FormatArgs(std::string_view format, std::initializer_list<LFormatArg> args) {
    size_t length = format.size();
    for (const LFormatArg& arg : args) length += arg.kind == LFormatArg::Text ? arg.text.size() : 0;
    std::string text;
    text.reserve(length);
    AppendFormatArgs(text, format, args);
    return text;
}

void AppendUrlEncoded(std::string& to, std::string_view text) {
    while (true) {
        const auto escaped = std::ranges::find_if_not(text, IsPlainInUrl);
        const auto plain = static_cast<size_t>(escaped - text.begin());
        to += text.substr(0, plain);
        if (plain == text.size()) return;
        AppendHex(to, "%", *escaped);
        text.remove_prefix(plain + 1);
    }
}

void AppendJsonEscaped(std::string& to, std::string_view text) {
    for (const char c : text) {
        switch (c) {
            case '\b': to += "\\b"; break;
            case '\t': to += "\\t"; break;
            case '\n': to += "\\n"; break;
            case '\f': to += "\\f"; break;
            case '\r': to += "\\r"; break;
            case '"': to += "\\\""; break;
            case '\\': to += "\\\\"; break;
            default:
                if (static_cast<unsigned char>(c) < 32) {
                    AppendHex(to, "\\u00", c);
                } else {
                    to += c;
                }
        }
    }
}

void AppendHtmlEscaped(std::string& to, std::string_view text) {
    char firstBreak = 0;     // the first byte of a line break that hasn't been written yet
    bool paragraph = false;  // true if an empty line follows it
    const auto writeBreak = [&] {
        if (firstBreak) to += paragraph ? "<p>" : "<br>";
        firstBreak = 0;
        paragraph = false;
    };
    for (const char c : text) {
        if (c == '\r' || c == '\n') {
            if (!firstBreak) {
                firstBreak = c;
            } else if (c == firstBreak) {  // the other byte belongs to the same break
                if (paragraph) to += "<br>";
                paragraph = true;
            }
            continue;
        }
        writeBreak();
        switch (c) {
            case '"': to += "&quot;"; break;
            case '&': to += "&amp;"; break;
            case '\'': to += "&#39;"; break;
            case '<': to += "&lt;"; break;
            case '>': to += "&gt;"; break;
            default: to += c;
        }
    }
    writeBreak();
}
