/*
 * Keeps the properties that apply to an element while the tree is walked. A style begins as a copy
 * of the parent's; ApplyAttributes then clears what isn't inherited, collects the element's
 * properties and applies them in an order that suits their dependencies. Single values go through
 * ApplyAttribute, which looks words up in the tables below and mostly keeps the inherited value if
 * it can't read one. Percentages of lengths stay as they are until Get is called, so they follow
 * the viewport of that moment.
 */
#include "svg/style.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "svg/colors.h"

namespace {

constexpr size_t kMaxDashes = 100;

template <class T>
struct Word {
    std::string_view name;
    T value;
};

constexpr Word<LSvgStyle::Length> kLengths[] = {{"x", LSvgStyle::X},         {"y", LSvgStyle::Y},
                                                {"width", LSvgStyle::Width}, {"height", LSvgStyle::Height},
                                                {"cx", LSvgStyle::Cx},       {"cy", LSvgStyle::Cy},
                                                {"r", LSvgStyle::R},         {"rx", LSvgStyle::Rx},
                                                {"ry", LSvgStyle::Ry},       {"x1", LSvgStyle::X1},
                                                {"y1", LSvgStyle::Y1},       {"x2", LSvgStyle::X2},
                                                {"y2", LSvgStyle::Y2},       {"stroke-width", LSvgStyle::StrokeWidth}};
constexpr Word<LLineStyle::Cap> kCaps[] = {
    {"butt", LLineStyle::Flat}, {"square", LLineStyle::Square}, {"round", LLineStyle::Round}};
constexpr Word<LLineStyle::Join> kJoins[] = {
    {"miter", LLineStyle::Miter}, {"bevel", LLineStyle::Bevel}, {"round", LLineStyle::RoundJoin}};
constexpr Word<LSvgStyle::Anchor> kAnchors[] = {
    {"start", LSvgStyle::Start}, {"middle", LSvgStyle::Middle}, {"end", LSvgStyle::End}};
constexpr Word<LSvgStyle::Baseline> kBaselines[] = {
    {"auto", LSvgStyle::Letters},      {"alphabetic", LSvgStyle::Letters},   {"baseline", LSvgStyle::Letters},
    {"hanging", LSvgStyle::Hanging},   {"text-before-edge", LSvgStyle::Top}, {"before-edge", LSvgStyle::Top},
    {"central", LSvgStyle::Centre},    {"middle", LSvgStyle::SmallLetters},  {"text-after-edge", LSvgStyle::Bottom},
    {"after-edge", LSvgStyle::Bottom}, {"ideographic", LSvgStyle::Bottom}};
constexpr Word<LSvgStyle::Marker> kMarkers[] = {{"marker-start", LSvgStyle::FirstCorner},
                                                {"marker-mid", LSvgStyle::OtherCorners},
                                                {"marker-end", LSvgStyle::LastCorner}};
constexpr Word<double> kFontSizes[] = {{"xx-small", 9}, {"x-small", 10}, {"small", 13},   {"medium", 16},
                                       {"large", 18},   {"x-large", 24}, {"xx-large", 32}};
constexpr Word<LBlendMode> kBlendModes[] = {{"multiply", LBlendMode::Multiply},
                                            {"screen", LBlendMode::Screen},
                                            {"overlay", LBlendMode::Overlay},
                                            {"darken", LBlendMode::Darken},
                                            {"lighten", LBlendMode::Lighten}};
constexpr Word<bool> kFontStyles[] = {{"normal", false}, {"italic", true}, {"oblique", true}};
constexpr Word<bool> kVisibility[] = {{"visible", true}, {"hidden", false}, {"collapse", false}};
constexpr Word<bool> kFillRules[] = {{"nonzero", false}, {"evenodd", true}};

// Leaves the value unchanged and returns false if the table doesn't contain the word.
template <class T, size_t count>
bool LookUp(const Word<T> (&words)[count], std::string_view name, T& value) {
    for (const auto& word : words) {
        if (word.name != name) continue;
        value = word.value;
        return true;
    }
    return false;
}

// "url(#a) red" sets the server and also red, which `hasOther` marks as the substitute. If the
// reference leads nowhere, red is the paint, and without a colour after it there is none. A text
// that is neither a server nor a colour doesn't switch the paint.
void ReadPaint(const LSvgDefinitions& definitions, std::string_view text, LSvgStyle::Paint& paint) {
    const LXmlNode* server = nullptr;
    text = TrimWhitespace(text);
    if (text.starts_with("url")) {
        server = definitions.FindElement(ParseUrlReference(text));
        // Without a closing bracket, the position is cut to the last character, so nothing is left
        // after it.
        text =
            TrimWhitespace(text.substr(std::min(text.find(')'), text.size() - 1) + 1));  // used if there is no server
        if (text.empty()) text = "none";
    }
    text = TrimWhitespace(text.substr(0, text.find("icc-color")));  // the same colour for printers
    const bool isNone = text == "none" || text == "transparent", isCurrentColor = EqualNoCase(text, "currentColor");
    const bool isColor = isNone || isCurrentColor || ParseColor(text, paint.color);
    if (!server && !isColor) return;
    paint.server = server;
    paint.on = server || !isNone;
    paint.hasOther = isColor && !isNone;
    paint.isCurrentColor = isCurrentColor;
}

std::vector<double> ReadDashes(std::string_view text, const LSvgStyle& style) {
    std::vector<double> dashes;
    while (dashes.size() < kMaxDashes) {
        const auto dash = ReadSvgLength(text, style.fontSize);
        if (!dash) break;
        // A negative dash makes the whole list invalid and the line solid, as do unreadable
        // remains and a sum of 0. Text after the limit of dashes is no mistake.
        if (dash->value < 0) return {};
        dashes.push_back(style.AlongDiagonal(*dash));
    }
    if (!TrimWhitespace(text).empty() && dashes.size() < kMaxDashes) return {};
    if (!(std::accumulate(dashes.begin(), dashes.end(), 0.0) > 0)) return {};
    // Dashes and gaps alternate, so an odd list is written twice: "5 3 1" becomes 5 3 1 5 3 1,
    // where the second 5 is a gap. MakeLine relies on the even number.
    if (dashes.size() % 2) {
        const std::vector<double> once = dashes;
        dashes.insert(dashes.end(), once.begin(), once.end());
    }
    return dashes;
}

int ReadFontWeight(std::string_view text, int current) {
    if (text == "normal") return 400;
    if (text == "bold") return 700;
    // Steps from the inherited weight: 400 becomes 700, and 700 becomes 900.
    if (text == "bolder") return current < 350 ? 400 : current < 550 ? 700 : 900;
    if (text == "lighter") return current < 550 ? 100 : current < 750 ? 400 : 700;
    const int weight = ParseInt(text);
    return weight >= 100 && weight <= 900 && weight % 100 == 0 ? weight : current;
}

double ReadFontSize(std::string_view text, double current) {
    if (double named = 0; LookUp(kFontSizes, text, named)) return named;
    if (text == "smaller" || text == "larger") return text == "larger" ? current * 1.2 : current / 1.2;
    const auto size = ParseSvgLength(text, current);
    // Percentages are fractions here: 150% of 20 is 1.5 * 20 = 30. A text that isn't a size gives
    // 0, not the current size.
    return size ? size->value * (size->percent ? current : 1) : 0;
}

// "italic bold 12px/1.5 Arial" sets everything at once. What it doesn't contain becomes normal.
void ReadFont(std::string_view text, LSvgStyle& style) {
    style.italic = false;
    style.fontWeight = 400;
    while (!text.empty()) {
        const std::string_view word = TakeUntil(text, " "), size = word.substr(0, word.find('/'));
        text = TrimWhitespace(text);
        // Tells sizes from weights: "12px" starts with a digit and ends with a letter, while "700"
        // ends with a digit. The height of the line after "/" is cut off before, and all that
        // follows the size is the font's name.
        const bool hasUnit =
            !size.empty() && std::string_view("0123456789").find(size.back()) == std::string_view::npos;
        if (hasUnit && std::string_view("0123456789.").find(size.front()) != std::string_view::npos) {
            style.fontSize = ReadFontSize(size, style.fontSize);
            style.fontFamily = text;
            return;
        }
        if (word != "normal") LookUp(kFontStyles, word, style.italic);
        style.fontWeight = ReadFontWeight(word, style.fontWeight);
    }
}

// The point that a transformation leaves in place: "10px 20px", "50% 50%" or "center".
platform::Point ReadOrigin(std::string_view text, const LSvgStyle& style) {
    const auto read = [&](double side) {
        text = TrimWhitespace(text);
        if (const auto length = ReadSvgLength(text, style.fontSize))
            return length->value * (length->percent ? side : 1);
        // A missing or unknown word means the middle, so "center" is enough for both directions,
        // and "10px" alone is 10 from the left and half of the height.
        const std::string_view word = TakeUntil(text, " ");
        return word == "left" || word == "top" ? 0 : word == "right" || word == "bottom" ? side : side / 2;
    };
    if (text.empty()) return {};
    const double x = read(style.viewport.w);
    // `read` takes its part from the front of the text, so x has to be read before this.
    return {x, read(style.viewport.h)};
}

}  // namespace

LSvgStyle::LSvgStyle() { lengths[StrokeWidth].value = 1; }

// Percentages refer to the viewport's width for horizontal lengths, to its diagonal for radii of
// circles and line widths, and to its height for the rest.
double LSvgStyle::Get(Length length) const {
    const auto [value, percent] = lengths[length];
    if (!percent) return value;
    switch (length) {
        case X:
        case Width:
        case Cx:
        case Rx:
        case X1:
        case X2: return value * viewport.w;
        case R:
        case StrokeWidth: return AlongDiagonal(lengths[length]);
        default: return value * viewport.h;
    }
}

double LSvgStyle::AlongDiagonal(LSvgLength length) const {
    // The diagonal is divided by the root of 2, so in a square 100% is its side. In a viewport of
    // 300 by 400, 10% is 0.1 * 500 / 1.414, about 35.4.
    return length.value * (length.percent ? std::hypot(viewport.w, viewport.h) / std::sqrt(2) : 1);
}

void LSvgStyle::ResetArea(LSvgLength side) {
    lengths[X] = lengths[Y] = {};
    lengths[Width] = lengths[Height] = side;
}

// Line widths are inherited, but positions and sizes belong to a single element.
void LSvgStyle::ResetLengths() {
    const LSvgLength strokeWidth = lengths[StrokeWidth];
    lengths = {};
    lengths[StrokeWidth] = strokeWidth;
}

// Leaves `isVisible_` alone, since visibility is inherited like a colour.
void LSvgStyle::ResetOpacity() {
    outerOpacity_ = opacity_ = 1;
    isDisplayed_ = true;
}

double LSvgStyle::GetOpacity() const { return isDisplayed_ && isVisible_ ? outerOpacity_ * opacity_ : 0; }

// Line styles give the length of a dash in line widths, including its caps. Drawings give it without caps.
LLineStyle LSvgStyle::MakeLine(double width, double dashUnit) const {
    LLineStyle made = line;
    if (dashes.empty() || !(width > 0)) return made;
    made.dash = LLineStyle::Custom;
    const double caps = line.cap == LLineStyle::Flat ? 0 : 1;
    for (const double dash : dashes) {
        // Even places are dashes, odd ones gaps. With round caps and a width of 2, a dash of 6 and
        // a gap of 4 become 6 / 2 + 1 = 4 and 4 / 2 - 1 = 1; the caps lengthen the dash by what
        // the gap loses.
        const bool isGap = made.customDash.size() % 2;
        made.customDash.push_back(dash * dashUnit / width + (isGap ? -caps : caps));
    }
    made.dashOffset = dashOffset * dashUnit;
    return made;
}

// Call this once for each element, on a copy of its parent's style: each call moves the opacity so
// far to the outer one, so a second call for the same element would apply it twice.
void LSvgStyle::ApplyAttributes(const LSvgDefinitions& definitions, const LXmlNode& element) {
    clipPath = mask = filter = nullptr;
    clipShape = {};
    blend = LBlendMode::Normal;
    isIsolated = false;
    keepsLineWidth = false;
    outerBaselineShift_ = baselineShift;
    // Has to come before the resets below. A group at 0.5 with a child at 0.5 gives 0.25. A group
    // that isn't displayed leaves 0 to all its descendants, whatever they set, while a hidden one
    // can have visible children.
    outerOpacity_ *= isDisplayed_ ? opacity_ : 0;  // children can't become more visible
    opacity_ = 1;
    isDisplayed_ = true;
    std::vector<std::pair<std::string, std::string_view>> given;
    definitions.VisitProperties(element, [&](std::string_view name, std::string_view value) {
        if (value == "inherit" || value == "unset") {  // the style began as a copy of the parent's
            // Earlier values of the same property must go too, or a "fill" of red would still win
            // over a later "inherit".
            std::erase_if(given, [&](const auto& earlier) { return earlier.first == name; });
        } else {
            given.emplace_back(name, value);
        }
    });
    const double outerSize = fontSize;
    for (const auto& [name, value] : given) {  // first, since other lengths depend on it
        if (name != "font" && name != "font-size") continue;
        // Each value refers to the parent's size, not to an earlier value: at 10, "2em" followed
        // by "3em" gives 30, not 60.
        fontSize = outerSize;
        ApplyAttribute(definitions, name, value);
    }
    std::string_view transform, origin;
    for (const auto& [name, value] : given) {
        if (name == "transform") {
            transform = value;
        } else if (name == "transform-origin") {
            origin = value;
        } else if (name != "font" && name != "font-size") {
            ApplyAttribute(definitions, name, value);
        }
    }
    if (!transform.empty()) {
        // Read after the loop, so that the origin counts wherever it stands among the properties.
        // The matrices apply from left to right: the fixed point moves to 0, the transformation
        // acts, the point moves back, and then the parent's transformation follows.
        const platform::Point fixed = ReadOrigin(origin, *this);
        transformation = platform::Affine{1, 0, 0, 1, -fixed.x, -fixed.y} * ParseTransform(transform) *
                         platform::Affine{1, 0, 0, 1, fixed.x, fixed.y} * transformation;
    }
    // Waits until all properties are read, since "color" may come after "fill". An inherited
    // "currentColor" also follows the child's own colour this way.
    for (Paint* paint : {&fill, &stroke}) {
        if (paint->isCurrentColor) paint->color = color;
    }
}

void LSvgStyle::SetPaint(const LSvgDefinitions& definitions, std::string_view value, Paint& paint) const {
    // Content such as that of markers can take over the paints of the line it belongs to.
    const Paint* line = value == "context-fill" ? &lineFill : value == "context-stroke" ? &lineStroke : nullptr;
    if (line) {
        paint = *line;
    } else if (value == "initial") {
        // Fills are on by default and lines are off. The address tells which one is meant, so
        // `paint` has to be a member of this style.
        paint = &paint == &fill ? Paint{.on = true} : Paint();
    } else {
        ReadPaint(definitions, value, paint);
    }
}

// True means that the name belongs here, even if the value couldn't be used, so that
// ApplyAttribute stops looking.
bool LSvgStyle::ApplyTextProperty(std::string_view name, std::string_view value) {
    if (name == "font-size") {
        fontSize = ReadFontSize(value, fontSize);
    } else if (name == "font") {
        ReadFont(value, *this);
    } else if (name == "font-family") {
        fontFamily = value;
    } else if (name == "baseline-shift") {
        constexpr double kUp = 0.5, kDown = 0.25;  // of the letters' size
        const LSvgLength shift = ParseSvgLength(value, fontSize).value_or(LSvgLength());
        // Adds to the parent's shift and not to its own, so nested shifts add up: at a size of 10,
        // "super" gives 5, and another one inside it 10.
        baselineShift = outerBaselineShift_ + (value == "super" ? kUp * fontSize
                                               : value == "sub" ? -kDown * fontSize
                                                                : shift.value * (shift.percent ? fontSize : 1));
    } else if (name == "letter-spacing") {
        letterSpacing = ParseSvgLength(value, fontSize).value_or(LSvgLength()).value;
    } else if (name == "word-spacing") {
        wordSpacing = ParseSvgLength(value, fontSize).value_or(LSvgLength()).value;
    } else if (name == "font-weight") {
        fontWeight = ReadFontWeight(value, fontWeight);
    } else if (name == "font-style") {
        LookUp(kFontStyles, value, italic);
    } else if (name == "text-decoration") {
        // Just "none" takes a line away; "underline" inside an overlined element gives both.
        const auto add = [&](bool& line, std::string_view word) {  // lines of outer elements stay
            line = value.find(word) != value.npos || (line && value != "none");
        };
        add(underline, "underline");
        add(overline, "overline");
        add(lineThrough, "line-through");
    } else if (name == "direction") {
        isRightToLeft = value == "rtl";
    } else if (name == "writing-mode") {
        isVertical = value.starts_with("tb") || value.starts_with("vertical");
    } else if (name == "text-transform") {
        letterCase = value == "uppercase" ? Upper : value == "lowercase" ? Lower : AsWritten;
    } else if (name == "text-anchor") {
        LookUp(kAnchors, value, anchor);
    } else if (name == "dominant-baseline" || name == "alignment-baseline") {
        LookUp(kBaselines, value, baseline);
    } else {
        return false;
    }
    return true;
}

bool LSvgStyle::ApplyLineProperty(std::string_view name, std::string_view value) {
    if (name == "vector-effect") {
        keepsLineWidth = value == "non-scaling-stroke";
    } else if (name == "stroke-linecap") {
        LookUp(kCaps, value, line.cap);
    } else if (name == "stroke-linejoin") {
        LookUp(kJoins, value, line.join);
    } else if (name == "stroke-miterlimit") {
        // A smaller limit than 1 is raised to 1.
        if (const auto limit = ParseNumber(value)) line.miterLimit = std::max(*limit, 1.0);
    } else if (name == "stroke-dasharray") {
        dashes = ReadDashes(value, *this);
    } else if (name == "stroke-dashoffset") {
        if (const auto offset = ParseSvgLength(value, fontSize)) dashOffset = AlongDiagonal(*offset);
    } else {
        return false;
    }
    return true;
}

void LSvgStyle::ApplyAttribute(const LSvgDefinitions& definitions, std::string_view name, std::string_view value) {
    // The names of texts and lines are tried first. Names that none of the branches knows are
    // ignored.
    if (ApplyTextProperty(name, value) || ApplyLineProperty(name, value)) return;
    if (Length length; LookUp(kLengths, name, length)) {
        if (const auto read = ParseSvgLength(value, fontSize)) lengths[length] = *read;
    } else if (name == "fill") {
        SetPaint(definitions, value, fill);
    } else if (name == "stroke") {
        SetPaint(definitions, value, stroke);
    } else if (name == "color") {
        ParseColor(value, color);
    } else if (name == "opacity") {
        opacity_ = ReadSvgFraction(value);
    } else if (name == "fill-opacity") {
        fill.opacity = ReadSvgFraction(value);
    } else if (name == "stroke-opacity") {
        stroke.opacity = ReadSvgFraction(value);
    } else if (name == "display") {
        isDisplayed_ = value != "none";
    } else if (name == "visibility") {
        LookUp(kVisibility, value, isVisible_);
    } else if (name == "fill-rule") {
        LookUp(kFillRules, value, evenOdd);
    } else if (name == "clip-rule") {
        LookUp(kFillRules, value, clipEvenOdd);
    } else if (name == "mix-blend-mode") {
        LookUp(kBlendModes, value, blend);
    } else if (name == "isolation") {
        isIsolated = value == "isolate";
    } else if (name == "paint-order") {
        // Parts that aren't named share the position after the end, so none of them comes before
        // another. "stroke" gives 0 for the line and 6 for the fill, which puts the line behind.
        // With "fill markers", markers at 5 come after the fill but before the unnamed line, which
        // is `Between`.
        const auto place = [&](std::string_view part) { return std::min(value.find(part), value.size()); };
        isStrokeBehind = place("stroke") < place("fill");
        const bool areBehindFill = place("markers") < place("fill"),
                   areBehindStroke = place("markers") < place("stroke");
        markerPlace = areBehindFill && areBehindStroke ? Behind : areBehindFill || areBehindStroke ? Between : InFront;
    } else if (Marker corner; LookUp(kMarkers, name, corner)) {
        markers[corner] = definitions.FindElement(ParseUrlReference(value));
    } else if (name == "marker") {
        markers.fill(definitions.FindElement(ParseUrlReference(value)));
    } else if (name == "filter") {
        filter = definitions.FindFilter(value);
    } else if (name == "clip-path" || name == "mask") {
        // A reference to another kind of element counts as none. A clip without "url" is a shape
        // written in the value itself; `clipShape` keeps it as text.
        const LXmlNode* found = definitions.FindElement(ParseUrlReference(value));
        const bool isMask = name == "mask";
        (isMask ? mask : clipPath) = found && found->name == (isMask ? "mask" : "clipPath") ? found : nullptr;
        if (!isMask) clipShape = value.starts_with("url") ? std::string_view() : value;
    }
}
