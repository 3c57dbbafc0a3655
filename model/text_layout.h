// Formatted texts as outlines, in the units of their fonts: how text objects look.
#pragma once

#include "model/values.h"
#include "paint/path_builder.h"

enum class MVTextAlign : int32_t { Left, Centre, Right };  // of the lines, within the widest one

// Lines break at the text's own breaks alone. What its formatting says nothing about is as in `font`. The first line's
// top left is the origin.
LPathBuilder LayoutLines(const MVString& text, const LFontDescription& font, MVTextAlign alignment);
