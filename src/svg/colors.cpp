#include "svg/colors.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <string>
#include <utility>

#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "paint/path_data.h"
#include "svg/values.h"

namespace {

constexpr double kRadians = std::numbers::pi / 180;

struct Keyword {
    std::string_view name;
    uint32_t rgb;
};
// clang-format off
constexpr Keyword kKeywords[] = {  // sorted by name
    {"aliceblue", 0xf0f8ff},
    {"antiquewhite", 0xfaebd7},
    {"aqua", 0x00ffff},
    {"aquamarine", 0x7fffd4},
    {"azure", 0xf0ffff},
    {"beige", 0xf5f5dc},
    {"bisque", 0xffe4c4},
    {"black", 0x000000},
    {"blanchedalmond", 0xffebcd},
    {"blue", 0x0000ff},
    {"blueviolet", 0x8a2be2},
    {"brown", 0xa52a2a},
    {"burlywood", 0xdeb887},
    {"cadetblue", 0x5f9ea0},
    {"chartreuse", 0x7fff00},
    {"chocolate", 0xd2691e},
    {"coral", 0xff7f50},
    {"cornflowerblue", 0x6495ed},
    {"cornsilk", 0xfff8dc},
    {"crimson", 0xdc143c},
    {"cyan", 0x00ffff},
    {"darkblue", 0x00008b},
    {"darkcyan", 0x008b8b},
    {"darkgoldenrod", 0xb8860b},
    {"darkgray", 0xa9a9a9},
    {"darkgreen", 0x006400},
    {"darkgrey", 0xa9a9a9},
    {"darkkhaki", 0xbdb76b},
    {"darkmagenta", 0x8b008b},
    {"darkolivegreen", 0x556b2f},
    {"darkorange", 0xff8c00},
    {"darkorchid", 0x9932cc},
    {"darkred", 0x8b0000},
    {"darksalmon", 0xe9967a},
    {"darkseagreen", 0x8fbc8f},
    {"darkslateblue", 0x483d8b},
    {"darkslategray", 0x2f4f4f},
    {"darkslategrey", 0x2f4f4f},
    {"darkturquoise", 0x00ced1},
    {"darkviolet", 0x9400d3},
    {"deeppink", 0xff1493},
    {"deepskyblue", 0x00bfff},
    {"dimgray", 0x696969},
    {"dimgrey", 0x696969},
    {"dodgerblue", 0x1e90ff},
    {"firebrick", 0xb22222},
    {"floralwhite", 0xfffaf0},
    {"forestgreen", 0x228b22},
    {"fuchsia", 0xff00ff},
    {"gainsboro", 0xdcdcdc},
    {"ghostwhite", 0xf8f8ff},
    {"gold", 0xffd700},
    {"goldenrod", 0xdaa520},
    {"gray", 0x808080},
    {"green", 0x008000},
    {"greenyellow", 0xadff2f},
    {"grey", 0x808080},
    {"honeydew", 0xf0fff0},
    {"hotpink", 0xff69b4},
    {"indianred", 0xcd5c5c},
    {"indigo", 0x4b0082},
    {"ivory", 0xfffff0},
    {"khaki", 0xf0e68c},
    {"lavender", 0xe6e6fa},
    {"lavenderblush", 0xfff0f5},
    {"lawngreen", 0x7cfc00},
    {"lemonchiffon", 0xfffacd},
    {"lightblue", 0xadd8e6},
    {"lightcoral", 0xf08080},
    {"lightcyan", 0xe0ffff},
    {"lightgoldenrodyellow", 0xfafad2},
    {"lightgray", 0xd3d3d3},
    {"lightgreen", 0x90ee90},
    {"lightgrey", 0xd3d3d3},
    {"lightpink", 0xffb6c1},
    {"lightsalmon", 0xffa07a},
    {"lightseagreen", 0x20b2aa},
    {"lightskyblue", 0x87cefa},
    {"lightslategray", 0x778899},
    {"lightslategrey", 0x778899},
    {"lightsteelblue", 0xb0c4de},
    {"lightyellow", 0xffffe0},
    {"lime", 0x00ff00},
    {"limegreen", 0x32cd32},
    {"linen", 0xfaf0e6},
    {"magenta", 0xff00ff},
    {"maroon", 0x800000},
    {"mediumaquamarine", 0x66cdaa},
    {"mediumblue", 0x0000cd},
    {"mediumorchid", 0xba55d3},
    {"mediumpurple", 0x9370db},
    {"mediumseagreen", 0x3cb371},
    {"mediumslateblue", 0x7b68ee},
    {"mediumspringgreen", 0x00fa9a},
    {"mediumturquoise", 0x48d1cc},
    {"mediumvioletred", 0xc71585},
    {"midnightblue", 0x191970},
    {"mintcream", 0xf5fffa},
    {"mistyrose", 0xffe4e1},
    {"moccasin", 0xffe4b5},
    {"navajowhite", 0xffdead},
    {"navy", 0x000080},
    {"oldlace", 0xfdf5e6},
    {"olive", 0x808000},
    {"olivedrab", 0x6b8e23},
    {"orange", 0xffa500},
    {"orangered", 0xff4500},
    {"orchid", 0xda70d6},
    {"palegoldenrod", 0xeee8aa},
    {"palegreen", 0x98fb98},
    {"paleturquoise", 0xafeeee},
    {"palevioletred", 0xdb7093},
    {"papayawhip", 0xffefd5},
    {"peachpuff", 0xffdab9},
    {"peru", 0xcd853f},
    {"pink", 0xffc0cb},
    {"plum", 0xdda0dd},
    {"powderblue", 0xb0e0e6},
    {"purple", 0x800080},
    {"rebeccapurple", 0x663399},
    {"red", 0xff0000},
    {"rosybrown", 0xbc8f8f},
    {"royalblue", 0x4169e1},
    {"saddlebrown", 0x8b4513},
    {"salmon", 0xfa8072},
    {"sandybrown", 0xf4a460},
    {"seagreen", 0x2e8b57},
    {"seashell", 0xfff5ee},
    {"sienna", 0xa0522d},
    {"silver", 0xc0c0c0},
    {"skyblue", 0x87ceeb},
    {"slateblue", 0x6a5acd},
    {"slategray", 0x708090},
    {"slategrey", 0x708090},
    {"snow", 0xfffafa},
    {"springgreen", 0x00ff7f},
    {"steelblue", 0x4682b4},
    {"tan", 0xd2b48c},
    {"teal", 0x008080},
    {"thistle", 0xd8bfd8},
    {"tomato", 0xff6347},
    {"turquoise", 0x40e0d0},
    {"violet", 0xee82ee},
    {"wheat", 0xf5deb3},
    {"white", 0xffffff},
    {"whitesmoke", 0xf5f5f5},
    {"yellow", 0xffff00},
    {"yellowgreen", 0x9acd32}};
// clang-format on
static_assert(std::ranges::is_sorted(kKeywords, {}, &Keyword::name));

LGuiColorAlpha FromRgb(uint32_t rgb) {
    return {static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb)};
}

bool ReadHex(std::string_view digits, LGuiColorAlpha& color) {
    const bool isShort = digits.size() == 3 || digits.size() == 4;
    if (!isShort && digits.size() != 6 && digits.size() != 8) return false;
    uint32_t value = 0;
    for (const char c : digits) {
        const int digit = HexDigitValue(c);
        if (digit < 0) return false;
        value = value << 4 | static_cast<uint32_t>(digit);
        if (isShort) value = value << 4 | static_cast<uint32_t>(digit);
    }
    const bool hasAlpha = digits.size() % 4 == 0;
    color = FromRgb(hasAlpha ? value >> 8 : value);
    if (hasAlpha) color.alpha = static_cast<uint8_t>(value);
    return true;
}

using Channels = std::array<double, 3>;  // red, green and blue, from 0 to 1, or those of another colour space

Channels FromHsl(double hue, double saturation, double lightness) {  // the hue is in degrees
    hue = std::fmod(hue, 360) / 30 + 12;
    lightness = std::clamp(lightness, 0.0, 1.0);
    const double reach = std::clamp(saturation, 0.0, 1.0) * std::min(lightness, 1 - lightness);
    Channels rgb;
    for (size_t i = 0; i < 3; ++i) {
        const double place = std::fmod(std::array{0, 8, 4}[i] + hue, 12);
        rgb[i] = lightness - reach * std::clamp(std::min(place - 3, 9 - place), -1.0, 1.0);
    }
    return rgb;
}

Channels FromHwb(double hue, double white, double black) {
    const double all = std::max(white + black, 1.0);
    Channels rgb = FromHsl(hue, 1, 0.5);
    for (double& channel : rgb) channel = channel * (1 - (white + black) / all) + white / all;
    return rgb;
}

Channels Multiply(const std::array<Channels, 3>& matrix, const Channels& by) {
    Channels product;
    for (size_t i = 0; i < 3; ++i) product[i] = matrix[i][0] * by[0] + matrix[i][1] * by[1] + matrix[i][2] * by[2];
    return product;
}

Channels FromLight(Channels rgb) {  // adds the gamma of screens
    for (double& channel : rgb)
        channel = channel > 0.0031308 ? 1.055 * std::pow(channel, 1 / 2.4) - 0.055 : 12.92 * channel;
    return rgb;
}

Channels FromLab(double lightness, double a, double b) {
    const double y = (lightness + 16) / 116;
    const auto cube = [](double f) { return f > 6.0 / 29 ? f * f * f : (f - 4.0 / 29) * 108 / 841; };
    return FromLight(
        Multiply({{{3.134136, -1.617386, -0.490662}, {-0.978796, 1.916255, 0.033443}, {0.071955, -0.228977, 1.405386}}},
                 {0.96422 * cube(y + a / 500), cube(y), 0.82521 * cube(y - b / 200)}));
}

Channels FromOklab(double lightness, double a, double b) {
    Channels lms =
        Multiply({{{1, 0.396338, 0.215804}, {1, -0.105561, -0.063854}, {1, -0.089484, -1.291486}}}, {lightness, a, b});
    for (double& channel : lms) channel *= channel * channel;
    return FromLight(Multiply(
        {{{4.076742, -3.307712, 0.230970}, {-1.268438, 2.609757, -0.341319}, {-0.004196, -0.703419, 1.707615}}}, lms));
}

// What 100 % of each channel are, and the factor for other numbers.
struct ColorSpace {
    std::string_view name;
    Channels (*convert)(double, double, double);
    Channels whole, unit = {1, 1, 1};
};
Channels KeepChannels(double red, double green, double blue) { return {red, green, blue}; }
template <Channels (*convert)(double, double, double)>
Channels FromPolar(double lightness, double chroma, double hue) {
    return convert(lightness, chroma * std::cos(hue * kRadians), chroma * std::sin(hue * kRadians));
}
constexpr ColorSpace kSpaces[] = {{"rgb", KeepChannels, {1, 1, 1}, {1 / 255.0, 1 / 255.0, 1 / 255.0}},
                                  {"hsl", FromHsl, {360, 1, 1}, {1, 0.01, 0.01}},
                                  {"hwb", FromHwb, {360, 1, 1}, {1, 0.01, 0.01}},
                                  {"lab", FromLab, {100, 125, 125}},
                                  {"lch", FromPolar<FromLab>, {100, 150, 360}},
                                  {"oklab", FromOklab, {1, 0.4, 0.4}},
                                  {"oklch", FromPolar<FromOklab>, {1, 0.4, 360}},
                                  {"color", KeepChannels, {1, 1, 1}}};

// The opacity may follow the channels, as a fraction or percentage.
bool ReadChannels(std::string_view list, const ColorSpace& space, LGuiColorAlpha& color) {
    constexpr std::pair<std::string_view, double> kAngles[] = {
        {"deg", 1}, {"grad", 0.9}, {"rad", 1 / kRadians}, {"turn", 360}};
    Channels channels = {};
    for (size_t i = 0; i < 3; ++i) {
        double& channel = channels[i];
        list = TrimWhitespace(list);
        if (list.starts_with("none")) {
            list.remove_prefix(4);
            continue;
        }
        if (!ScanPathNumber(list, channel)) return false;
        const bool isPercent = list.starts_with('%');
        if (isPercent) list.remove_prefix(1);
        channel *= isPercent ? space.whole[i] / 100 : space.unit[i];
        for (const auto& [name, degrees] : kAngles) {
            if (!list.starts_with(name)) continue;
            list.remove_prefix(name.size());
            channel *= degrees;
            break;
        }
    }
    uint32_t rgb = 0;
    for (const double channel : space.convert(channels[0], channels[1], channels[2])) {
        const double value = std::clamp(channel, 0.0, 1.0) * 255;
        rgb = rgb << 8 | static_cast<uint32_t>(space.convert == KeepChannels ? value + 1e-6 : value + 0.5);
    }
    color = FromRgb(rgb);
    list = list.substr(0, list.find(')'));
    list.remove_prefix(std::min(list.find_first_not_of(" ,/"), list.size()));
    color.alpha = static_cast<uint8_t>(ReadSvgFraction(list) * 255 + 0.5);
    return true;
}

// Removes and returns the text before the next comma that isn't inside parentheses.
std::string_view TakeArgument(std::string_view& list) {
    int depth = 0;
    size_t end = 0;
    for (; end < list.size() && (depth > 0 || list[end] != ','); ++end) {
        depth += list[end] == '(' ? 1 : list[end] == ')' ? -1 : 0;
    }
    const std::string_view argument = TrimWhitespace(list.substr(0, end));
    list.remove_prefix(std::min(end + 1, list.size()));
    return argument;
}

// `list`: the two colours, each of which may have its share at the end.
void MixColors(std::string_view list, LGuiColorAlpha& color) {
    LGuiColorAlpha colors[2];
    double shares[2] = {-1, -1};
    for (int i = 0; i < 2; ++i) {
        std::string_view text = TakeArgument(list);
        if (text.ends_with('%')) {
            const size_t share = text.find_last_of(" )") + 1;
            shares[i] = ReadSvgFraction(text.substr(share));
            text = text.substr(0, share);
        }
        ParseColor(text, colors[i]);
    }
    const double first = shares[0] >= 0 ? shares[0] : shares[1] >= 0 ? 1 - shares[1] : 0.5;
    const auto mix = [&](uint8_t a, uint8_t b) { return static_cast<uint8_t>(a * first + b * (1 - first) + 0.5); };
    color = {mix(colors[0].red, colors[1].red), mix(colors[0].green, colors[1].green),
             mix(colors[0].blue, colors[1].blue), mix(colors[0].alpha, colors[1].alpha)};
}

}  // namespace

bool ParseColor(std::string_view text, LGuiColorAlpha& color) {
    const std::string name = MakeLowerCase(std::string(TrimWhitespace(text)));
    constexpr size_t kMaxMixtureBytes = 1000;  // mixtures can contain others
    if (name.starts_with("color-mix(") && name.size() < kMaxMixtureBytes) {
        std::string_view list = std::string_view(name).substr(name.find('(') + 1, name.rfind(')') - name.find('(') - 1);
        TakeArgument(list);  // the colour space
        MixColors(list, color);
        return true;
    }
    if (name.starts_with("light-dark(") && name.size() < kMaxMixtureBytes) {
        std::string_view list = std::string_view(name).substr(name.find('(') + 1);
        return ParseColor(TakeArgument(list), color);
    }
    if (name.starts_with('#')) return ReadHex(std::string_view(name).substr(1), color);
    if (const size_t open = name.find('('); open != std::string::npos) {
        std::string_view space = std::string_view(name).substr(0, open), list = std::string_view(name).substr(open + 1);
        if (space == "rgba" || space == "hsla") space.remove_suffix(1);
        // Programs that write stronger colours than those of screens write a plain colour before them.
        if (space == "color" && TakeUntil(list, " ") != "srgb") return false;
        const auto* found = std::ranges::find(kSpaces, space, &ColorSpace::name);
        return found != std::end(kSpaces) && ReadChannels(list, *found, color);
    }
    const auto* keyword = std::ranges::lower_bound(kKeywords, name, {}, &Keyword::name);
    if (keyword == std::end(kKeywords) || keyword->name != name) return false;
    color = FromRgb(keyword->rgb);
    return true;
}
