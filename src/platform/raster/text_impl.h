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

// A family at one weight, for all sizes.
struct Face {
    QString family, style;  // the style is empty if weight and slant describe it
    int weight = 400;
    bool italic = false;
    double ascent = 0, descent = 0, leading = 0, underlineAt = 0, underlineThickness = 0;  // for a font size of 1

    QFont font() const;  // at kLayoutSize
};
constexpr int kLayoutSize = 256;  // pixels; Qt doesn't keep the measures of much larger glyphs

struct Font::Impl {
    FontSpec spec;
    std::shared_ptr<const Face> face;
};

// The displayed text, and where its characters are in the original.
struct ShownText {
    QString text;
    std::vector<int> bytes;  // the byte offset of each unit of `text`

    void add(const ShownText& from, qsizetype start, qsizetype length);
    void add(QChar c, int byte);
};

// A text that was laid out in its box. Layouts of the same text share it within a thread.
class LaidText {
public:
    LaidText(const std::string& text, const Font& font, const TextBox& box);

    const Path& outline();  // in the coordinates of the box; made once

    double unit;  // points to one unit of `layout` and `runs`
    ShownText shown;
    QTextLayout layout;
    std::vector<TextLayout::Line> lines;
    std::vector<Point> starts;  // the left ends of the baselines
    std::vector<QGlyphRun> runs;
    std::vector<Rect> decorations;  // underlines and strikes
    Size used;
    double width;  // that of the box, or of the widest line if the box has none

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

// The same font at another size.
QRawFont atSize(const QRawFont& font, double pixels);

}  // namespace platform
