/*
 * Converts between numbers and text. ParseInt64 and ParseDecimal are lenient: they take what they
 * can, give 0 without digits and stop at a largest value. ParseNumber wants the whole text to be
 * one finite number and otherwise returns nothing.
 */
#include "corelib/text/numbers.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "corelib/text/format.h"
#include "corelib/text/strings.h"

std::string FormatDecimal6(double value) {
    std::string text;
    AppendDecimal6(text, value);
    return text;
}

void AppendDecimal6(std::string& to, double value) {
    // Most stored numbers are whole; these cost a third.
    if (std::abs(value) < 1e15 && value == std::trunc(value) && (value != 0 || !std::signbit(value))) {
        char text[24];
        to.append(text, std::to_chars(text, text + sizeof text, static_cast<int64_t>(value)).ptr);
        to += ".000000";
    } else {
        AppendFormat(to, "%f", value);
    }
}

std::string FormatShortest(double value) {
    char text[32];
    return std::string(text, std::to_chars(text, text + sizeof text, value).ptr);
}

int64_t ParseInt64(std::string_view text) {
    text = TrimWhitespace(text);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    uint64_t value = 0;
    constexpr uint64_t largest = std::numeric_limits<int64_t>::max();
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    // On overflow from_chars leaves value at 0, hence the test of ec. With this limit the negation
    // below cannot overflow.
    if (result.ec == std::errc::result_out_of_range || value > largest) value = largest;
    return negative ? -static_cast<int64_t>(value) : static_cast<int64_t>(value);
}

double ParseDecimal(std::string_view text) {
    constexpr double kScales[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6};
    constexpr int64_t kLargest = std::numeric_limits<int64_t>::max();
    int64_t whole = 0, decimals = 0;
    int places = 0;
    bool negative = false, inDecimals = false;
    for (const char c : TrimWhitespace(text)) {
        if (c >= 0 && c <= 32) break;
        if (c == '-') negative = true;
        if (c == '.') inDecimals = true;
        // Other characters are skipped: "1,234.5" gives whole 1234, decimals 5 and places 1, so
        // 1234 + 5 / 10.
        if (c < '0' || c > '9') continue;
        if (inDecimals) {
            decimals = decimals * 10 + (c - '0');
            // Keeps places within kScales; further digits are cut off, not rounded.
            if (++places == 6) break;
        } else {
            whole = whole < kLargest / 10 ? whole * 10 + (c - '0') : kLargest;
        }
    }
    const double value = static_cast<double>(whole) + static_cast<double>(decimals) / kScales[places];
    return negative ? -value : value;
}

int HexDigitValue(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

std::optional<double> ParseNumber(std::string_view text) {
    std::string plain = ReplaceChar(std::string(TrimWhitespace(text)), ',', '.');
    // from_chars refuses a leading plus. In "+-5" it stays, so that the text fails instead of
    // giving -5.
    if (plain.starts_with('+') && !plain.starts_with("+-")) plain.erase(0, 1);
    double value = 0;
    const char* end = plain.data() + plain.size();
    const auto result = std::from_chars(plain.data(), end, value);
    // Turns down leftovers as in "12px", and "inf" and "nan", which from_chars accepts.
    if (result.ec != std::errc() || result.ptr != end || !std::isfinite(value)) return std::nullopt;
    return value;
}
