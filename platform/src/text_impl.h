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
    QString family;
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

// A text in its box. Layouts of the same text share it, but never between threads.
struct LaidText {
    LaidText(const std::string& text, const Font& font, const TextBox& box);

    const Path& outline();  // in the box; made once

    double unit;  // points to one unit of the runs
    QString shown;
    std::vector<int> bytes;  // of each unit of `shown`, and its end: where it stands in the text
    QTextLayout layout;
    std::vector<TextLayout::Line> lines;
    std::vector<Point> starts;  // of the lines: the left end of the baseline
    std::vector<QGlyphRun> runs;
    std::vector<Rect> decorations;  // underlines and strikes
    Size used;
    double width;  // of the box; of the widest line when it has no bounds

private:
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
