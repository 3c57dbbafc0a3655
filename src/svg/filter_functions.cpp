/*
 * Translates a list of filter functions, such as "blur(5px) invert(1)", into the XML text of one
 * filter element. WriteSvgFilter splits the list, and WriteStep turns each function into a filter
 * primitive, with the help of WriteTransfer and WriteShadow. The primitives keep the order of the
 * functions, as each works on the result of the one before. A function that can't be translated
 * makes the whole result empty.
 */
#include "svg/filter_functions.h"

#include <algorithm>
#include <array>

#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "svg/colors.h"
#include "svg/values.h"

namespace {

// Each letter completes an element's name, so "RGB" gives feFuncR, feFuncG and feFuncB. Channels
// that aren't listed keep their values.
std::string WriteTransfer(std::string_view channels, const std::string& attributes) {
    std::string step = "<feComponentTransfer>";
    for (const char channel : channels) step += std::string("<feFunc") + channel + " " + attributes + "/>";
    return step + "</feComponentTransfer>";
}

// "drop-shadow" has its lengths and its colour in any order.
std::string WriteShadow(std::string_view text) {
    // Horizontal offset, vertical offset and blur, in this order; those missing stay 0.
    std::array<double, 3> lengths = {};
    size_t count = 0;
    std::string color;
    while (!(text = TrimWhitespace(text)).empty()) {
        if (const auto length = count < lengths.size() ? ReadSvgLength(text, 16) : std::nullopt) {
            lengths[count++] = length->value;
        } else {
            // A colour with brackets may contain blanks, so it ends after its bracket: "rgb(0, 0,
            // 0) 2px" is cut after 12 characters, not at the first blank.
            const size_t open = text.find('('), blank = text.find(' '),
                         end = std::min(open < blank ? text.find(')') + 1 : blank, text.size());
            // Without a closing bracket `end` is 0; taking at least one character lets the loop
            // come to its end.
            color = text.substr(0, std::max<size_t>(end, 1));
            text.remove_prefix(std::max<size_t>(end, 1));
        }
    }
    LGuiColorAlpha read = {0, 0, 0};
    ParseColor(color, read);
    return FormatString("<feDropShadow dx='%g' dy='%g' stdDeviation='%g' flood-color='#%02x%02x%02x%02x'/>", lengths[0],
                        lengths[1], lengths[2], read.red, read.green, read.blue, read.alpha);
}

std::string WriteStep(std::string_view name, std::string_view argument) {
    // A copy, because the shadow and the angle are read from the whole argument later.
    std::string_view rest = argument;
    const double amount = ReadSvgLength(rest, 16).value_or(LSvgLength{1}).value;
    if (name == "blur") return FormatString("<feGaussianBlur stdDeviation='%g'/>", argument.empty() ? 0 : amount);
    if (name == "drop-shadow") return WriteShadow(argument);
    // The opposite of saturation: 0.3 leaves 0.7 of it. Amounts above 1 count as 1, or the
    // saturation would become negative.
    if (name == "grayscale")
        return FormatString("<feColorMatrix type='saturate' values='%g'/>", 1 - std::clamp(amount, 0.0, 1.0));
    if (name == "saturate") return FormatString("<feColorMatrix type='saturate' values='%g'/>", amount);
    if (name == "hue-rotate")
        return FormatString("<feColorMatrix type='hueRotate' values='%g'/>", ReadSvgAngle(argument));
    // The table gives the results for 0 and 1, so an amount of 0.25 squeezes the channel into 0.25
    // to 0.75, reversed from 0.5 on.
    if (name == "invert")
        return WriteTransfer("RGB", FormatString("type='table' tableValues='%g %g'", amount, 1 - amount));
    if (name == "opacity") return WriteTransfer("A", FormatString("type='table' tableValues='0 %g'", amount));
    if (name == "brightness") return WriteTransfer("RGB", FormatString("type='linear' slope='%g'", amount));
    // The intercept keeps medium grey in place: with an amount of 2 it is -0.5, so 0.5 stays 0.5
    // while 0.75 becomes 1.
    if (name == "contrast")
        return WriteTransfer("RGB", FormatString("type='linear' slope='%g' intercept='%g'", amount, 0.5 - amount / 2));
    return {};
}

}  // namespace

std::string WriteSvgFilter(std::string_view functions) {
    std::string steps;
    while (!(functions = TrimWhitespace(functions)).empty()) {
        const size_t open = functions.find('(');
        size_t end = open;
        // Counts brackets so that those of a colour inside "drop-shadow" don't end the function
        // early.
        for (int depth = 0; end < functions.size(); ++end) {
            depth += functions[end] == '(' ? 1 : functions[end] == ')' ? -1 : 0;
            if (depth == 0) break;
        }
        // Reached without any bracket too, as `end` is npos then.
        if (end >= functions.size()) return {};
        const std::string step =
            WriteStep(functions.substr(0, open), TrimWhitespace(functions.substr(open + 1, end - open - 1)));
        if (step.empty()) return {};
        steps += step;
        functions.remove_prefix(end + 1);
    }
    // The area is three times as wide and high as the element, which leaves room for blurs and
    // shadows. Filters would compute in linearRGB by default, but these functions are defined for
    // sRGB.
    return steps.empty()
               ? steps
               : "<filter x='-1' y='-1' width='3' height='3' color-interpolation-filters='sRGB'>" + steps + "</filter>";
}
