// Lays out formatted texts, in the units of the fonts.
#pragma once

#include "model/values/values.h"
#include "paint/path_builder.h"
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

// A text, ready to be painted.
struct MVTextDrawing {
    LPathBuilder outline;                         // of all letters but emoji
    std::vector<platform::TextPicture> pictures;  // emoji, in their own colours

    bool IsEmpty() const { return outline.IsEmpty() && pictures.empty(); }
    platform::Bounds GetBounds() const;
    void Translate(double dx, double dy);
};

// Lines break only at line breaks in the text. `font` holds for everything that the text's formatting doesn't set. The
// origin is at the top left of the first line.
MVTextDrawing LayoutLines(const MVString& text, const LFontDescription& font, MVTextAlign alignment,
                          const MVTextAnimation& animation = {});

// The same text for those who set it themselves: its characters, font by font. Tabs are blanks, and a line ends with
// "\n".
struct MVTextRun {
    std::string text;
    LGuiFont font;
};
std::vector<MVTextRun> ListTextRuns(const MVString& text, const LFontDescription& font);
double GetFirstBaseline(const MVString& text, const LFontDescription& font);
