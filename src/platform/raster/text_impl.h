// Text is laid out once at a large size without hinting and scaled from there, so that lines break alike at every
// scale and sizes such as 13.4 points keep their proportions.
#pragma once

#include <QGlyphRun>
#include <QRawFont>
#include <QTextLayout>
#include <memory>
#include <string>
#include <vector>

#include "platform/text.h"

namespace platform {

// One family at one weight, whatever the size.
struct Face {
    QString family, style;  // the style is named only where weight and slant don't tell: "Condensed"
    int weight = 400;
    bool italic = false;
    double ascent = 0, descent = 0, leading = 0, underlineAt = 0, underlineThickness = 0;  // of a size of 1

    QFont font() const;  // at the size that texts are laid out in
};
constexpr int kLayoutSize = 256;  // pixels; of much larger fonts Qt measures every glyph anew

struct Font::Impl {
    FontSpec spec;
    std::shared_ptr<const Face> face;
};

// A text as it is shown, with the way back to its bytes.
struct ShownText {
    QString text;
    std::vector<int> bytes;  // where each unit of `text` stands

    void add(const ShownText& from, qsizetype start, qsizetype length);
    void add(QChar c, int byte);
};

// A text in its box. Layouts of the same text share it, but never between threads.
class LaidText {
public:
    LaidText(const std::string& text, const Font& font, const TextBox& box);

    const Path& outline();  // in the box; made once

    double unit;  // points to one unit of `layout` and `runs`
    ShownText shown;
    QTextLayout layout;
    std::vector<TextLayout::Line> lines;
    std::vector<Point> starts;  // of the lines: the left end of the baseline
    std::vector<QGlyphRun> runs;
    std::vector<Rect> decorations;  // underlines and strikes
    Size used;
    double width;  // of the box; of the widest line when it has no bounds

private:
    double heightOf(const QTextLine& line, const TextBox& box) const;
    void fit(const TextBox& box);
    void measureLines(const TextBox& box, int textSize);
    void placeLines(const Font& font, const TextBox& box);

    Path outline_;
};

struct TextLayout::Impl {
    std::shared_ptr<LaidText> laid;
    Colour colour, outline;
    double outlinePercent = 0;
};

// The same font at the size in pixels at which it is to be painted.
QRawFont atSize(const QRawFont& font, double pixels);

}  // namespace platform
