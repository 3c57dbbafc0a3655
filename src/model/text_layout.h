// Formatted texts as outlines, in the units of their fonts: how text objects look.
#pragma once

#include "model/values/values.h"
#include "paint/path_builder.h"

enum class MVTextAlign : int32_t { Left, Centre, Right };  // of the lines, within the widest one

// What moves the characters. All of them have come to rest when `progress` is 1.
struct MVTextAnimation {
    enum Mode : int32_t {
        None,
        Motion,      // the whole text comes in from the side; that is up to its object
        Typewriter,  // the characters appear one after the other
        Wave,        // they rise and fall: `length` of them at a time, by `height` - 1 times their own height
    };
    Mode mode = None;
    double progress = 1;
    double length = 1, height = 1;

    bool operator==(const MVTextAnimation&) const = default;
};

// Lines break at the text's own breaks alone. What its formatting says nothing about is as in `font`. The first line's
// top left is the origin.
LPathBuilder LayoutLines(const MVString& text, const LFontDescription& font, MVTextAlign alignment,
                         const MVTextAnimation& animation = {});

// The same text for those who set it themselves: its characters, font by font. Tabs are blanks, and a line ends with
// "\n".
struct MVTextRun {
    std::string text;
    LGuiFont font;
};
std::vector<MVTextRun> ListTextRuns(const MVString& text, const LFontDescription& font);
double GetFirstBaseline(const MVString& text, const LFontDescription& font);
