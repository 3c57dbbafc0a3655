// The outline, fill and stroke of an object, ready to be painted. Making them takes longer than reading everything else
// of the object, and most objects move without changing their look. So they are kept with the object until the values
// change that they were made from.
#pragma once

#include "model/shape_object.h"
#include "model/text_layout.h"
#include "render/cached_image.h"
#include "render/drawing.h"

class MVObjectLook {
public:
    static MVObjectLook& Of(const MVObject& object) { return Of(object.look); }  // one thread at a time for each object
    static MVObjectLook& Of(const MVTextLine& line) { return Of(line.look); }

    // The results are valid until the next call.
    const LPathBuilder& GetOutline(const MVObjectShape& shape, double time);
    MVDrawing::FillRef GetFill(const MVObjectShape& shape, double time, uint8_t alpha);  // null: it has none

    MVDrawing::FillRef GetFill(const platform::Path& outline, bool winding, LGuiColorAlpha color);
    // `scale`: pixels to a unit of the outline. `shownBy`: see MVObjectPlace; each place keeps its last stroke.
    MVDrawing::FillRef GetStroke(const platform::Path& outline, double width, double scale, LGuiColorAlpha color,
                                 uint64_t shownBy);

    const platform::Path& GetErased(std::vector<MVObject::ErasedDisc> discs);  // the area of all of them
    const MVCachedImage& GetPicture(const platform::Image& picture);           // an emoji of a text

private:
    static MVObjectLook& Of(std::shared_ptr<void>& look);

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

    MVDrawing::FillRef fill_;  // it was made from its path and these values:
    int32_t kind_ = 0;
    LGuiColorAlpha color_;  // of a gradient only the alpha
    MVGradient gradient_;
    double strokeWidth_ = 0;

    std::vector<Stroke> strokes_;  // the last one is the newest

    struct Band {
        std::vector<MVObject::ErasedDisc> discs;
        platform::Path outline;
    };
    std::vector<MVObject::ErasedDisc> discs_;
    std::vector<Band> bands_;  // kept, since the eraser only changes the last one while it moves
    platform::Path erased_;
    std::vector<std::pair<platform::Image, std::unique_ptr<MVCachedImage>>> pictures_;
};
