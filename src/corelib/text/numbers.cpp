#include "corelib/text/numbers.h"

#include <bit>
#include <charconv>
#include <cmath>
#include <limits>

#include "corelib/text/format.h"
#include "corelib/text/strings.h"

namespace {

constexpr uint64_t kMillion = 1'000'000;
constexpr std::string_view kZero = "0.000000";  // the most frequent number in projects

// Rounds exactly, and halves to even, as printf does. Only for values from 0 to 1e12.
uint64_t ToMillionths(double value) {
    const auto bits = std::bit_cast<uint64_t>(value);
    const int shift = 1075 - static_cast<int>(bits >> 52);  // the value is mantissa / 2^shift
    if (shift > 100) return 0;
    const uint64_t mantissa = (bits & ((uint64_t{1} << 52) - 1)) | uint64_t{1} << 52;
    using Wide = unsigned __int128;
    const Wide product = Wide{mantissa} * kMillion, half = Wide{1} << (shift - 1);
    const auto whole = static_cast<uint64_t>(product >> shift);
    const Wide rest = product & (2 * half - 1);
    return whole + (rest > half || (rest == half && whole % 2 == 1));
}

}  // namespace

std::string FormatDecimal6(double value) {
    std::string text;
    AppendDecimal6(text, value);
    return text;
}

void AppendDecimal6(std::string& to, double value) {
    if (value == 0 && !std::signbit(value)) {
        to += kZero;
        return;
    }
    if (!(std::abs(value) < 1e12)) {
        AppendFormat(to, "%f", value);
        return;
    }
    const uint64_t millionths = ToMillionths(std::abs(value));
    char text[32] = "-";
    char* const start = text + 1;
    char* const point = std::to_chars(start, text + sizeof text, millionths / kMillion).ptr;
    *point = '.';
    char* const end = point + 7;
    uint64_t decimals = millionths % kMillion;
    for (char* digit = end - 1; digit > point; --digit, decimals /= 10) *digit = static_cast<char>('0' + decimals % 10);
    const char* const first = std::signbit(value) ? text : start;
    to.append(first, static_cast<size_t>(end - first));
}

void AppendDecimals6(std::string& to, std::initializer_list<double> values) {
    for (const double& value : values) {
        if (&value != values.begin()) to += ", ";
        AppendDecimal6(to, value);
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
    constexpr uint64_t kLargest = std::numeric_limits<int64_t>::max();
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    if (result.ec == std::errc::result_out_of_range || value > kLargest) value = kLargest;
    return negative ? -static_cast<int64_t>(value) : static_cast<int64_t>(value);
}

int ParseInt(std::string_view text) {
    using Limits = std::numeric_limits<int>;
    return static_cast<int>(std::clamp<int64_t>(ParseInt64(text), Limits::min(), Limits::max()));
}

double ParseDecimal(std::string_view text) {
    if (text == kZero) return 0;
    constexpr double kScales[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6};
    constexpr int64_t kLargest = std::numeric_limits<int64_t>::max();
    int64_t whole = 0, decimals = 0;
    int places = 0;
    bool negative = false, inDecimals = false;
    for (const char c : TrimWhitespace(text)) {
        if (c >= 0 && c <= 32) break;
        if (c == '-') negative = true;
        if (c == '.') inDecimals = true;
        if (c < '0' || c > '9') continue;
        if (inDecimals) {
            decimals = decimals * 10 + (c - '0');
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
    if (plain.starts_with('+') && !plain.starts_with("+-")) plain.erase(0, 1);
    double value = 0;
    const char* end = plain.data() + plain.size();
    const auto result = std::from_chars(plain.data(), end, value);
    if (result.ec != std::errc() || result.ptr != end || !std::isfinite(value)) return std::nullopt;
    return value;
}
