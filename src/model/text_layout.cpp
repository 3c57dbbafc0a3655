#include "model/text_layout.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "corelib/text/strings.h"
#include "platform/text.h"

namespace {

constexpr size_t kTabColumns = 7;

// Characters of one style.
struct Run {
    std::string text;
    LGuiFont font;
    double x;  // counted from the start of the line
    std::vector<platform::TextLayout::Glyph> glyphs = platform::TextLayout(text, font.Native()).glyphs();

    // Includes blanks at the end, which have no outline.
    double Advance() const {
        double advance = 0;
        for (const auto& glyph : glyphs) advance = std::max(advance, glyph.origin.x + glyph.advance);
        return advance;
    }
    // A letter together with its accents.
    std::string_view CharacterAt(size_t glyph) const {
        const auto start = static_cast<size_t>(glyphs[glyph].at);
        const size_t end = glyph + 1 < glyphs.size() ? static_cast<size_t>(glyphs[glyph + 1].at) : text.size();
        return std::string_view(text).substr(start, end - start);
    }
};

struct Line {
    std::vector<Run> runs;
    double height = 0, ascent = 0;  // of the largest font in the line

    platform::Point PlaceOf(const Run& run) const { return {run.x, ascent - run.font.Native().ascent()}; }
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
        Line line;
        double x = 0;
        do {
            ApplyCommandsUpTo(start);
            const size_t runEnd = std::min(end, NextChange());
            const auto characters = std::string_view(text_.GetText()).substr(start, runEnd - start);
            const Run& run = line.runs.emplace_back(Run{WithoutTabs(characters), LGuiFont(style_), x});
            line.height = std::max<double>(line.height, run.font.GetPixelSize());
            line.ascent = std::max(line.ascent, run.font.Native().ascent());
            x += run.Advance();
            start = runEnd;
        } while (start < end);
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

// A CR and an LF together make one line break.
std::vector<Line> MakeLines(const MVString& text, const LFontDescription& font) {
    const std::string& characters = text.GetText();
    LineMaker maker(text, font);
    std::vector<Line> lines;
    for (size_t start = 0; start < characters.size();) {
        const size_t end = std::min(characters.find_first_of("\r\n", start), characters.size());
        lines.push_back(maker.Make(start, end));
        start = end + 1;
        const bool isPair = start < characters.size() && (characters[start] == '\r' || characters[start] == '\n') &&
                            characters[start] != characters[end];
        if (isPair) ++start;
    }
    return lines;
}

LPathBuilder DrawLine(const Line& line) {
    LPathBuilder path;
    for (const Run& run : line.runs) {
        path.AddText(run.text, run.font, platform::TextBox::Left, line.PlaceOf(run));
    }
    return path;
}

// Draws the lines character by character, at their animated places.
class Animator {
public:
    Animator(const MVTextAnimation& animation, const std::vector<Line>& lines) : animation_(animation) {
        for (const Line& line : lines) {
            for (const Run& run : line.runs) count_ += static_cast<double>(run.glyphs.size());
        }
    }

    LPathBuilder Draw(const Line& line) {
        LPathBuilder path;
        for (const Run& run : line.runs) {
            for (size_t i = 0; i < run.glyphs.size(); ++i) {
                platform::Point place = line.PlaceOf(run);
                place.x += run.glyphs[i].origin.x;
                place.y -= RiseOfNext() * run.font.GetPixelSize();
                if (!IsShown()) return path;
                path.AddText(run.CharacterAt(i), run.font, platform::TextBox::Left, place);
            }
        }
        return path;
    }

private:
    bool IsShown() const {
        return animation_.mode != MVTextAnimation::Typewriter || next_ <= std::round(animation_.progress * count_);
    }

    double RiseOfNext() {
        const double index = next_++;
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

LPathBuilder LayoutLines(const MVString& text, const LFontDescription& font, MVTextAlign alignment,
                         const MVTextAnimation& animation) {
    const std::vector<Line> lines = MakeLines(text, font);
    LPathBuilder outline;
    outline.winding = true;
    if (lines.empty()) return outline;

    std::vector<LPathBuilder> paths;
    std::vector<double> widths;
    for (const Line& line : lines) {
        paths.push_back(DrawLine(line));
        widths.push_back(paths.back().GetBounds().width());
    }
    const double widest = std::ranges::max(widths);

    const bool isMoving = animation.mode != MVTextAnimation::None && animation.progress < 1;
    Animator animator(animation, lines);
    double y = TopOf(lines, font);
    for (size_t i = 0; i < lines.size(); ++i) {
        const double space = widest - widths[i];
        const double x = alignment == MVTextAlign::Right ? space : alignment == MVTextAlign::Centre ? space / 2 : 0;
        if (isMoving) paths[i] = animator.Draw(lines[i]);
        paths[i].Translate(x, y);
        outline.Append(paths[i]);
        y += lines[i].height;
    }
    return outline;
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
