// Many short lines in one colour, drawn at once: grids, waveforms, ticks. Without smooth edges.
#pragma once

#include "paint/paint_context.h"

class LLineBatch {
public:
    explicit LLineBatch(LGuiColor color, double width = 1, bool isDashed = false)
        : color_(color), width_(width), isDashed_(isDashed) {}

    void Add(int x1, int y1, int x2, int y2);  // through the middle of the pixels, both ends included
    void Flush(LPaintContext& context);        // draws what was added so far

private:
    LGuiColor color_;
    double width_;
    bool isDashed_;
    platform::Path path_;
};
