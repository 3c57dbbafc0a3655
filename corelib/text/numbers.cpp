#include "corelib/text/numbers.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "corelib/text/format.h"
#include "corelib/text/strings.h"

std::string FormatDecimal6(double value) { return FormatString("%f", value); }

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
    if (result.ec == std::errc::result_out_of_range || value > largest) value = largest;
    return negative ? -static_cast<int64_t>(value) : static_cast<int64_t>(value);
}

double ParseDecimal(std::string_view text) {
    text = TrimWhitespace(text);
    std::string whole, decimals;
    bool negative = false;
    bool inDecimals = false;
    for (const char c : text) {
        if (c >= 0 && c <= 32) break;
        if (c == '-') negative = true;
        if (c == '.') inDecimals = true;
        if (c < '0' || c > '9') continue;
        (inDecimals ? decimals : whole) += c;
        if (decimals.size() == 6) break;
    }
    const double value =
        static_cast<double>(ParseInt64(whole)) +
        static_cast<double>(ParseInt64(decimals)) / std::pow(10.0, static_cast<double>(decimals.size()));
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
    if (plain.starts_with('+') && !plain.starts_with("+-")) plain.erase(0, 1);
    double value = 0;
    const char* end = plain.data() + plain.size();
    const auto result = std::from_chars(plain.data(), end, value);
    if (result.ec != std::errc() || result.ptr != end || !std::isfinite(value)) return std::nullopt;
    return value;
}
