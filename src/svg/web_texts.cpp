/*
 * Lays out the text of web elements inside a drawing and hands it over as rectangles and texts.
 * First the tree of elements is walked: each gets a look derived from that of its parent, and its
 * words are measured and gathered in lines. Only then are the lines wrapped, measured as a whole
 * and placed, because an element deep in the tree may still replace the box that all of them
 * share. An object serves for a single text: reading comes first, and placing uses up what was
 * read.
 */
#include "svg/web_texts.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "corelib/text/strings.h"
#include "svg/colors.h"
#include "svg/texts.h"

namespace {

// Also bounds the recursion.
constexpr int kMaxDepth = 50;
constexpr size_t kMaxWords = 1000;        // of a text; more would take too long to place
constexpr double kUsualLineHeight = 1.2;  // in font sizes, like all heights of lines below
constexpr double kTallestLine = 4;        // larger numbers are pixels
constexpr std::string_view kBlanks = " \t\r\n";

constexpr std::string_view kBlocks[] = {"div", "p", "li", "ul", "ol", "tr", "table", "h1", "h2", "h3", "h4", "pre"};

// What an element passes on to its content. Words of the same element share one object, and its
// address later tells which words can be joined to one text.
struct Look {
    LSvgStyle style;
    double lineHeight = kUsualLineHeight;
    double align = 0;  // 0: to the left, 1: to the right
    bool canWrap = true;
    LGuiColorAlpha background = {0, 0, 0, 0};
};
struct Word {
    std::string text;
    std::shared_ptr<const Look> look;
    double space = 0;  // the width of the one in front, or 0
    double width = 0;  // without the space
};
struct Line {
    std::shared_ptr<const Look> look;  // of the element that began it
    std::vector<Word> words;
};

// Searches for parts of words, so that "flex-end" counts as "end". Values without a side, such as
// "space-between", keep `otherwise`.
double ReadAlignment(std::string_view text, double otherwise) {
    const auto contains = [&](std::string_view word) { return text.find(word) != std::string_view::npos; };
    if (contains("center")) return 0.5;
    if (contains("right") || contains("end")) return 1;
    return contains("left") || contains("start") ? 0 : otherwise;
}

class WebText {
public:
    WebText(const LSvgDefinitions& definitions, const platform::Rect& box) : definitions_(definitions), box_(box) {}
    void Read(const LXmlNode& element, const std::shared_ptr<const Look>& look);
    void Place(const LXmlNode& element, const AddSvgShape& add);

private:
    std::shared_ptr<const Look> ReadLook(const LXmlNode& element, std::string_view name, const Look& outer);
    void AddWords(std::string_view text, const std::shared_ptr<const Look>& look);
    void BeginLine(const std::shared_ptr<const Look>& look) {
        // A line without words is used again, so nested blocks that begin together, like a "p"
        // right inside a "div", leave no gap.
        if (lines_.empty() || !lines_.back().words.empty()) lines_.emplace_back();
        lines_.back().look = look;
        // Blanks at the start of a line don't count.
        isApart_ = false;
    }
    void WrapLines();
    static double GetWidth(const Line& line);
    static double GetHeight(const Line& line);
    void PlaceLine(const LXmlNode& element, const Line& line, double top, const AddSvgShape& add) const;

    const LSvgDefinitions& definitions_;
    platform::Rect box_;
    // The place of the whole text. 0: it begins at the top or left side of the box, 1: it ends at the other side.
    double down_ = 0;
    std::optional<double> across_;  // none: the text is as wide as the box
    std::vector<Line> lines_;
    size_t wordCount_ = 0;
    bool isApart_ = false;
    int depth_ = 0;
};

// Starts from a copy of the outer look. The size of a heading is set before the attributes are
// applied, so that an element's own font size has the last word. Besides returning the look, this
// may change the place of the whole text.
std::shared_ptr<const Look> WebText::ReadLook(const LXmlNode& element, std::string_view name, const Look& outer) {
    constexpr std::pair<std::string_view, double> kHeadings[] = {{"h1", 2}, {"h2", 1.5}, {"h3", 1.17}};
    auto look = std::make_shared<Look>(outer);
    for (const auto& [heading, size] : kHeadings) {
        if (name == heading) look->style.fontSize *= size;
    }
    look->style.ApplyAttributes(definitions_, element);
    if (name == "b" || name == "strong" || name.starts_with('h')) look->style.fontWeight = 700;
    if (name == "i" || name == "em") look->style.italic = true;
    if (name == "u") look->style.underline = true;

    bool isFlexible = false, isCell = false, isCentred = false;
    // Collected on the side, since "display", which decides whether they count, may come after the
    // other properties.
    platform::Rect box = box_;
    double across = 0, down = 0;
    definitions_.VisitProperties(element, [&](std::string_view property, std::string_view value) {
        // Lengths in "em" refer to the element's own font size, which is known by now. A value
        // with a mistake gives 0.
        const auto read = [&](double whole) {
            const LSvgLength length = ParseSvgLength(value, look->style.fontSize).value_or(LSvgLength());
            return length.value * (length.percent ? whole : 1);
        };
        if (property == "text-align" || property == "align") {
            look->align = ReadAlignment(value, look->align);
        } else if (property == "white-space") {
            look->canWrap = value != "nowrap" && value != "pre";
        } else if (property == "line-height") {
            // "150%" gives 1.5 and stays a factor, while "24px" at a font size of 16 becomes 24 /
            // 16 = 1.5. Zero and mistakes lead to the usual height.
            const double height = read(1);
            look->lineHeight = height > kTallestLine ? height / std::max(look->style.fontSize, 1.0)
                               : height > 0          ? height
                                                     : kUsualLineHeight;
        } else if (property == "background" || property == "background-color") {
            ParseColor(value, look->background);
        } else if (property == "display") {
            isFlexible = value.find("flex") != std::string_view::npos;
            isCell = value == "table-cell";
        } else if (property == "justify-content") {
            across = ReadAlignment(value, across);
        } else if (property == "align-items") {
            down = ReadAlignment(value, down);
        } else if (property == "vertical-align") {
            isCentred = value == "middle";
        } else if (property == "margin-left") {
            box.x += read(box_.w);
        } else if (property == "padding-top") {
            // In style sheets, too, a percentage of the padding refers to the width, even at the
            // top.
            box.y += read(box_.w);
        } else if (property == "width") {
            box.w = read(box_.w);
        } else if (property == "height") {
            box.h = read(box_.h);
        }
    });
    // From here on, percentages in nested elements refer to this box. Without "justify-content",
    // `across_` is 0, not empty, so the text still shrinks to its own width.
    if (isFlexible) {  // such a box places its content
        box_ = box;
        down_ = down;
        across_ = across;
    }
    if (isCell && isCentred) down_ = 0.5;
    return look;
}

void WebText::Read(const LXmlNode& element, const std::shared_ptr<const Look>& look) {
    if (depth_ == kMaxDepth) return;
    ++depth_;
    for (const LXmlNode& child : element.children) {
        if (child.name.empty()) {
            AddWords(child.text, look);
            continue;
        }
        // Without a prefix, npos + 1 is 0 and the whole name remains; "xhtml:div" becomes "div".
        const std::string_view name = std::string_view(child.name).substr(child.name.find(':') + 1);
        if (name == "!--" || name == "style" || name == "script") continue;
        if (name == "br") {
            // Unlike a block, a break adds a line even after an empty one, so two in a row leave a
            // blank line. At the very start, the line that it ends has to be made first.
            if (lines_.empty()) lines_.push_back({look, {}});
            lines_.push_back({look, {}});
            isApart_ = false;
            continue;
        }
        const auto own = ReadLook(child, name, *look);
        if (!own->style.IsDisplayed()) continue;
        const bool isBlock = std::ranges::find(kBlocks, name) != std::end(kBlocks);
        if (isBlock) BeginLine(own);
        Read(child, own);
        // Text behind the block goes to a new line with the outer look, and so with the outer
        // alignment.
        if (isBlock) BeginLine(look);
    }
    --depth_;
}

void WebText::AddWords(std::string_view text, const std::shared_ptr<const Look>& look) {
    // Written this way, the test also rejects NaN.
    if (!(look->style.fontSize > 0)) return;
    const platform::FontSpec font = MakeSvgFont(look->style);
    const double space = MeasureSvgSpace(font);
    // The count runs over the whole text, not just this part; words beyond the limit are left out.
    while (!text.empty() && wordCount_ < kMaxWords) {
        const std::string_view word = TakeUntil(text, kBlanks);
        if (!word.empty()) {
            if (lines_.empty()) BeginLine(look);
            const double width = MeasureSvgText(std::string(word), font);
            std::vector<Word>& words = lines_.back().words;
            // Without a blank in between, as in "a<b>b</b>", the space is 0, which also tells
            // WrapLines not to break there. `isApart_` is a member so that a blank noted in one
            // part of the text can count before the first word of the next.
            words.push_back({std::string(word), look, isApart_ && !words.empty() ? space : 0, width});
            isApart_ = false;
            ++wordCount_;
        }
        if (text.empty()) break;
        isApart_ = true;
        text = TrimWhitespace(text);
    }
}

void WebText::WrapLines() {
    // The old lines are taken out, since the loop fills `lines_` anew.
    for (Line& line : std::exchange(lines_, {})) {
        lines_.push_back({line.look, {}});
        double x = 0;
        for (Word& word : line.words) {
            // In a box of 100, words of 40, 50 and 30 with spaces of 5 reach 40, 95 and 130, so
            // the third begins a new line at 0. The first word of a line has no space and stays
            // there, however wide it is.
            if (word.space > 0 && word.look->canWrap && x + word.space + word.width > box_.w) {
                lines_.push_back({line.look, {}});
                word.space = x = 0;
            }
            x += word.space + word.width;
            lines_.back().words.push_back(std::move(word));
        }
    }
}

double WebText::GetWidth(const Line& line) {
    double width = 0;
    for (const Word& word : line.words) width += word.space + word.width;
    return width;
}

double WebText::GetHeight(const Line& line) {
    // A blank line has no words to measure but must keep its height.
    if (line.words.empty()) return line.look->style.fontSize * line.look->lineHeight;
    double height = 0;
    for (const Word& word : line.words) height = std::max(height, word.look->style.fontSize * word.look->lineHeight);
    return height;
}

// The line must have at least one word. The first one decides on the background, which lies behind
// the whole line and is added before the texts so that they cover it.
void WebText::PlaceLine(const LXmlNode& element, const Line& line, double top, const AddSvgShape& add) const {
    const double width = GetWidth(line), height = GetHeight(line);
    double x = box_.x + (box_.w - width) * line.look->align;
    const LGuiColorAlpha background = line.words.front().look->background;
    if (background.alpha > 0) {
        LSvgStyle style = line.look->style;
        style.fill = {.on = true, .color = background};
        style.stroke = {};
        add(element, LSvgRect{.x = x, .y = top, .width = width, .height = height}, style);
    }
    for (auto word = line.words.begin(); word != line.words.end();) {
        const Look& look = *word->look;
        LSvgText text = {.font = MakeSvgFont(look.style)};
        const platform::Font font = platform::Font::make(text.font);
        x += word->space;
        // Centres the font in the line: with a height of 24, an ascent of 15 and a descent of 5,
        // the baseline is 17 below the top, which leaves 2 above and 2 below.
        const double baseline = top + (height + font.ascent() - font.descent()) / 2, left = x;
        std::string joined;
        // Moves the outer loop's `word` on, at least by one, as the first word has its own look.
        // The space before that word is already in `left`, so only later ones add a blank to the
        // text.
        for (const auto first = word; word != line.words.end() && word->look == first->look; ++word) {
            if (word != first && word->space > 0) {
                joined += ' ';
                x += word->space;
            }
            joined += word->text;
            x += word->width;
        }
        text.chunks.push_back({std::move(joined), {left, baseline}});
        LSvgStyle style = look.style;
        // Web text is painted in "color", not in the fill of the drawing.
        style.fill = {.on = true, .color = style.color};
        style.stroke = {};
        add(element, std::move(text), style);
    }
}

void WebText::Place(const LXmlNode& element, const AddSvgShape& add) {
    while (!lines_.empty() && lines_.back().words.empty()) lines_.pop_back();
    WrapLines();
    double width = 0, height = 0;
    for (const Line& line : lines_) {
        width = std::max(width, GetWidth(line));
        height += GetHeight(line);
    }
    // Must follow the wrapping, which needs the full width. In a box of 200, a text 80 wide with
    // 0.5 moves by 60, and the box becomes 80 wide; the alignment of lines then acts only within
    // the widest one.
    if (across_) {
        box_.x += (box_.w - width) * *across_;
        box_.w = width;
    }
    // If the text is higher than the box, the difference is negative, and with 0.5 it reaches over
    // equally at both ends.
    double top = box_.y + (box_.h - height) * down_;
    for (const Line& line : lines_) {
        if (!line.words.empty()) PlaceLine(element, line, top, add);
        top += GetHeight(line);
    }
}

}  // namespace

// Looks at the element itself and at all levels below, and stops at the first text that isn't
// blank.
bool HasSvgWebText(const LXmlNode& element) {
    return !TrimWhitespace(element.text).empty() || std::ranges::any_of(element.children, HasSvgWebText);
}

void ReadSvgWebText(const LSvgDefinitions& definitions, const LXmlNode& element, const LSvgStyle& style,
                    const AddSvgShape& add) {
    // The outermost look has the style of the caller; the element's own properties aren't read
    // here, only those of its children.
    const auto look = std::make_shared<Look>(Look{.style = style});
    WebText text(definitions, {style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y), style.Get(LSvgStyle::Width),
                               style.Get(LSvgStyle::Height)});
    text.Read(element, look);
    text.Place(element, add);
}
