/*
 * Turns the texts of attributes into numbers, lengths, matrices and ids. The readers work on
 * views: those that take the text by reference cut off what they have read, so that calls in a row
 * walk through a list. A transformation is read in a loop that takes a name, then the numbers in
 * parentheses, and makes one matrix of both. Mistakes are never reported as such; they end in an
 * empty optional, an empty view or a neutral default, which differs between the functions.
 */
#include "svg/values.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <numbers>

#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "paint/path_data.h"

namespace {

constexpr std::string_view kSeparators = " \t\n\r,";
constexpr double kDotsPerInch = 96;
constexpr double kRadians = std::numbers::pi / 180;

struct Unit {
    std::string_view name;
    double size;  // 0 if it depends on the font
};
// Compared with the start of what follows a number, in any case of letters. 12pt are 12 * 96 / 72
// = 16 user units.
constexpr Unit kUnits[] = {{"px", 1},
                           {"pt", kDotsPerInch / 72},
                           {"pc", kDotsPerInch / 6},
                           {"in", kDotsPerInch},
                           {"cm", kDotsPerInch / 2.54},
                           {"mm", kDotsPerInch / 25.4},
                           {"q", kDotsPerInch / 101.6},
                           {"rem", 16},
                           {"em", 0},
                           {"ex", 0},
                           {"ch", 0}};

using Numbers = std::array<double, 6>;

// Reads the numbers in parentheses at the start of the text, and removes them there. Returns how many there are, or -1
// if there are no parentheses, or too many numbers.
int ParseNumberList(std::string_view& text, Numbers& numbers) {
    // Separators may stand in front of the parenthesis, as in "scale (2)".
    const size_t open = text.find_first_not_of(kSeparators), close = text.find(')');
    if (open == std::string_view::npos || text[open] != '(' || close == std::string_view::npos) return -1;
    std::string_view list = text.substr(open + 1, close - open - 1);
    text.remove_prefix(close + 1);

    size_t count = 0;
    for (double number; ScanPathNumber(list, number);) {
        // The number has been removed from the list already, so this looks at what follows it.
        // Percentages would need a size that isn't known here.
        if (count == numbers.size() || list.starts_with('%')) return -1;
        const std::string_view unit = list.substr(0, list.find_first_of(kSeparators));  // in style sheets
        numbers[count++] = number * (unit == "turn" ? 360 : unit == "rad" ? 1 / kRadians : 1);
        // Drops the letters of px, deg, turn and rad, which would otherwise stop the scan before
        // the next number. "0.25turn" has become 90 by now.
        list.remove_prefix(std::min(list.find_first_not_of("pxdegturna"), list.size()));
    }
    return static_cast<int>(count);
}

// The count must fit the name, or there is no operation; -1 from a failed list fits none. Numbers
// that weren't given must be 0, as "translate" and "rotate" read them regardless of the count.
std::optional<platform::Affine> MakeOperation(std::string_view name, const Numbers& n, int count) {
    using M = platform::Affine;
    if (name == "matrix" && count == 6) return M{n[0], n[1], n[2], n[3], n[4], n[5]};
    if ((name == "translate" && (count == 1 || count == 2)) || (name == "translate3d" && count == 3))
        return M{1, 0, 0, 1, n[0], n[1]};
    if (name == "translateX" && count == 1) return M{1, 0, 0, 1, n[0], 0};
    if (name == "translateY" && count == 1) return M{1, 0, 0, 1, 0, n[0]};
    if (name == "scaleX" && count == 1) return M{n[0], 0, 0, 1, 0, 0};
    if (name == "scaleY" && count == 1) return M{1, 0, 0, n[0], 0, 0};
    if (name == "scale" && (count == 1 || count == 2)) return M{n[0], 0, 0, count == 1 ? n[0] : n[1], 0, 0};
    if (name == "skewX" && count == 1) return M{1, 0, std::tan(n[0] * kRadians), 1, 0, 0};
    if (name == "skewY" && count == 1) return M{1, std::tan(n[0] * kRadians), 0, 1, 0, 0};
    if ((name == "rotate" || name == "rotateZ") && (count == 1 || count == 3)) {
        const double cosine = std::cos(n[0] * kRadians), sine = std::sin(n[0] * kRadians);
        // The left matrix is applied first: the centre moves to the origin, the turn follows, then
        // the way back. With "rotate(90 10 10)", (20, 10) becomes (10, 0), (0, 10) and finally
        // (10, 20).
        return M{1, 0, 0, 1, -n[1], -n[2]} * (M{cosine, sine, -sine, cosine, 0, 0} * M{1, 0, 0, 1, n[1], n[2]});
    }
    return {};
}

}  // namespace

std::optional<LSvgLength> ReadSvgLength(std::string_view& text, double fontSize) {
    text.remove_prefix(std::min(text.find_first_not_of(kSeparators), text.size()));
    const bool plus = text.starts_with('+');
    double value = 0;
    // std::from_chars doesn't accept a leading plus, so it is skipped. In "2em" the "e" isn't
    // taken for an exponent, because no digits follow it.
    const auto [end, error] = std::from_chars(text.data() + plus, text.data() + text.size(), value);
    // std::from_chars also reads "inf" and "nan", which must not get into any geometry.
    if (error != std::errc() || !std::isfinite(value)) return std::nullopt;
    text.remove_prefix(static_cast<size_t>(end - text.data()));

    if (text.empty() || kSeparators.find(text.front()) != std::string_view::npos) return LSvgLength{value};
    if (text.front() == '%') {
        text.remove_prefix(1);
        return LSvgLength{value / 100, true};
    }
    for (const Unit& unit : kUnits) {
        if (!EqualNoCase(text.substr(0, unit.name.size()), unit.name)) continue;
        text.remove_prefix(unit.name.size());
        // "ex" and "ch" count as half the font size: 2ex are 10 units at a size of 10.
        return LSvgLength{value * (unit.size > 0 ? unit.size : unit.name == "em" ? fontSize : fontSize / 2)};
    }
    return std::nullopt;
}

std::optional<LSvgLength> ParseSvgLength(std::string_view text, double fontSize) {
    // The call shortens `text`, so the next line sees only what is left over. Anything but blanks
    // there, as in "5mm 3", makes the whole value invalid.
    const auto length = ReadSvgLength(text, fontSize);
    return TrimWhitespace(text).empty() ? length : std::nullopt;
}

double ReadSvgAngle(std::string_view text) {
    double angle = 0;
    if (!ScanPathNumber(text, angle)) return 0;
    text = TrimWhitespace(text);
    // 100grad are 90 degrees. Other units count as degrees.
    return angle * (text == "turn" ? 360 : text == "rad" ? 1 / kRadians : text == "grad" ? 0.9 : 1);
}

double ReadSvgFraction(std::string_view text) {
    text = TrimWhitespace(text);
    const bool isPercent = text.ends_with('%');
    const auto number = ParseNumber(text.substr(0, text.size() - isPercent));
    return number ? std::clamp(isPercent ? *number / 100 : *number, 0.0, 1.0) : 1;
}

// `content` must have a size, as it is divided by. The space left over is shared out by `x` and
// `y`. For 100 x 50 in 200 x 200, Meet scales by 2 and moves the content down by 0.5 * 100 = 50;
// Slice scales by 4, and the space of 200 - 400 = -200 moves it 100 to the left, so that both
// sides reach over.
platform::Affine LSvgFit::Place(const platform::Rect& content, const platform::Rect& area) const {
    double wide = area.w / content.w, high = area.h / content.h;
    if (kind != Stretch) wide = high = kind == Meet ? std::min(wide, high) : std::max(wide, high);
    return {wide,
            0,
            0,
            high,
            area.x + x * (area.w - wide * content.w) - wide * content.x,
            area.y + y * (area.h - high * content.h) - high * content.y};
}

LSvgFit ReadSvgFit(std::string_view text) {
    LSvgFit fit;
    if (text.find("none") != std::string_view::npos) fit.kind = LSvgFit::Stretch;
    if (text.find("slice") != std::string_view::npos) fit.kind = LSvgFit::Slice;
    // "Mid" needs no entry, since 0.5 is the default: "xMidYMax" changes only `y`, to 1.
    for (const auto& [word, value] : {std::pair{"Min", 0.0}, {"Max", 1.0}}) {
        if (text.find("x" + std::string(word)) != std::string_view::npos) fit.x = value;
        if (text.find("Y" + std::string(word)) != std::string_view::npos) fit.y = value;
    }
    return fit;
}

platform::Rect ReadSvgViewBox(std::string_view text) {
    platform::Rect box;
    // Each scan removes its number, so the order of the operands is that of the numbers in the
    // text.
    const bool isWhole = ScanPathNumber(text, box.x) && ScanPathNumber(text, box.y) && ScanPathNumber(text, box.w) &&
                         ScanPathNumber(text, box.h) && !box.empty();
    return isWhole ? box : platform::Rect();
}

platform::Affine ParseTransform(std::string_view text) {
    platform::Affine all;
    while (true) {
        const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
        const auto start = std::find_if(text.begin(), text.end(), isLetter);
        const auto end = std::find_if(start, text.end(), [](char c) { return c == '(' || c <= ' '; });
        // Only if no letter is left are both at the end of the text; a name has at least one
        // letter, so each round shortens the text.
        if (start == end) return all;
        const std::string_view name(start, end);
        text = std::string_view(end, text.end());
        Numbers numbers = {};
        const int count = ParseNumberList(text, numbers);
        const auto operation = MakeOperation(name, numbers, count);
        // Also gives up the operations read before this one.
        if (!operation) return {};
        // The new operation goes to the left and so acts first: "translate(10) scale(2)" takes x =
        // 1 to 2 and then to 12.
        all = *operation * all;
    }
}

// The result is a view into `text` and lives no longer than that.
std::string_view ParseUrlReference(std::string_view text) {
    if (!text.starts_with("url")) return {};
    const size_t open = text.find('('), hash = text.find('#', std::min(open, text.size())), close = text.find(')');
    if (hash == std::string_view::npos || close == std::string_view::npos || close < hash) return {};
    const std::string_view id = text.substr(hash + 1, close - hash - 1);
    // Drops the closing quote of url('#id').
    return TrimSpaces(id.substr(0, id.find_first_of("'\"")));
}
