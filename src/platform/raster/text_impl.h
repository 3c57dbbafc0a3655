// Text is laid out once, at a large size without hinting, and scaled from there. So lines break at the same words at
// every scale, and sizes such as 13.4 points keep their proportions.
#pragma once

#include <QGlyphRun>
#include <QRawFont>
#include <QTextLayout>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/text_parts.h"

namespace platform {

// A family at one weight, for all sizes.
struct Face {
    QString family, style;  // the style is empty if weight and italic describe it
    int weight = 400;
    bool italic = false;
    double ascent = 0, descent = 0, leading = 0, underlineAt = 0, underlineThickness = 0;  // for a font size of 1

    QStringList families() const;  // with another one for emoji
    QFont font() const;            // the font at kLayoutSize
};
constexpr int kLayoutSize = 256;  // in pixels; Qt doesn't keep the measures of much larger glyphs

struct Font::Impl {
    FontSpec spec;
    std::shared_ptr<const Face> face;
};

// The displayed text, and the places of its characters in the original text.
struct ShownText {
    QString text;
    std::vector<int> bytes;  // the byte offset of each unit of `text`

    void add(const ShownText& from, qsizetype start, qsizetype length);
    void add(QChar c, int byte);
    int placeOf(int byte) const;  // the index in `text`
};

// How a letter looks at the size of its font: it has either an outline or a picture. Blanks have none.
struct LetterShape {
    Path outline;
    TextPicture picture;
};
class LetterShapes {  // of a font
public:
    static LetterShapes& of(const QRawFont& font);  // valid until the next call in this thread
    explicit LetterShapes(const QRawFont& font);
    const LetterShape& get(quint32 glyph);

private:
    QRawFont font_;
    bool isThin_;  // although it should be bold
    bool hasPictures_;
    std::unordered_map<quint32, LetterShape> shapes_;
};

// A text with its layout in a box. Within a thread, layouts of the same text share this object.
class LaidText {
public:
    LaidText(const std::string& text, const Font& font, const TextBox& box);

    // These begin at the first baseline. Parts are those of `shown`.
    const Path& outline();  // computed at the first call
    Path outline(int from, int to) const;
    std::vector<TextPicture> pictures(int from, int to) const;

    double unit;  // the size in points of a unit of `layout` and `runs`
    ShownText shown;
    QTextLayout layout;
    std::vector<TextLayout::Line> lines;
    std::vector<Point> starts;  // the left ends of the baselines
    std::vector<QGlyphRun> runs;
    std::vector<Rect> decorations;  // underlines and strikes
    Size used;
    double width;  // the width of the box, or of the widest line if the box has none

private:
    double heightOf(const QTextLine& line, const TextBox& box) const;
    void fit(const TextBox& box);
    void measureLines(const TextBox& box, int textSize);
    void placeLines(const TextBox& box);
    std::vector<Rect> decorationsOf(int from, int to) const;
    // Calls add(glyph, place) for each glyph of a part.
    template <class Add>
    void eachGlyph(int from, int to, Add add) const;

    Font font_;
    QFont emojiFont_;
    Path outline_;
};

struct TextLayout::Impl {
    std::shared_ptr<LaidText> laid;
    Colour colour, outline;
    double outlinePercent = 0;
};

// Returns the emoji of a text, with a format that takes them from their own font. All other letters and symbols keep
// the font and the colour of the text, although that font has some of them, too.
QList<QTextLayout::FormatRange> emojiOf(const QString& text, const Face& face);

// Returns the letters that no italics have, with an upright format: Qt looks for them only in the italics of other
// fonts, and those of DejaVu Sans, for example, lack the Arabic letters.
QList<QTextLayout::FormatRange> uprightOf(const QString& text, const QFont& font);

// Returns the same font at another size.
QRawFont atSize(const QRawFont& font, double pixels);

}  // namespace platform
