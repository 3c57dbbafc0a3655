// Paints single lines of the timeline, for its rows and for the picture of them that is shown during playback.
#pragma once

#include "editor/session.h"
#include "paint/paint_context.h"
#include "timeline/row_layout.h"
#include "timeline/time_scale.h"

class MVRowPainter {
public:
    MVRowPainter(LPaintContext& context, const MVSourceComposition& scene, const MVTimeScale& scale)
        : context_(context), scene_(scene), scale_(scale) {}

    // With its top at y. `width` is that of the whole panel.
    void PaintLine(const MVTimelineLine& line, bool isUnfolded, double y, double width);
    void PaintCursor(double height);  // the current time, over all lines

private:
    void PaintObjectLine(const MVTimelineLine& line, const MVObject& object, double width);
    void PaintProperty(const MVTimelineLine& line, const MVObject& object, double width);
    void PaintFold(const MVTimelineLine& line, bool isUnfolded);
    void PaintToggle(const MVTimelineLine& line, MVLineSpot spot, int onPicture, int offPicture, bool on,
                     bool enabled = true);
    void PaintButton(const MVTimelineLine& line, MVLineSpot spot, int onPicture, int offPicture);
    void PaintCaption(const MVTimelineLine& line, LGuiColor color);
    double ToX(double time) const { return kTimelineCaptionWidth + scale_.ToX(time); }

    LPaintContext& context_;
    const MVSourceComposition& scene_;
    const MVTimeScale& scale_;
};

// Where the bar of an object stands in the track, in points of the panel.
struct MVBarExtent {
    double left, right;
    double mediaLeft, mediaRight;  // with what is trimmed of a clip; the same for other objects
};
MVBarExtent GetBarExtent(const MVObject& object, const MVTimeScale& scale);
