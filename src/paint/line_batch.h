// Draws many short lines of one colour at once, for grids, waveforms and ticks. The lines aren't antialiased.
#pragma once

#include "paint/paint_context.h"

class LLineBatch {
public:
    explicit LLineBatch(LGuiColor color) : color_(color) {}

    void Add(int x1, int y1, int x2, int y2);  // draws through the centres of the pixels, including both ends
    void Flush(LPaintContext& context);        // draws the lines that were added so far

private:
    LGuiColor color_;
    platform::Path path_;
};
