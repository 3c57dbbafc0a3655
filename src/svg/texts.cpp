/*
 * Turns a text element with its nested elements into texts that have a font and chunks with
 * places, and hands them to a callback. Reading comes first: it splits the content into letters,
 * each with the index of its run (element, style and font) and perhaps of a path, and notes the
 * places that the file gives. Placing comes second, since anchors, pairs of letters and
 * `textLength` depend on letters that follow. It walks over the letters with a current position,
 * joins those that the font places anyway into pieces, and shifts finished lines by their anchor.
 * The pieces are then grouped into texts, which share one bounding box.
 */
#include "svg/texts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"
#include "paint/path_data.h"
#include "platform/text_parts.h"
#include "svg/shapes.h"

namespace {

constexpr size_t kMaxLetters = 10'000;  // longer texts are cut, since they would take too long to place
constexpr double kSamePlace = 0.05;     // in sizes of the letters
constexpr int kLinesPerCurve = 16;
// Ends the recursion of `ReadElement`; what is nested deeper is left out.
constexpr int kMaxDepth = 50;
// The left-to-right mark, which is invisible but counts as a letter with that direction.
constexpr const char* kLeftToRight = "\u200E";

// Plain text has no name and holds its text itself. A named node, such as CDATA, may hold it in
// its first child.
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
    // Without a hyphen, `find` returns `npos`, and the whole name is the family.
    std::string family = name.substr(0, name.find('-'));
    // Both endings are tried in this order, so "TimesNewRomanPSMT" loses "MT", then "PS", and
    // matches "Times New Roman" once the blanks of that are removed.
    for (const std::string_view ending : {"MT", "PS"}) {
        if (family.ends_with(ending)) family.resize(family.size() - ending.size());
    }
    // Also keeps `size() - 1` below from wrapping around.
    if (family.empty()) return false;
    const std::vector<std::string> families = platform::fontFamilies();
    const auto found = std::ranges::find_if(families, [&](std::string installed) {
        std::erase(installed, ' ');
        return EqualNoCase(installed, family);
    });
    if (found != families.end()) {
        font.family = *found;
    } else {  // another font may stand in for it
        // Runs backwards, so that a blank put in doesn't move the positions still to be checked:
        // "OpenSans" gets one at 4 and becomes "Open Sans". A row of capitals stays together.
        for (size_t i = family.size() - 1; i > 0; --i) {
            if (IsCapital(family[i]) && !IsCapital(family[i - 1])) family.insert(i, 1, ' ');
        }
        if (!IsInstalled(family)) return false;
        font.family = family;
    }
    // `min` turns a missing hyphen into an empty style, where `substr` would throw for `npos`.
    const std::string_view style = std::string_view(name).substr(std::min(name.find('-'), name.size()));
    // The name can only add boldness or a slant; what the style asked for stays.
    if (FindNoCase(style, "bold") != style.npos || FindNoCase(style, "black") != style.npos) font.weight = 700;
    if (FindNoCase(style, "italic") != style.npos || FindNoCase(style, "oblique") != style.npos) font.italic = true;
    return true;
}

// Chooses the first font of a list that is installed, or else the first one.
void ReadFamily(std::string_view list, platform::FontSpec& font) {
    while (!list.empty()) {
        std::string_view name = TrimWhitespace(TakeUntil(list, ","));
        if (!list.empty()) list.remove_prefix(1);
        // The size is checked first, because a lone quote would make `size() - 2` wrap around.
        if (name.size() > 1 && (name.front() == '\'' || name.front() == '"')) name = name.substr(1, name.size() - 2);
        const std::string family(name);
        // Kept as the fallback if the loop finds no installed font.
        if (font.family.empty()) font.family = family;
        if (IsInstalled(family)) {
            font.family = family;
            return;
        }
        // Tried only after the plain name, and may change the weight and slant as well as the
        // family.
        if (ReadFontName(family, font)) return;
    }
}

// The part of a line that is left of its position.
double WidthBefore(const LSvgStyle& style, double width) {
    if (style.anchor == LSvgStyle::Middle) return width / 2;
    // Right-to-left text starts at its right side, so its start has the whole width on the left,
    // as the end of left-to-right text does.
    return (style.anchor == LSvgStyle::End) != style.isRightToLeft ? width : 0;
}

// How far the letters stand below their position.
double DropOf(LSvgStyle::Baseline baseline, const platform::Font& font) {
    // Positive results move the letters down, as y grows downwards. With an ascent of 10 and a
    // descent of 2, `Centre` gives 4: the letters then reach from 6 above the position to 6 below
    // it.
    constexpr double kHanging = 0.8;  // of the ascent, as in browsers
    switch (baseline) {
        case LSvgStyle::Letters: return 0;
        case LSvgStyle::Hanging: return font.ascent() * kHanging;
        case LSvgStyle::Top: return font.ascent();
        case LSvgStyle::Centre: return (font.ascent() - font.descent()) / 2;
        case LSvgStyle::Bottom: return -font.descent();
        case LSvgStyle::SmallLetters: break;
    }
    // Half the height of the outline of an "x", measured since the font is only asked for its
    // ascent and descent.
    LPathBuilder letter;
    letter.Append(platform::TextLayout("x", font).outline());
    return letter.GetBounds().height() / 2;
}

using Points = std::vector<platform::Point>;

std::vector<Points> Flatten(const LPathBuilder& path) {  // one for each figure
    std::vector<Points> figures;
    for (const LPathBuilder::Element& e : path.Elements()) {
        // A path that doesn't begin with a move still gets a figure to put its points in.
        if (e.kind == LPathBuilder::Element::Move || figures.empty()) figures.emplace_back();
        Points& points = figures.back();
        if (e.kind == LPathBuilder::Element::Close) {
            // Repeats the first point, so that the closing side counts in the length and can carry
            // letters.
            points.push_back(points.front());
            continue;
        }
        if (e.kind == LPathBuilder::Element::Curve && !points.empty()) {
            const platform::Point from = points.back();
            // Stops one short, since the exact end is added below, as for straight lines. The four
            // weights are those of a cubic Bézier curve: halfway, at i = 8, they are 1/8, 3/8, 3/8
            // and 1/8.
            for (int i = 1; i < kLinesPerCurve; ++i) {
                const double t = static_cast<double>(i) / kLinesPerCurve, u = 1 - t;
                const double a = u * u * u, b = 3 * u * u * t, c = 3 * u * t * t, d = t * t * t;
                points.push_back({a * from.x + b * e.control1.x + c * e.control2.x + d * e.end.x,
                                  a * from.y + b * e.control1.y + c * e.control2.y + d * e.end.y});
            }
        }
        points.push_back(e.end);
    }
    return figures;
}

double MeasureLine(const Points& points) {
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i) {
        const platform::Point way = points[i] - points[i - 1];
        length += std::hypot(way.x, way.y);
    }
    return length;
}

// Texts continue on the next figure.
bool FindPlace(const std::vector<Points>& figures, double distance, LPathPosition& place) {
    // What remains of the distance is measured from the start of the next figure: with figures of
    // 100 and 50, a distance of 120 is 20 into the second. `place` counts only if the result is
    // true.
    for (const Points& points : figures) {
        if (PointAtDistance(points, distance, place)) return true;
        distance -= MeasureLine(points);
    }
    return false;
}

bool IsSquare(std::string_view letter) {  // as in Chinese, Japanese and Korean
    constexpr char32_t first = 0x2E80;
    // A letter that can't be decoded counts as 0, and so isn't square. There is no upper limit, so
    // emoji are square too.
    return TakeCharacter(letter).value_or(0) >= first;
}

// In UTF-8, these first bytes stand for U+0300 to U+037F, where the combining accents are.
bool IsAccent(std::string_view letter) { return letter.starts_with("\xCC") || letter.starts_with("\xCD"); }

}  // namespace

// Only two weights are used: 500 is still regular, 600 is already bold. The family is read last,
// because a name such as "Arial-BoldMT" may override the weight set here.
platform::FontSpec MakeSvgFont(const LSvgStyle& style) {
    platform::FontSpec font = {.size = style.fontSize,
                               .weight = style.fontWeight > 500 ? 700 : 400,
                               .italic = style.italic,
                               .underline = style.underline,
                               .strike = style.lineThrough};
    ReadFamily(style.fontFamily, font);
    return font;
}

// Adds up the advances, not the extent of the outlines, so the room that the font leaves beside
// the letters counts.
double MeasureSvgText(const std::string& text, const platform::FontSpec& font) {
    double width = 0;
    for (const auto& letter : platform::TextLayout(text, platform::Font::make(font)).glyphs()) width += letter.advance;
    return width;
}

double MeasureSvgSpace(const platform::FontSpec& font) {
    // The blank is measured between two letters: if "n n" is 28 wide and "nn" is 22, it is 6.
    return MeasureSvgText("n n", font) - MeasureSvgText("nn", font);
}

// Joins the chunks without separators. Blanks that were cut off while placing don't come back, and
// a direction mark put in front of a word stays.
std::string CollectTextRuns(const LSvgText& text) {
    std::string all;
    for (const LSvgTextChunk& chunk : text.chunks) all += chunk.text;
    return all;
}

// Letters with the same element and style. Others refer to it by index, which stays valid while
// `runs_` grows. It keeps a reference to the element, so the node must outlive it.
struct LSvgTextReader::Run {
    const LXmlNode& element;
    LSvgStyle style;
    platform::FontSpec font;
    double space;  // the width of one
    double drop;   // how far the letters stand below their position
};

struct LSvgTextReader::Letter {
    enum List { X, Y, Dx, Dy, Rotate, ListCount };  // where the file places it

    std::string text;  // with its accents
    size_t run;
    int path = -1;  // the index of the one that it follows
    // Empty if the file says nothing. For `X` and `Y` that differs from 0, since a given place
    // starts a new line.
    std::array<std::optional<double>, ListCount> given = {};
    // The factor applies to the letter alone, not to the gap.
    double stretch = 1, gap = 0;  // `gap` follows it
    bool isUpright = false;       // in a vertical line

    double Get(List list) const { return given[list].value_or(0); }
};

struct LSvgTextReader::Path {
    std::vector<Points> figures;
    // The distance along the figures, in user units, at which the text is anchored.
    double start;
};

// Letters that stand where the font puts them.
struct LSvgTextReader::Piece {
    size_t run;
    LSvgTextChunk chunk;
    // True while plain letters may still be appended. `FinishPiece` clears it, and so knows which
    // pieces it has yet to finish.
    bool canGrow;
};

LSvgTextReader::LSvgTextReader(const LSvgDefinitions& definitions, AddCost addCost, Add add)
    : definitions_(definitions), addCost_(std::move(addCost)), add_(std::move(add)) {}
// Stands below the nested types, since destroying containers of them needs their definitions.
LSvgTextReader::~LSvgTextReader() = default;

void LSvgTextReader::Read(const LXmlNode& element, const LSvgStyle& style) {
    keepsSpaces_ = false;
    std::vector<const LXmlNode*> owners = definitions_.ListParents(element);
    owners.push_back(&element);
    // The last rule read wins, and the element itself comes last.
    for (const LXmlNode* owner : owners) ReadSpaceRule(*owner);
    ReadElement(element, style);
    // Must happen before placing, or the blank would count in the width and shift centred and
    // right-aligned lines.
    if (!letters_.empty() && letters_.back().text == " " && !keepsSpaces_) letters_.pop_back();
    if (style.isVertical) {
        TurnPlaces();
        // The same swap as in `TurnPlaces`: (30, 100) becomes (100, -30), which the quarter turn
        // brings back to (30, 100).
        PlaceLetters({style.Get(LSvgStyle::Y), -style.Get(LSvgStyle::X)});
    } else {
        PlaceLetters({style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y)});
    }
    // Taken over all texts before the loop moves them away, so each part gets the box of the whole
    // text.
    const platform::Bounds box = GetBox();
    for (auto& [run, text] : texts_) {
        text.box = box;
        text.hasOverline = runs_[run].style.overline;
        add_(runs_[run].element, std::move(text), runs_[run].style);
    }
}

// Vertical lines are placed as level ones, and then turned.
void LSvgTextReader::TurnPlaces() {
    for (Letter& letter : letters_) {
        for (const auto& [x, y] : {std::pair{Letter::X, Letter::Y}, {Letter::Dx, Letter::Dy}}) {
            std::swap(letter.given[x], letter.given[y]);
            // After the swap, this is the former x. The quarter turn maps (x, y) to (-y, x), so
            // its sign has to change beforehand.
            if (letter.given[y]) *letter.given[y] *= -1;
        }
    }
    for (Run& run : runs_) run.style.transformation = platform::Affine{0, 1, -1, 0, 0, 0} * run.style.transformation;
}

platform::Bounds LSvgTextReader::GetBox() const {
    LPathBuilder corners;
    for (const auto& [run, text] : texts_) {
        const platform::Font font = platform::Font::make(text.font);
        for (const LSvgTextChunk& chunk : text.chunks) {
            const double angle = chunk.rotation * std::numbers::pi / 180, cosine = std::cos(angle),
                         sine = std::sin(angle);
            LPathBuilder line;
            // The box is built around the start of the baseline at the origin, and only then
            // turned and moved, so the corners of turned letters are covered too.
            line.AddRect(0, -font.ascent(), MeasureSvgText(chunk.text, text.font) * chunk.stretch,
                         font.ascent() + font.descent());
            line.Transform({cosine, sine, -sine, cosine, chunk.place.x, chunk.place.y});
            corners.Append(line);
        }
    }
    return corners.GetBounds();
}

void LSvgTextReader::ReadSpaceRule(const LXmlNode& element) {
    // An element without a rule leaves the inherited value alone. The property is visited after
    // the attribute and overrides it.
    if (const std::string_view rule = GetXmlAttribute(element, "xml-space"); !rule.empty())
        keepsSpaces_ = rule == "preserve";
    definitions_.VisitProperties(element, [&](std::string_view name, std::string_view value) {
        // "pre" and "pre-wrap" keep blanks, while "pre-line" joins them.
        if (name == "white-space") keepsSpaces_ = value.starts_with("pre") && value != "pre-line";
    });
}

// `style` already includes the attributes of the element.
void LSvgTextReader::ReadElement(const LXmlNode& element, const LSvgStyle& style) {
    if (depth_ == kMaxDepth) return;
    ++depth_;
    const bool keptSpaces = keepsSpaces_;
    ReadSpaceRule(element);
    // Letters from here on belong to this element or to those inside it, which `ReadPlaces` relies
    // on.
    const size_t first = letters_.size();
    for (const LXmlNode& child : element.children) {
        if (child.name.empty() || child.name == "![CDATA[") {
            AddLetters(element, TextOf(child), style);
            continue;
        }
        if (child.name == "!--" || child.name == "title" || child.name == "desc") continue;

        LSvgStyle own = style;
        own.ApplyAttributes(definitions_, child);
        // This doesn't ask for `IsVisible`: letters with hidden visibility are still read and take
        // up room.
        if (!own.IsDisplayed()) continue;
        const LXmlNode* target = definitions_.FindElement(GetSvgReference(child));
        if (child.name == "tref") {
            // `addCost_` is asked before the target is used, and can refuse it.
            if (target && addCost_(*target) && !target->children.empty()) {
                AddLetters(child, TextOf(target->children.front()), own);
            }
        } else if (child.name == "textPath") {
            // A path inside the text of another path is skipped, as `path_` holds only one.
            if (target && path_ < 0 && addCost_(*target)) ReadPath(child, *target, own);
        } else if (child.name == "tspan" || child.name == "a") {
            ReadElement(child, own);
        }
    }
    // Runs after the children, so that their places are already set and win over those of this
    // element. A `textPath` doesn't get places from its own attributes.
    if (element.name != "textPath") ReadPlaces(element, style, first);
    keepsSpaces_ = keptSpaces;
    --depth_;
}

void LSvgTextReader::ReadPath(const LXmlNode& element, const LXmlNode& target, const LSvgStyle& style) {
    LPathBuilder line = ParsePathData(GetXmlAttribute(target, "d"));
    line.Transform(ParseTransform(GetXmlAttribute(target, "transform")));
    Path path = {Flatten(line), 0};
    if (path.figures.empty()) return;
    double length = 0;
    for (const Points& points : path.figures) length += MeasureLine(points);
    const LSvgLength start =
        ParseSvgLength(GetXmlAttribute(element, "startOffset"), style.fontSize).value_or(LSvgLength());
    // A percentage is a fraction of the length of all figures together: 50 % of 200 is 100.
    path.start = start.value * (start.percent ? length : 1);
    // While this is set, `AddLetters` marks its letters with the path. It is set back to -1 below,
    // so that text after the element stands on a normal line.
    path_ = static_cast<int>(paths_.size());
    paths_.push_back(std::move(path));
    ReadElement(element, style);
    path_ = -1;
}

// Breaks are blanks, and blanks that follow each other count as one.
void LSvgTextReader::AddLetters(const LXmlNode& element, std::string_view text, const LSvgStyle& style) {
    // Written this way to reject NaN as well.
    if (!(style.fontSize > 0)) return;
    // An index that isn't in use yet. The run is only made for the first letter that is kept, so
    // blanks that are dropped cost no search for a font.
    size_t run = runs_.size();
    const std::string changed = style.letterCase == LSvgStyle::Upper   ? platform::upper(text)
                                : style.letterCase == LSvgStyle::Lower ? platform::lower(text)
                                                                       : std::string();
    // The view now points into `changed`, which has to live until the loop ends.
    if (!changed.empty()) text = changed;
    while (!text.empty() && letters_.size() < kMaxLetters) {
        // Takes at least one byte, so the loop moves on even if no whole character is found.
        std::string letter(text.substr(0, std::max<size_t>(Utf8CharsToBytes(text, 1), 1)));
        text.remove_prefix(letter.size());
        // Tabs, breaks and other control characters become blanks. Without the cast, bytes above
        // 127 could be negative and would be caught too.
        if (static_cast<unsigned char>(letter[0]) <= ' ') letter = " ";
        const bool isFirst = letters_.empty() || letters_.back().path != path_;
        // The letter before may come from another element, so "a <tspan> b</tspan>" has only one
        // blank.
        if (letter == " " && !keepsSpaces_ && (isFirst || letters_.back().text == " ")) continue;
        if (!isFirst && IsAccent(letter)) {
            // An accent shares the place of its letter and takes no value from the lists of
            // positions.
            letters_.back().text += letter;
            continue;
        }
        if (run == runs_.size()) {
            const platform::FontSpec font = MakeSvgFont(style);
            // Vertical lines are centred on their position unless another baseline is asked for.
            const bool isCentred = style.isVertical && style.baseline == LSvgStyle::Letters;
            const LSvgStyle::Baseline baseline = isCentred ? LSvgStyle::Centre : style.baseline;
            // The shift goes upwards and the drop downwards, hence the minus.
            runs_.push_back({element, style, font, MeasureSvgSpace(font),
                             DropOf(baseline, platform::Font::make(font)) - style.baselineShift});
        }
        // Letters that are placed one by one would stand from left to right.
        const bool isBlankAfter = letter == " " && !isFirst;
        const bool isRightToLeft = platform::isRightToLeft(isBlankAfter ? letters_.back().text : letter);
        // Spacing too small to see is left out, so that the gap stays 0 and the letters can share
        // a piece. At size 16, the limit is 0.64.
        const double spacing = (style.IsSpaced() ? style.letterSpacing : 0) + (letter == " " ? style.wordSpacing : 0);
        const double gap = isRightToLeft ? 0 : spacing;
        const bool isUpright = style.isVertical && IsSquare(letter);
        letters_.push_back({.text = std::move(letter), .run = run, .path = path_, .gap = gap, .isUpright = isUpright});
    }
}

// Elements inside have read their own places already, and keep them.
void LSvgTextReader::ReadPlaces(const LXmlNode& element, const LSvgStyle& style, size_t first) {
    // In the order of `Letter::List`, whose values are the indices.
    constexpr std::string_view names[] = {"x", "y", "dx", "dy", "rotate"};
    for (size_t list = 0; list < Letter::ListCount; ++list) {
        std::string_view text = GetXmlAttribute(element, names[list]);
        const double whole = list == Letter::X || list == Letter::Dx ? style.viewport.w : style.viewport.h;
        std::optional<double> last;
        for (size_t i = first; i < letters_.size(); ++i) {
            const auto length = ReadSvgLength(text, style.fontSize);
            if (length) last = length->value * (length->percent ? whole : 1);
            if (!length && (list != Letter::Rotate || !last)) break;  // the last angle is for all that follow
            // A value is used up even if the letter has its own: with "0 10 20" and a second
            // letter already at 50, the places are 0, 50 and 20. For "rotate", "10 20" over four
            // letters gives 10, 20, 20 and 20.
            if (!letters_[i].given[list]) letters_[i].given[list] = last;
        }
    }
    const auto wanted = ParseSvgLength(GetXmlAttribute(element, "textLength"), style.fontSize);
    // The last check also keeps the count of gaps below from wrapping around.
    if (!wanted || !(wanted->value > 0) || first == letters_.size()) return;
    double width = 0;
    for (size_t i = first; i < letters_.size(); ++i) width += MeasureLetter(i);
    const double length = wanted->value * (wanted->percent ? style.viewport.w : 1);
    const bool stretches = GetXmlAttribute(element, "lengthAdjust") == "spacingAndGlyphs";
    for (size_t i = first; i < letters_.size(); ++i) {
        // If the letters are 80 wide and 100 is wanted, each is stretched by 1.25. Otherwise the
        // missing 20 goes into the gaps: 5 each for five letters, with none after the last.
        if (stretches && width > 0) letters_[i].stretch *= length / width;
        if (!stretches && i + 1 < letters_.size())
            letters_[i].gap += (length - width) / static_cast<double>(letters_.size() - first - 1);
    }
}

// `isJoined`: the next letter follows in the same piece, even if the file gives its place.
double LSvgTextReader::MeasureLetter(size_t i, bool isJoined) {
    const Letter& letter = letters_[i];
    const Run& run = runs_[letter.run];
    // Such a letter fills a square, so it takes its size along the line, whatever its advance is.
    if (letter.isUpright) return run.font.size + letter.gap;
    double width = run.space;
    if (letter.text != " ") {
        // Together with the next one, since the font moves some pairs closer.
        const Letter* after = i + 1 < letters_.size() ? &letters_[i + 1] : nullptr;
        // The next letter only pulls this one closer if the font lays out both together: not
        // across fonts or blanks, nor if it has a place of its own.
        const bool isPair = after && runs_[after->run].font == run.font && after->text != " " &&
                            (isJoined || !(after->given[Letter::X] || after->given[Letter::Y]));
        const std::string next = isPair ? after->text : std::string();
        // Each combination is measured once per run, as layouts are costly. If "AV" is 18 wide and
        // "V" is 10, the "A" before a "V" counts as 8.
        const auto [entry, isNew] = widths_.try_emplace({letter.run, letter.text + next});
        if (isNew) {
            entry->second = MeasureSvgText(letter.text + next, run.font);
            if (!next.empty()) entry->second -= MeasureSvgText(next, run.font);
        }
        width = entry->second;
    }
    return width * letter.stretch + letter.gap;
}

void LSvgTextReader::PlaceLetters(platform::Point at) {
    at_ = lineStart_ = at;
    for (size_t i = 0; i < letters_.size(); ++i) {
        if (letters_[i].path >= 0) {
            PlaceOnPath(i);
        } else {
            PlaceLetter(i);
        }
    }
    // Nothing follows the last letter that would finish its line, so it is done here.
    FinishLine(letters_.size());
    AddPieces();
}

void LSvgTextReader::PlaceLetter(size_t i) {
    const Letter& letter = letters_[i];
    const Run& run = runs_[letter.run];
    const double dx = letter.Get(Letter::Dx), dy = letter.Get(Letter::Dy);
    const auto &x = letter.given[Letter::X], &y = letter.given[Letter::Y];
    const bool isPlain = letter.Get(Letter::Rotate) == 0 && letter.gap == 0 && letter.stretch == 1 && !letter.isUpright;
    // Converters from PDF give the place of each letter, though most stand where the font puts them anyway.
    const bool isInPlace =
        (!x || (run.style.anchor == LSvgStyle::Start && std::abs(*x - next_) < kSamePlace * run.style.fontSize)) &&
        (!y || *y == at_.y) && dx == 0 && dy == 0;
    if (isPlain && isInPlace && !pieces_.empty() && pieces_.back().canGrow && pieces_.back().run == letter.run) {
        pieces_.back().chunk.text += letter.text;
        // `at_` stays at the start of the piece until `FinishPiece` moves it to the end.
        next_ += MeasureLetter(i, true);
        return;
    }
    // Must come before `at_` is used, as it moves it behind the piece that ends here.
    FinishPiece(i);
    if (x || y || i == 0 || letters_[i - 1].path >= 0) {
        // The old line has to be shifted while `at_` still marks its end.
        FinishLine(i);
        at_ = {x.value_or(at_.x), y.value_or(at_.y)};
        // The line starts after `dx`, so that this shift isn't counted in the width that the
        // anchor divides.
        lineStart_ = at_ + platform::Point{dx, 0};
    }
    at_ = at_ + platform::Point{dx, dy};
    LSvgTextChunk chunk = {letter.text, {at_.x, at_.y + run.drop}, letter.Get(Letter::Rotate), letter.stretch};
    if (letter.isUpright) {
        constexpr double kAscent = 0.88;  // of the square that such letters fill
        // The letter is turned back by 90 degrees, so that the quarter turn of the run leaves it
        // upright. Until then its top points left: its baseline is 0.88 of the size further along,
        // and half its width centres it across the line.
        chunk.place = {at_.x + kAscent * run.font.size, at_.y + MeasureSvgText(letter.text, run.font) / 2};
        chunk.rotation -= 90;
    }
    pieces_.push_back({letter.run, std::move(chunk), isPlain});
    next_ = at_.x + MeasureLetter(i, true);
    // `FinishPiece` skips pieces that can't grow, so their width is added here.
    if (!isPlain) at_.x += MeasureLetter(i);
}

void LSvgTextReader::PlaceOnPath(size_t i) {
    const Letter& letter = letters_[i];
    const Run& run = runs_[letter.run];
    const Path& path = paths_[static_cast<size_t>(letter.path)];
    // The first letter on a path: the anchor needs the width of all its neighbours on the same
    // path.
    if (i == 0 || letters_[i - 1].path != letter.path) {
        FinishLine(i);
        double width = 0;
        for (size_t k = i; k < letters_.size() && letters_[k].path == letter.path; ++k) width += MeasureLetter(k);
        walked_ = path.start - WidthBefore(run.style, width);
        sunk_ = 0;
        walked_ += letter.Get(Letter::X);
    }
    walked_ += letter.Get(Letter::Dx);
    sunk_ += letter.Get(Letter::Dy);
    // The middle of the letter decides its place and angle, so that it touches the curve evenly.
    const double width = MeasureLetter(i) - letter.gap, middle = walked_ + width / 2;
    walked_ += width + letter.gap;
    LPathPosition on;
    // Letters beyond either end aren't drawn, but have already moved `walked_`, so those after
    // them keep their distance.
    if (middle < 0 || !FindPlace(path.figures, middle, on)) return;
    // Text that follows the path without a place of its own continues at the end of this letter.
    at_ = lineStart_ = on.point + on.direction * (width / 2);
    if (letter.text == " ") return;
    const platform::Point place = on.point - on.direction * (width / 2) - on.normal * (sunk_ + run.drop);
    pieces_.push_back({letter.run, {letter.text, place, on.angle + letter.Get(Letter::Rotate), letter.stretch}, false});
}

// Blanks at both ends are cut off, but count as a part of the width. `end`: the letter after the piece.
void LSvgTextReader::FinishPiece(size_t end) {
    // `exchange` makes a second call harmless, which happens when a piece and its line end at the
    // same letter.
    if (pieces_.empty() || !std::exchange(pieces_.back().canGrow, false)) return;
    const Run& run = runs_[pieces_.back().run];
    auto& [text, place, rotation, stretch] = pieces_.back().chunk;
    // If there are only blanks, `npos` is cut to the size and the text becomes empty.
    const size_t blanks = std::min(text.find_first_not_of(' '), text.size());
    place.x += run.space * static_cast<double>(blanks);
    text.erase(0, blanks);
    at_.x = place.x;
    for (; text.ends_with(' '); text.pop_back()) at_.x += run.space;
    if (text.empty()) return;
    at_.x += MeasureSvgText(text, run.font);
    const std::string& last = letters_[end - 1].text;
    // The last letter may stand closer to the one after the piece. If "A" is 10 wide but 8 before
    // a "V", the next piece starts 2 further left.
    if (last != " ") at_.x += MeasureLetter(end - 1) - MeasureSvgText(last, run.font);
}

// The anchor applies to all letters since the last given position. `end`: the letter after them.
void LSvgTextReader::FinishLine(size_t end) {
    FinishPiece(end);
    if (pieces_.empty()) return;
    const bool isOnPath = letters_[end - 1].path >= 0;
    // The first piece decides for the whole line: centred and 80 wide, it moves left by 40. On a
    // path, the anchor was applied to the distance already.
    const double back = isOnPath ? 0 : WidthBefore(runs_[pieces_[0].run].style, at_.x - lineStart_.x);
    for (Piece& piece : pieces_) piece.chunk.place.x -= back;
    std::ranges::move(std::exchange(pieces_, {}), std::back_inserter(placed_));
}

void LSvgTextReader::AddPieces() {
    const std::vector<Piece> pieces = std::exchange(placed_, {});
    if (pieces.empty()) return;
    LSvgText letters;  // that stand on their own
    // Passes on the single letters gathered so far. It is called before a word or another run, so
    // that the order of the pieces is kept.
    const auto addLetters = [&](size_t run) {
        if (letters.chunks.empty()) return;
        letters.font = runs_[run].font;
        texts_.emplace_back(run, std::exchange(letters, {}));
    };
    for (size_t i = 0; i < pieces.size(); ++i) {
        LSvgTextChunk chunk = pieces[i].chunk;
        if (i > 0 && pieces[i].run != pieces[i - 1].run) addLetters(pieces[i - 1].run);
        if (chunk.text.empty() || chunk.text == " ") continue;
        // True for more than one character, which includes a letter with a separate accent. Such a
        // chunk becomes a text of its own.
        const bool isWord = Utf8CharsToBytes(chunk.text, 1) < chunk.text.size();
        if (isWord) addLetters(pieces[i].run);
        // Elsewhere, the first letter decides where a line begins.
        const bool isTurned =
            isWord && platform::isRightToLeft(chunk.text) && !runs_[pieces[i].run].style.isRightToLeft;
        // With the mark as its first character, the word is laid out from the left, which is where
        // its place was computed.
        if (isTurned) chunk.text.insert(0, kLeftToRight);
        letters.chunks.push_back(std::move(chunk));
        if (isWord) addLetters(pieces[i].run);
    }
    addLetters(pieces.back().run);
}
