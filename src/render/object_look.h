// What an object looks like, ready to be painted. Working that out takes longer than all else that is read of it, and
// most objects look the same from frame to frame, wherever they move. So it stays with the object, together with what
// it was made of, until that has changed.
#pragma once

#include "model/shape_object.h"
#include "render/drawing.h"

class MVObjectLook {
public:
    static MVObjectLook& Of(const MVObject& object);  // one thread at a time for each object

    // Of shapes. Valid until the next call.
    const LPathBuilder& GetOutline(const MVObjectShape& shape, double time);
    MVDrawing::FillRef GetFill(const MVObjectShape& shape, double time, uint8_t alpha);  // null: it has none

    MVDrawing::FillRef GetFill(const LPathBuilder& outline, LGuiColorAlpha color);
    // `scale`: pixels to a unit of the outline. `shownBy`: see MVObjectPlace; each place keeps its last stroke.
    MVDrawing::FillRef GetStroke(const LPathBuilder& outline, const LLineStyle& style, double width, double scale,
                                 LGuiColorAlpha color, uint64_t shownBy);

private:
    struct Stroke {
        platform::Path outline;
        double width, scale;
        LGuiColorAlpha color;
        uint64_t shownBy;
        MVDrawing::FillRef fill;
    };

    MVVertices vertices_;
    MVPathLayout layout_;
    LPathBuilder outline_;

    MVDrawing::FillRef fill_;  // and what it was made of, besides its path:
    int32_t kind_ = 0;
    LGuiColorAlpha color_;  // of a gradient only the alpha
    MVGradient gradient_;
    double strokeWidth_ = 0;

    std::vector<Stroke> strokes_;  // the last one is the newest
};
