#include "svg/texts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "corelib/text/strings.h"
#include "paint/path_data.h"
#include "svg/shapes.h"

namespace {

constexpr size_t kMaxRunBytes = 4000;  // longer texts are cut, since they would take too long to place
constexpr int kLinesPerCurve = 16;
constexpr int kMaxDepth = 50;
constexpr size_t kMaxPlaces = 100;  // the longest list of positions

// Removes line breaks, and makes one space of other blanks that follow each other.
std::string NormaliseTextSpaces(std::string_view text) {
    std::string result;
    for (const char c : text) {
        if (c == '\n') continue;
        if (static_cast<unsigned char>(c) > ' ') {
            result += c;
        } else if (!result.ends_with(' ')) {
            result += ' ';
        }
    }
    return std::string(CutText(result, kMaxRunBytes));
}

std::string_view TextOf(const LXmlNode& node) {
    return node.name.empty() || node.children.empty() ? std::string_view(node.text) : node.children.front().text;
}

bool IsInstalled(const std::string& family) {
    bool isFound = false;
    platform::Font::make({.family = family}, &isFound);
    return isFound;
}

bool IsCapital(char c) { return c >= 'A' && c <= 'Z'; }

// Some programs write the name of a single font: "OpenSans-BoldItalic" for "Open Sans", or "ArialMT" for "Arial".
// Returns false if its family isn't installed.
bool ReadFontName(const std::string& name, platform::FontSpec& font) {
    std::string family = name.substr(0, name.find('-'));
    for (const std::string_view ending : {"MT", "PS"}) {
        if (family.ends_with(ending)) family.resize(family.size() - ending.size());
    }
    if (family.empty()) return false;
    const std::vector<std::string> families = platform::fontFamilies();
    const auto found = std::ranges::find_if(families, [&](std::string installed) {
        std::erase(installed, ' ');
        return EqualNoCase(installed, family);
    });
    if (found != families.end()) {
        font.family = *found;
    } else {  // another font may stand in for it
        for (size_t i = family.size() - 1; i > 0; --i) {
            if (IsCapital(family[i]) && !IsCapital(family[i - 1])) family.insert(i, 1, ' ');
        }
        if (!IsInstalled(family)) return false;
        font.family = family;
    }
    const std::string_view style = std::string_view(name).substr(std::min(name.find('-'), name.size()));
    if (FindNoCase(style, "bold") != style.npos || FindNoCase(style, "black") != style.npos) font.weight = 700;
    if (FindNoCase(style, "italic") != style.npos || FindNoCase(style, "oblique") != style.npos) font.italic = true;
    return true;
}

// Chooses the first font of a list that is installed, or else the first one.
void ReadFamily(std::string_view list, platform::FontSpec& font) {
    while (!list.empty()) {
        std::string_view name = TrimWhitespace(TakeUntil(list, ","));
        if (!list.empty()) list.remove_prefix(1);
        if (name.size() > 1 && (name.front() == '\'' || name.front() == '"')) name = name.substr(1, name.size() - 2);
        const std::string family(name);
        if (font.family.empty()) font.family = family;
        if (IsInstalled(family)) {
            font.family = family;
            return;
        }
        if (ReadFontName(family, font)) return;
    }
}

// The part of a line that is left of its position.
double WidthBefore(LSvgStyle::Anchor anchor, double width) {
    return anchor == LSvgStyle::Middle ? width / 2 : anchor == LSvgStyle::End ? width : 0;
}

// How far the letters stand below their position.
double DropOf(LSvgStyle::Baseline baseline, const platform::Font& font) {
    constexpr double kHanging = 0.8;  // of the ascent, as in browsers
    switch (baseline) {
        case LSvgStyle::Letters: return 0;
        case LSvgStyle::Hanging: return font.ascent() * kHanging;
        case LSvgStyle::Top: return font.ascent();
        case LSvgStyle::Centre: return (font.ascent() - font.descent()) / 2;
        case LSvgStyle::Bottom: return -font.descent();
        case LSvgStyle::SmallLetters: break;
    }
    LPathBuilder letter;
    letter.Append(platform::TextLayout("x", font).outline());
    return letter.GetBounds().height() / 2;
}

std::vector<platform::Point> Flatten(const LPathBuilder& path) {
    std::vector<platform::Point> points;
    for (const LPathBuilder::Element& e : path.Elements()) {
        if (e.kind == LPathBuilder::Element::Close) break;  // texts don't continue on the next figure
        if (e.kind == LPathBuilder::Element::Move && !points.empty()) break;
        if (e.kind == LPathBuilder::Element::Curve && !points.empty()) {
            const platform::Point from = points.back();
            for (int i = 1; i < kLinesPerCurve; ++i) {
                const double t = static_cast<double>(i) / kLinesPerCurve, u = 1 - t;
                const double a = u * u * u, b = 3 * u * u * t, c = 3 * u * t * t, d = t * t * t;
                points.push_back({a * from.x + b * e.control1.x + c * e.control2.x + d * e.end.x,
                                  a * from.y + b * e.control1.y + c * e.control2.y + d * e.end.y});
            }
        }
        points.push_back(e.end);
    }
    return points;
}

void CollectText(const LXmlNode& node, std::string& text) {
    if (node.name == "!--") return;
    text += node.text;
    for (const LXmlNode& child : node.children) CollectText(child, text);
}

// The distance along the path at which a text begins.
double FindStart(const LXmlNode& textPath, const LSvgStyle& style, const std::vector<platform::Point>& path) {
    std::string_view offset = GetXmlAttribute(textPath, "startOffset");
    const LSvgLength start = ReadSvgLength(offset, style.fontSize).value_or(LSvgLength());
    double length = 0;
    for (size_t i = 1; i < path.size(); ++i) length += std::hypot(path[i].x - path[i - 1].x, path[i].y - path[i - 1].y);
    std::string text;
    if (style.anchor != LSvgStyle::Start) CollectText(textPath, text);
    const double width = MeasureSvgText(std::string(TrimSpaces(NormaliseTextSpaces(text))), MakeSvgFont(style));
    return start.value * (start.percent ? length : 1) - WidthBefore(style.anchor, width);
}

}  // namespace

platform::FontSpec MakeSvgFont(const LSvgStyle& style) {
    platform::FontSpec font = {.size = style.fontSize,
                               .weight = style.fontWeight > 500 ? 700 : 400,
                               .italic = style.italic,
                               .underline = style.underline,
                               .strike = style.lineThrough};
    ReadFamily(style.fontFamily, font);
    return font;
}

double MeasureSvgText(const std::string& text, const platform::FontSpec& font) {
    double width = 0;
    for (const auto& letter : platform::TextLayout(text, platform::Font::make(font)).glyphs()) width += letter.advance;
    return width;
}

double MeasureSvgSpace(const platform::FontSpec& font) {
    return MeasureSvgText("n n", font) - MeasureSvgText("nn", font);
}

std::string CollectTextRuns(const LSvgText& text) {
    std::string all;
    for (const LSvgTextChunk& chunk : text.chunks) all += chunk.text;
    return all;
}

// The position of the next run. Each run takes one value from every list; the remaining values are for the elements
// inside.
struct LSvgTextReader::Places {
    enum List { X, Y, Dx, Dy, Rotate, ListCount };
    static constexpr std::string_view kNames[] = {"x", "y", "dx", "dy", "rotate"};

    platform::Point at;
    double rotation = 0;
    std::array<std::vector<double>, ListCount> lists;

    double Take(List name, double otherwise) {
        std::vector<double>& list = lists[name];
        if (list.empty()) return otherwise;
        const double value = list.front();
        list.erase(list.begin());
        return value;
    }
};

LSvgTextReader::LSvgTextReader(const LSvgDefinitions& definitions, AddCost addCost, Add add)
    : definitions_(definitions), addCost_(std::move(addCost)), add_(std::move(add)) {}

void LSvgTextReader::Read(const LXmlNode& element, const LSvgStyle& style) {
    Places places;
    places.at = {style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y)};
    ReadElement(element, style, places);
    FinishLine(places);
}

// `style` already includes the attributes of the element.
void LSvgTextReader::ReadElement(const LXmlNode& element, const LSvgStyle& style, Places& outer) {
    if (depth_ == kMaxDepth) return;
    ++depth_;
    Places own = outer;
    for (size_t i = 0; i < Places::ListCount; ++i) {
        std::string_view text = GetXmlAttribute(element, Places::kNames[i]);
        std::vector<double> values;
        while (values.size() < kMaxPlaces) {
            const auto value = ReadSvgLength(text, style.fontSize);
            if (!value) break;
            const double whole = i == Places::X || i == Places::Dx ? style.viewport.w : style.viewport.h;
            values.push_back(value->value * (value->percent ? whole : 1));
        }
        own.lists[i].insert(own.lists[i].begin(), values.begin(), values.end());
        if (own.lists[i].size() > kMaxPlaces) own.lists[i].resize(kMaxPlaces);
    }
    ReadContent(element, style, own);
    --depth_;
    outer.at = own.at;
    outer.lists = {};
}

void LSvgTextReader::ReadContent(const LXmlNode& element, const LSvgStyle& style, Places& places) {
    for (const LXmlNode& child : element.children) {
        if (child.name.empty() || child.name == "![CDATA[") {
            EmitTextRun(element, TextOf(child), style, places);
            continue;
        }
        if (child.name == "!--" || child.name == "title" || child.name == "desc") continue;

        LSvgStyle own = style;
        own.ApplyAttributes(definitions_, child);
        if (!own.IsDisplayed()) continue;
        const LXmlNode* target = definitions_.FindElement(GetSvgReference(child));
        if (child.name == "tref") {
            if (target && addCost_(*target) && !target->children.empty()) {
                EmitTextRun(child, TextOf(target->children.front()), own, places);
            }
        } else if (child.name == "textPath") {
            if (!target || !addCost_(*target)) continue;
            FinishLine(places);
            path_ = Flatten(ParsePathData(GetXmlAttribute(*target, "d")));
            walked_ = FindStart(child, own, path_);
            if (!path_.empty()) ReadElement(child, own, places);
            path_.clear();
        } else {
            ReadElement(child, own, places);
        }
    }
}

void LSvgTextReader::EmitTextRun(const LXmlNode& element, std::string_view raw, const LSvgStyle& style,
                                 Places& places) {
    const std::string spaced = NormaliseTextSpaces(raw);
    std::string text(TrimSpaces(spaced));
    const bool isApart = isSpaced_ || spaced.starts_with(' ');  // true if there is a blank after the previous run
    if (!spaced.empty()) isSpaced_ = spaced.ends_with(' ');
    if (text.empty() || !(style.fontSize > 0)) return;
    if (!path_.empty()) return EmitTextOnPath(element, text, style, places);

    LSvgText run = {.font = MakeSvgFont(style)};
    platform::Point& at = places.at;
    const bool needsSpace = isApart && !runs_.empty();
    if (!places.lists[Places::X].empty() || !places.lists[Places::Y].empty()) FinishLine(places);
    if (needsSpace) at.x += MeasureSvgSpace(run.font);
    at = {places.Take(Places::X, at.x) + places.Take(Places::Dx, 0),
          places.Take(Places::Y, at.y) + places.Take(Places::Dy, 0)};
    places.rotation = places.Take(Places::Rotate, places.rotation);
    const double drop = DropOf(style.baseline, platform::Font::make(run.font)) - style.baselineShift;
    while (style.IsSpaced() && !text.empty()) {
        const std::string letter = text.substr(0, std::max<size_t>(Utf8CharsToBytes(text, 1), 1));
        text.erase(0, letter.size());
        const double width = letter == " " ? MeasureSvgText("n n", run.font) - MeasureSvgText("nn", run.font)
                                           : MeasureSvgText(letter, run.font);
        run.chunks.push_back({letter, {at.x, at.y + drop}, places.rotation});
        at.x += width + style.letterSpacing;
    }
    if (!text.empty()) {
        const double width = MeasureSvgText(text, run.font);
        run.chunks.push_back({std::move(text), {at.x, at.y + drop}, places.rotation});
        at.x += width;
    }
    runs_.push_back({element, std::move(run), style});
}

// Places the runs of a line. The anchor applies to all of them together.
void LSvgTextReader::FinishLine(Places& places) {
    if (runs_.empty()) return;
    const double width = places.at.x - runs_.front().text.chunks.front().place.x;
    const double back = WidthBefore(runs_.front().style.anchor, width);
    for (Run& run : std::exchange(runs_, {})) {
        for (LSvgTextChunk& chunk : run.text.chunks) chunk.place.x -= back;
        add_(run.element, std::move(run.text), run.style);
    }
    places.at.x -= back;
}

void LSvgTextReader::EmitTextOnPath(const LXmlNode& element, const std::string& text, const LSvgStyle& style,
                                    Places& places) {
    LSvgText run = {.font = MakeSvgFont(style)};
    double dx = 0, dy = 0;
    for (std::string_view rest = text; !rest.empty();) {
        const std::string letter(rest.substr(0, Utf8CharsToBytes(rest, 1)));
        rest.remove_prefix(std::max<size_t>(letter.size(), 1));
        const double width = MeasureSvgText(letter, run.font);
        LPathPosition on;
        if (!PointAtDistance(path_, walked_ + width / 2, on)) break;
        dx += places.Take(Places::Dx, 0);
        dy += places.Take(Places::Dy, 0);
        const double along = dx - width / 2;
        const platform::Point place = {on.point.x + along * on.direction.x - dy * on.normal.x,
                                       on.point.y + along * on.direction.y - dy * on.normal.y};
        run.chunks.push_back({letter, place, on.angle});
        places.at = {on.point.x + dx, on.point.y + dy};
        walked_ += width;
    }
    if (!run.chunks.empty()) add_(element, std::move(run), style);
}
