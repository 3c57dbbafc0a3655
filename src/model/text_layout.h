// Lays out formatted texts, in the units of the fonts.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "model/values/values.h"
#include "paint/font.h"
#include "platform/path.h"
#include "platform/text_parts.h"

enum class MVTextAlign : int32_t { Left, Centre, Right };  // of the lines, within the widest one

// An animation of the characters. It is complete at a `progress` of 1.
struct MVTextAnimation {
    enum Mode : int32_t {
        None,
        Motion,      // the whole text moves in from the side; done by the object
        Typewriter,  // the characters appear one after the other
        Wave,        // `length` characters rise and fall at a time, by `height` - 1 times their height
    };
    Mode mode = None;
    double progress = 1;
    double length = 1, height = 1;

    bool operator==(const MVTextAnimation&) const = default;
};

// Characters of one style. Tabs are blanks.
struct MVTextRun {
    std::string text;
    LGuiFont font;
    bool operator==(const MVTextRun& other) const;
};

// The letters of a line, from the start of its baseline. They never change, so that drawings can share them.
struct MVTextLine {
    std::vector<MVTextRun> runs;
    platform::Path outline;                       // of all letters but emoji
    std::vector<platform::TextPicture> pictures;  // emoji, in their own colours
    platform::Bounds bounds;                      // of both

    platform::Bounds GetStrokeBounds(double width) const;

    mutable std::shared_ptr<void> look;                        // kept by whoever paints it, for the next time
    mutable std::pair<double, platform::Bounds> strokeBounds;  // the last width and its result
};

// A text, ready to be painted.
class MVTextDrawing {
public:
    struct Line {
        std::shared_ptr<const MVTextLine> whole, shown;  // they differ while letters move or appear
        platform::Point place;
    };
    std::vector<Line> lines;

    void Translate(double dx, double dy);

    bool IsEmpty() const;
    platform::Bounds GetBounds(double strokeWidth = 0) const;
    std::vector<platform::TextPicture> GetPictures() const;
    const platform::Path& GetOutline() const;  // of all lines, computed at the first call; fill it with `winding`

private:
    mutable platform::Path outline_;
};

// Lines break only at line breaks in the text. `font` holds for everything that the text's formatting doesn't set. The
// origin is at the top left of the first line. Lines that are in the `last` drawing, too, aren't laid out again.
MVTextDrawing LayoutLines(const MVString& text, const LFontDescription& font, MVTextAlign alignment,
                          const MVTextAnimation& animation = {}, const MVTextDrawing& last = {});

// Where all lines begin, have their middle or end, depending on the alignment.
double GetAlignedEdge(const MVTextDrawing& drawing, MVTextAlign alignment);

// The same text for those who set it themselves: its characters, font by font. A line ends with "\n".
std::vector<MVTextRun> ListTextRuns(const MVString& text, const LFontDescription& font);
double GetFirstBaseline(const MVString& text, const LFontDescription& font);
