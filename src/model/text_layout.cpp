#include "model/text_layout.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "corelib/text/strings.h"
#include "model/values/plane_geometry.h"

namespace {

constexpr size_t kTabColumns = 7;

// Characters of one style.
struct Run {
    std::string text;
    LGuiFont font;
    platform::TextLayout layout;
    double x = 0;  // counted from the start of the line
    double width = layout.used().w;
};

struct Line {
    std::vector<Run> runs;
    double height = 0, ascent = 0;  // of the largest font in the line
};

// Replaces tabs by blanks up to the next tab stop. Columns are counted from the start of the run.
std::string WithoutTabs(std::string_view run) {
    std::string text;
    for (size_t column = 0; !run.empty(); ++column) {
        const std::string_view character = run.substr(0, Utf8CharsToBytes(run, 1));
        run.remove_prefix(character.size());
        if (character != "\t") {
            text += character;
            continue;
        }
        const size_t spaces = kTabColumns - column % kTabColumns;
        text.append(spaces, ' ');
        column += spaces - 1;
    }
    return text;
}

// Divides a text into lines of runs.
class LineMaker {
public:
    LineMaker(const MVString& text, const LFontDescription& font) : text_(text), style_(font) {}

    Line Make(size_t start, size_t end) {
        const std::string_view characters = std::string_view(text_.GetText()).substr(0, end);
        const bool isRightToLeft = platform::isRightToLeft(characters.substr(start));
        const platform::TextBox box = {.align = isRightToLeft ? platform::RightToLeft : platform::LeftToRight};
        Line line;
        do {
            ApplyCommandsUpTo(start);
            const size_t runEnd = std::min(end, NextChange());
            const std::string text = WithoutTabs(characters.substr(start, runEnd - start));
            const LGuiFont font(style_);
            line.runs.push_back({text, font, platform::TextLayout(text, font.Native(), box)});
            line.height = std::max<double>(line.height, font.GetPixelSize());
            line.ascent = std::max(line.ascent, font.Native().ascent());
            start = runEnd;
        } while (start < end);

        double x = 0;
        for (size_t i = 0; i < line.runs.size(); ++i) {
            Run& run = line.runs[isRightToLeft ? line.runs.size() - 1 - i : i];
            run.x = x;
            x += run.width;
        }
        return line;
    }

private:
    size_t NextChange() const {
        return next_ < text_.GetCommands().size() ? text_.GetCommands()[next_].position : text_.GetText().size();
    }

    void ApplyCommandsUpTo(size_t position) {
        for (; next_ < text_.GetCommands().size() && NextChange() <= position; ++next_) {
            const auto [at, format, value] = text_.GetCommands()[next_];
            switch (format) {
                case LTextFormat::Font:
                    if (const auto name = text_.GetFontName(static_cast<size_t>(value)); !name.empty()) {
                        style_.face = name;
                    }
                    break;
                case LTextFormat::Size:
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
    const auto isNext = [&](std::string_view expected) { return text.substr(at, expected.size()) == expected; };
    for (const std::string_view lineBreak : {"\r\n", "\n\r", "\r", "\n", "\v", "\f", "\u2028", "\u2029"}) {
        if (isNext(lineBreak)) return lineBreak.size();
    }
    return 0;
}

std::vector<Line> MakeLines(const MVString& text, const LFontDescription& font) {
    const std::string& characters = text.GetText();
    LineMaker maker(text, font);
    std::vector<Line> lines;
    size_t start = 0;
    for (size_t at = 0; (at = characters.find_first_of("\r\n\v\f\xE2", at)) != characters.npos;) {
        const size_t length = LineBreakAt(characters, at);
        if (length) lines.push_back(maker.Make(start, at));
        at += std::max<size_t>(length, 1);
        if (length) start = at;
    }
    if (start < characters.size()) lines.push_back(maker.Make(start, characters.size()));
    return lines;
}

// Letters as outlines and pictures.
struct Letters {
    platform::Path outline;
    std::vector<platform::TextPicture> pictures;

    // Adds some letters of a run, which are given in bytes. `baseline` is the start of the line.
    void Add(const Run& run, platform::Point baseline, int from = 0, int to = platform::kTextEnd) {
        const platform::Affine place = {.tx = baseline.x + run.x, .ty = baseline.y};
        outline.add(platform::outlineOf(run.layout, from, to), place);
        for (const auto& [image, area] : platform::picturesOf(run.layout, from, to)) {
            pictures.push_back({image, {area.x + place.tx, area.y + place.ty, area.w, area.h}});
        }
    }

    MVTextDrawing Finish() && {
        MVTextDrawing drawing = {.pictures = std::move(pictures)};
        drawing.outline.winding = true;
        drawing.outline.Append(outline);
        return drawing;
    }
};

// Draws the lines while their characters move or appear.
class Animator {
public:
    Animator(const MVTextAnimation& animation, const std::vector<Line>& lines) : animation_(animation) {
        for (const Line& line : lines) {
            for (const Run& run : line.runs) count_ += static_cast<double>(run.layout.glyphs().size());
        }
    }

    void Draw(const Line& line, platform::Point baseline, Letters& to) {
        for (const Run& run : line.runs) {
            // Characters that are equally high are drawn together, so that their underline is in one piece.
            int start = 0;
            double rise = 0;
            const auto drawUpTo = [&](int end) {
                const platform::Point up = {0, rise * run.font.GetPixelSize()};
                if (end > start) to.Add(run, baseline - up, start, end);
                start = end;
            };
            for (const auto& glyph : run.layout.glyphs()) {
                if (!IsNextShown()) {
                    return drawUpTo(glyph.at);
                }
                const double next = RiseOf(next_++);
                if (next != rise) drawUpTo(glyph.at);
                rise = next;
            }
            drawUpTo(platform::kTextEnd);
        }
    }

private:
    bool IsNextShown() const {
        return animation_.mode != MVTextAnimation::Typewriter || next_ < std::round(animation_.progress * count_);
    }

    double RiseOf(double index) const {
        if (animation_.mode != MVTextAnimation::Wave) return 0;
        const double length = std::max(animation_.length, 1.0);
        const double part = (animation_.progress * (count_ + length) - index) / length;
        return part > 0 && part < 1 ? (animation_.height - 1) * std::sin(part * std::numbers::pi) : 0;
    }

    MVTextAnimation animation_;
    double count_ = 0, next_ = 0;  // the number of all characters, and of those drawn so far
};

// If the largest font of the first line differs in size from the object's font, the text is moved by the difference.
// Stored compositions rely on this.
double TopOf(const std::vector<Line>& lines, const LFontDescription& font) {
    return lines[0].height - LGuiFont(font).GetPixelSize();
}

}  // namespace

platform::Bounds MVTextDrawing::GetBounds() const {
    platform::Bounds bounds = outline.GetBounds();
    for (const auto& [image, place] : pictures) {
        bounds = Unite(bounds, {place.x, place.y, place.right(), place.bottom()});
    }
    return bounds;
}

void MVTextDrawing::Translate(double dx, double dy) {
    outline.Translate(dx, dy);
    for (auto& [image, place] : pictures) place = {place.x + dx, place.y + dy, place.w, place.h};
}

MVTextDrawing LayoutLines(const MVString& text, const LFontDescription& font, MVTextAlign alignment,
                          const MVTextAnimation& animation) {
    const std::vector<Line> lines = MakeLines(text, font);
    Letters letters;
    if (lines.empty()) return std::move(letters).Finish();

    // Blanks at the start of a line count only if all lines start at the left.
    std::vector<platform::Bounds> inks(lines.size());
    for (size_t i = 0; i < lines.size() && alignment != MVTextAlign::Left; ++i) {
        Letters line;
        for (const Run& run : lines[i].runs) line.Add(run, {});
        inks[i] = std::move(line).Finish().GetBounds();
    }
    const platform::Bounds widest = *std::ranges::max_element(inks, {}, &platform::Bounds::width);

    const bool isMoving = animation.mode != MVTextAnimation::None && animation.progress < 1;
    Animator animator(animation, isMoving ? lines : std::vector<Line>());
    double top = TopOf(lines, font);
    for (size_t i = 0; i < lines.size(); ++i) {
        const double x =
            alignment == MVTextAlign::Centre ? widest.middle().x - inks[i].middle().x : widest.right - inks[i].right;
        const platform::Point baseline = {x, top + lines[i].ascent};
        if (isMoving) {
            animator.Draw(lines[i], baseline, letters);
        } else {
            for (const Run& run : lines[i].runs) letters.Add(run, baseline);
        }
        top += lines[i].height;
    }
    return std::move(letters).Finish();
}

std::vector<MVTextRun> ListTextRuns(const MVString& text, const LFontDescription& font) {
    std::vector<MVTextRun> runs;
    for (const Line& line : MakeLines(text, font)) {
        if (!runs.empty()) runs.back().text += '\n';
        for (const Run& run : line.runs) runs.push_back({run.text, run.font});
    }
    return runs;
}

double GetFirstBaseline(const MVString& text, const LFontDescription& font) {
    const std::vector<Line> lines = MakeLines(text, font);
    return lines.empty() ? 0 : TopOf(lines, font) + lines[0].ascent;
}
