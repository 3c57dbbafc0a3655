// Fonts and text layouts. Callable from any thread, but use each layout on only one. An App must exist; programs
// without a display can run it on Qt's platform "offscreen".
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/geometry.h"
#include "platform/path.h"

namespace platform {

struct FontSpec {
    std::string family;
    double size = 13;  // in points
    int weight = 400;
    bool italic = false, underline = false, strike = false;
    bool operator==(const FontSpec&) const = default;
};

class Font {
public:
    Font();  // the system font

    // If the family isn't installed, a similar one is used. If there is none, it is a common one, and `found` becomes
    // false. Letters that a font lacks come from other fonts.
    static Font make(const FontSpec& spec, bool* found = nullptr);
    static Font system(double size, bool bold = false);
    static Font label(double size);

    const FontSpec& spec() const;
    double ascent() const;
    double descent() const;
    double leading() const;
    double underlineAt() const;  // distance below the baseline
    double underlineThickness() const;

    struct Impl;
    const Impl& impl() const { return *impl_; }

private:
    explicit Font(std::shared_ptr<const Impl> impl) : impl_(std::move(impl)) {}

    std::shared_ptr<const Impl> impl_;
};

struct FontFace {
    std::string name, style;
    int weight = 400;
    bool italic = false;
};
std::vector<std::string> fontFamilies();
std::vector<FontFace> fontFaces(const std::string& family);

struct TextBox {
    enum Align { Left, Centre, Right, Justify };
    enum VAlign { Top, Middle, Bottom };
    enum Trim { None, Char, Word, Tail, MiddleDots };

    double width = 0, height = 0;  // 0 means unlimited
    int align = Left, valign = Top;
    bool wrap = false;
    Trim trim = None;
    double lineSpacing = 0, maxLineHeight = 0;
};

class TextLayout {
public:
    explicit TextLayout(std::string text, const Font& font = {}, const TextBox& box = {}, Colour colour = {});

    // The width is in percent of the font size; half of it lies inside the letters.
    void setOutline(Colour colour, double widthPercent);

    Size used() const;

    struct Line {
        int start, length;  // in bytes of the text
        double width, top, ascent, descent, leading;
    };
    std::vector<Line> lines() const;

    struct Glyph {
        int at;  // the offset of the letter in the text, in bytes
        Point origin;
        double advance;
    };
    std::vector<Glyph> glyphs() const;  // takes long for lines of thousands of letters
    std::vector<int> letters() const;   // only their offsets, at once

    // The text as a path; fill it with `winding`. The origin is the left end of the first line's baseline.
    Path outline() const;

    struct Impl;
    const Impl& impl() const { return *impl_; }

private:
    std::shared_ptr<Impl> impl_;
};

// Functions for text in all languages.
std::string composed(std::string_view text);  // joins letters and their accents into single code points
int collate(std::string_view a, std::string_view b, bool numeric, bool ignoreCase);
std::string upper(std::string_view text);
std::string lower(std::string_view text);

}  // namespace platform
