/*
 * Turns a text with format commands into placed lines of outlines and pictures, at rest or in the
 * midst of an animation. DivideIntoLines cuts the text at its line breaks and, through LineMaker,
 * at each change of format; PlaceRuns then sets the runs of a line side by side. LayoutLines
 * drives this, takes unchanged lines over from the last drawing, aligns them and stacks them by
 * font height. LineMaker and Animator each keep a position that only moves forwards, so both need
 * the lines in order.
 */
#include "model/text_layout.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "corelib/text/strings.h"
#include "model/values/plane_geometry.h"
#include "paint/path_builder.h"

namespace {

constexpr size_t kTabColumns = 7;

using Runs = std::vector<MVTextRun>;

// Replaces tabs by blanks up to the next tab stop. Columns are counted from the start of the run.
std::string WithoutTabs(std::string_view run) {
    std::string text;
    // Columns count characters, not bytes, so a letter of several bytes takes one column.
    for (size_t column = 0; !run.empty(); ++column) {
        const std::string_view character = run.substr(0, Utf8CharsToBytes(run, 1));
        run.remove_prefix(character.size());
        if (character != "\t") {
            text += character;
            continue;
        }
        // In column 3 a tab becomes 4 blanks; in column 7, which is a tab stop itself, it becomes
        // 7.
        const size_t spaces = kTabColumns - column % kTabColumns;
        text.append(spaces, ' ');
        // One less, since the loop adds the last one.
        column += spaces - 1;
    }
    return text;
}

// Divides a text into lines of runs.
class LineMaker {
public:
    LineMaker(const MVString& text, const LFontDescription& font) : text_(text), style_(font) {}

    // Takes byte positions, which must not go back from call to call. The loop runs at least once:
    // an empty line still gets a run, whose font gives it its height.
    Runs Make(size_t start, size_t end) {
        const std::string_view characters = text_.GetText();
        Runs line;
        do {
            ApplyCommandsUpTo(start);
            // In "abcd" with bold from position 2, the first run is "ab" and the second "cd".
            const size_t runEnd = std::min(end, NextChange());
            line.push_back({WithoutTabs(characters.substr(start, runEnd - start)), LGuiFont(style_)});
            start = runEnd;
        } while (start < end);
        return line;
    }

private:
    size_t NextChange() const {
        // After the last command this is the end of the text, so the last run needs no special
        // case.
        return next_ < text_.GetCommands().size() ? text_.GetCommands()[next_].position : text_.GetText().size();
    }

    void ApplyCommandsUpTo(size_t position) {
        // Commands at the position itself count, as the run starting there needs them. The index
        // is checked first because NextChange gives no sign that the commands have run out.
        for (; next_ < text_.GetCommands().size() && NextChange() <= position; ++next_) {
            const auto [at, format, value] = text_.GetCommands()[next_];
            switch (format) {
                case LTextFormat::Font:
                    // A font without a name leaves the face as it was.
                    if (const auto name = text_.GetFontName(static_cast<size_t>(value)); !name.empty()) {
                        style_.face = name;
                    }
                    break;
                case LTextFormat::Size:
                    // Sizes come doubled: 48 means 24. The sign is dropped, and 0 changes nothing.
                    if (value != 0) style_.size = std::abs(value / 2.0);
                    break;
                case LTextFormat::Bold: style_.bold = value; break;
                case LTextFormat::Italic: style_.italic = value; break;
                case LTextFormat::Underline: style_.underline = value; break;
                default: break;  // colour and alignment are set for the whole object
            }
        }
    }

    const MVString& text_;
    size_t next_ = 0;  // index of the next command
    LFontDescription style_;
};

// The length of the line break at this place; 0 if there is none. A CR and an LF together make one line break.
size_t LineBreakAt(std::string_view text, size_t at) {
    // Near the end, substr returns fewer bytes, which then simply differ.
    const auto isNext = [&](std::string_view expected) { return text.substr(at, expected.size()) == expected; };
    // The pairs have to come first, or "\r" would match the start of "\r\n" and the "\n" would
    // make a second break.
    for (const std::string_view lineBreak : {"\r\n", "\n\r", "\r", "\n", "\v", "\f", "\u2028", "\u2029"}) {
        if (isNext(lineBreak)) return lineBreak.size();
    }
    return 0;
}

std::vector<Runs> DivideIntoLines(const MVString& text, const LFontDescription& font) {
    const std::string& characters = text.GetText();
    LineMaker maker(text, font);
    std::vector<Runs> lines;
    size_t start = 0;
    // Clang 19 compiles find_first_of so that it never finds '\xE2'.
    const auto mayBreak = [](char c) { return (c >= '\n' && c <= '\r') || c == '\xE2'; };
    for (size_t at = 0; at < characters.size();) {
        // A quick test by one byte: the range covers LF, VT, FF and CR, and '\xE2' starts the
        // UTF-8 form of U+2028 and U+2029. Other characters start with it too, so LineBreakAt
        // decides. Going byte by byte is enough, since the later bytes of a UTF-8 character never
        // have these values.
        const size_t length = mayBreak(characters[at]) ? LineBreakAt(characters, at) : 0;
        if (length) lines.push_back(maker.Make(start, at));
        at += std::max<size_t>(length, 1);
        if (length) start = at;
    }
    // A break at the very end adds no empty line: "a\n" is one line, while "a\n\nb" is three.
    if (start < characters.size()) lines.push_back(maker.Make(start, characters.size()));
    return lines;
}

// These are of the largest font in the line.
double HeightOf(const Runs& line) {
    double height = 0;
    for (const MVTextRun& run : line) height = std::max<double>(height, run.font.GetPixelSize());
    return height;
}
double AscentOf(const Runs& line) {
    double ascent = 0;
    for (const MVTextRun& run : line) ascent = std::max(ascent, run.font.Native().ascent());
    return ascent;
}

struct PlacedRun {
    platform::TextLayout layout;
    double x;  // counted from the start of the line
    double height;
};

std::vector<PlacedRun> PlaceRuns(const Runs& line) {
    std::string characters;
    for (const MVTextRun& run : line) characters += run.text;
    // The direction is decided for the whole line, so that a run of digits follows the text around
    // it.
    const bool isRightToLeft = platform::isRightToLeft(characters);
    const platform::TextBox box = {.align = isRightToLeft ? platform::RightToLeft : platform::LeftToRight};
    std::vector<PlacedRun> runs;
    for (const MVTextRun& run : line) {
        const platform::TextLayout layout(run.text, run.font.Native(), box);
        runs.push_back({layout, 0, static_cast<double>(run.font.GetPixelSize())});
    }
    double x = 0;
    for (size_t i = 0; i < runs.size(); ++i) {
        // From right to left, the last run is the leftmost. With widths of 10, 20 and 30, the
        // third run is at 0, the second at 30 and the first at 50. The list itself stays in the
        // order of the text, in which Animator counts the letters.
        PlacedRun& run = runs[isRightToLeft ? runs.size() - 1 - i : i];
        run.x = x;
        x += run.layout.used().w;
    }
    return runs;
}

// Adds some letters of a run, which are given in bytes.
void AddLetters(MVTextLine& line, const PlacedRun& run, double rise = 0, int from = 0, int to = platform::kTextEnd) {
    // `rise` points up but y grows downwards, hence the minus.
    line.outline.add(platform::outlineOf(run.layout, from, to), {.tx = run.x, .ty = -rise});
    for (const auto& [image, area] : platform::picturesOf(run.layout, from, to)) {
        line.pictures.push_back({image, {area.x + run.x, area.y - rise, area.w, area.h}});
    }
}

std::shared_ptr<const MVTextLine> Finish(MVTextLine line) {
    LPathBuilder outline;
    // The bounds cover outlines and pictures, since a line may consist of pictures alone.
    outline.Append(line.outline);
    line.bounds = outline.GetBounds();
    for (const auto& [image, place] : line.pictures) {
        line.bounds = Unite(line.bounds, {place.x, place.y, place.right(), place.bottom()});
    }
    return std::make_shared<const MVTextLine>(std::move(line));
}

std::shared_ptr<const MVTextLine> LayoutLine(const Runs& runs) {
    MVTextLine line = {.runs = runs};
    for (const PlacedRun& run : PlaceRuns(runs)) AddLetters(line, run);
    return Finish(std::move(line));
}

// Draws the lines while their characters move or appear.
class Animator {
public:
    // Counts the letters of all lines first, because the progress refers to the whole text.
    Animator(const MVTextAnimation& animation, const std::vector<Runs>& lines) : animation_(animation) {
        for (const Runs& line : lines) {
            for (const PlacedRun& run : lines_.emplace_back(PlaceRuns(line))) {
                count_ += static_cast<double>(run.layout.letters().size());
            }
        }
    }

    // The lines must be drawn in their order. Returns `whole` if the line already rests.
    std::shared_ptr<const MVTextLine> Draw(size_t line, const std::shared_ptr<const MVTextLine>& whole) {
        MVTextLine drawn;
        bool rests = true;
        for (const PlacedRun& run : lines_[line]) {
            // Characters that are equally high are drawn together, so that their underline is in one piece.
            int start = 0;
            double rise = 0;
            // Adds the letters since `start` at the height they share. It has to run before `rise`
            // changes.
            const auto drawUpTo = [&](int end) {
                if (end > start) AddLetters(drawn, run, rise * run.height, start, end);
                start = end;
                rests &= rise == 0;
            };
            for (const int letter : run.layout.letters()) {
                // The first hidden letter ends the line. As `next_` then stays, the lines after it
                // come out without letters.
                if (!IsNextShown()) {
                    drawUpTo(letter);
                    return Finish(std::move(drawn));
                }
                // The index runs on through all lines, so a wave passes from one to the next.
                const double next = RiseOf(next_++);
                if (next != rise) drawUpTo(letter);
                rise = next;
            }
            drawUpTo(platform::kTextEnd);
        }
        return rests ? whole : Finish(std::move(drawn));
    }

private:
    bool IsNextShown() const {
        // At a progress of 0.5, 9 characters give 4.5, rounded to 5: those with the indexes 0 to 4
        // are shown.
        return animation_.mode != MVTextAnimation::Typewriter || next_ < std::round(animation_.progress * count_);
    }

    double RiseOf(double index) const {
        if (animation_.mode != MVTextAnimation::Wave) return 0;
        // Keeps the division below from a length of 0.
        const double length = std::max(animation_.length, 1.0);
        // The way of the wave past this character, 0 to 1. With 10 characters, a length of 5 and a
        // progress of 0.5, index 5 gets (7.5 - 5) / 5 = 0.5, the peak; index 2 gets 1.1 and rests
        // again, index 8 gets -0.1 and hasn't begun. Adding the length to the count lets the last
        // character come to rest by the end.
        const double part = (animation_.progress * (count_ + length) - index) / length;
        // In font heights: a height of 1.5 lifts a character by half its font size at the peak,
        // and 1 leaves it in place.
        return part > 0 && part < 1 ? (animation_.height - 1) * std::sin(part * std::numbers::pi) : 0;
    }

    MVTextAnimation animation_;
    std::vector<std::vector<PlacedRun>> lines_;
    double count_ = 0, next_ = 0;  // the number of all characters, and of those drawn so far
};

// If the largest font of the first line differs in size from the object's font, the text is moved by the difference.
// Stored compositions rely on this.
double TopOf(const std::vector<Runs>& lines, const LFontDescription& font) {
    // Needs at least one line. A first line of 30 pixels in an object whose font has 20 starts at
    // 10.
    return HeightOf(lines[0]) - LGuiFont(font).GetPixelSize();
}

}  // namespace

// Decides whether LayoutLines may reuse a line, so it compares what the fonts specify, not the
// font objects.
bool MVTextRun::operator==(const MVTextRun& other) const {
    return text == other.text && font.Native().spec() == other.font.Native().spec();
}

platform::Bounds MVTextLine::GetStrokeBounds(double width) const {
    // Only the bounds for the latest width are kept; asking for another one replaces them.
    // Drawings that share the line share this too.
    if (strokeBounds.first != width) {
        LPathBuilder letters;
        letters.Append(outline);
        strokeBounds = {width, letters.GetStrokeBounds(nullptr, width)};
    }
    return strokeBounds.second;
}

void MVTextDrawing::Translate(double dx, double dy) {
    for (Line& line : lines) line.place = line.place + platform::Point{dx, dy};
    // The joined outline contains the old places, so it has to be built again.
    outline_.clear();
}

bool MVTextDrawing::IsEmpty() const {
    // Looks at what is shown now: a typewriter text that hasn't begun is empty, and so is a
    // drawing without lines.
    return std::ranges::all_of(
        lines, [](const Line& line) { return line.shown->outline.empty() && line.shown->pictures.empty(); });
}

platform::Bounds MVTextDrawing::GetBounds(double strokeWidth) const {
    platform::Bounds bounds;
    const auto add = [&](const platform::Bounds& line, platform::Point place) {
        bounds = Unite(bounds, {line.left + place.x, line.top + place.y, line.right + place.x, line.bottom + place.y});
    };
    for (const auto& [whole, shown, place] : lines) {
        add(shown->bounds, place);
        // Comes on top of the plain bounds, because the stroke's bounds leave out the pictures.
        if (strokeWidth > 0) add(shown->GetStrokeBounds(strokeWidth), place);
    }
    return bounds;
}

std::vector<platform::TextPicture> MVTextDrawing::GetPictures() const {
    std::vector<platform::TextPicture> pictures;
    for (const auto& [whole, shown, place] : lines) {
        for (const auto& [image, area] : shown->pictures) {
            pictures.push_back({image, {area.x + place.x, area.y + place.y, area.w, area.h}});
        }
    }
    return pictures;
}

const platform::Path& MVTextDrawing::GetOutline() const {
    // Joined at the first call and then kept. Code that moves lines must clear it, as Translate
    // does.
    if (outline_.empty()) {
        for (const auto& [whole, shown, place] : lines) outline_.add(shown->outline, {.tx = place.x, .ty = place.y});
    }
    return outline_;
}

MVTextDrawing LayoutLines(const MVString& text, const LFontDescription& font, MVTextAlign alignment,
                          const MVTextAnimation& animation, const MVTextDrawing& last) {
    const std::vector<Runs> lines = DivideIntoLines(text, font);
    MVTextDrawing drawing;
    // An empty text has to leave here, since TopOf and the widest line below need a first line.
    if (lines.empty()) return drawing;

    const auto getLine = [&](size_t i) {
        // Most changes are in one place, so that the lines before and behind it stay.
        for (const size_t at : {i, last.lines.size() - lines.size() + i}) {
            if (at < last.lines.size() && last.lines[at].whole->runs == lines[i]) return last.lines[at].whole;
        }
        return LayoutLine(lines[i]);
    };
    // Sets only `whole`; the loop below fills in what is shown and where.
    for (size_t i = 0; i < lines.size(); ++i) drawing.lines.push_back({getLine(i)});

    const bool isMoving = animation.mode != MVTextAnimation::None && animation.progress < 1;
    // At rest it gets no lines, which saves laying them out a second time.
    Animator animator(animation, isMoving ? lines : std::vector<Runs>());
    // Blanks at the start of a line count only if all lines start at the left.
    std::vector<platform::Bounds> inks(lines.size());
    for (size_t i = 0; i < lines.size() && alignment != MVTextAlign::Left; ++i) {
        inks[i] = drawing.lines[i].whole->bounds;
    }
    // For left alignment all entries are still equal, so each x below becomes 0. Otherwise lines
    // are set against the widest: beside one from 0 to 100, a line from 0 to 40 moves by 30 to be
    // centred and by 60 to end at the right.
    const platform::Bounds widest = *std::ranges::max_element(inks, {}, &platform::Bounds::width);
    double top = TopOf(lines, font);
    for (size_t i = 0; i < lines.size(); ++i) {
        MVTextDrawing::Line& line = drawing.lines[i];
        const double x =
            alignment == MVTextAlign::Centre ? widest.middle().x - inks[i].middle().x : widest.right - inks[i].right;
        // The x above comes from the whole line, so it doesn't jump while letters appear.
        line.shown = isMoving ? animator.Draw(i, line.whole) : line.whole;
        // The place is on the baseline, with y growing downwards.
        line.place = {x, top + AscentOf(lines[i])};
        top += HeightOf(lines[i]);
    }
    return drawing;
}

// The x at which the text is anchored. The first line is enough, as LayoutLines sets all lines to
// one edge or centre. On the left it is the start of the line, blanks included, not of the ink.
double GetAlignedEdge(const MVTextDrawing& drawing, MVTextAlign alignment) {
    if (drawing.lines.empty()) return 0;
    const MVTextDrawing::Line& line = drawing.lines.front();
    switch (alignment) {
        case MVTextAlign::Left: break;
        case MVTextAlign::Centre: return line.place.x + line.whole->bounds.middle().x;
        case MVTextAlign::Right: return line.place.x + line.whole->bounds.right;
    }
    return line.place.x;
}

std::vector<MVTextRun> ListTextRuns(const MVString& text, const LFontDescription& font) {
    std::vector<MVTextRun> runs;
    for (const Runs& line : DivideIntoLines(text, font)) {
        // Each line has at least one run, so there is always one to take the break. Every kind of
        // break becomes "\n", and one at the end of the text is lost.
        if (!runs.empty()) runs.back().text += '\n';
        runs.insert(runs.end(), line.begin(), line.end());
    }
    return runs;
}

// The y that LayoutLines gives the first line, found without laying out any letters; 0 for an
// empty text.
double GetFirstBaseline(const MVString& text, const LFontDescription& font) {
    const std::vector<Runs> lines = DivideIntoLines(text, font);
    return lines.empty() ? 0 : TopOf(lines, font) + AscentOf(lines[0]);
}
