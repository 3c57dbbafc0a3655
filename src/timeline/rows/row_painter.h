// Paints single lines of the timeline, for its rows and for the image of them that is shown during playback.
#pragma once

#include <functional>
#include <string>

#include "editor/session.h"
#include "paint/paint_context.h"
#include "timeline/rows/row_layout.h"
#include "timeline/time_scale.h"

class MVRowPainter {
public:
    // What lies outside of `dirty` needn't be painted.
    MVRowPainter(LPaintContext& context, const MVSourceComposition& composition, const MVTimeScale& scale,
                 platform::Rect dirty);

    std::function<bool(const MVObject& object)> isFileMissing;  // of an image, video or sound
    std::function<bool(const MVObject& object)> lacksMemory;    // to be kept with its effects

    // With its top at y. `width` is that of the whole panel.
    void PaintLine(const MVTimelineLine& line, bool isUnfolded, double y, double width);
    void PaintFrameGrid(double height, double width);  // where single frames can be told apart
    void PaintCursor(double height);                   // the current time, over all lines
    static double GetCursorX(const MVTimeScale& scale, int64_t time);

private:
    void PaintObjectLine(const MVTimelineLine& line, const MVObject& object);
    void PaintBar(const MVObject& object);
    void PaintOnBar(const std::string& text, LGuiColor color, double left, double right);
    void PaintKeys(const MVObject& object, MVAnimationBase& parameter);
    void PaintProperty(const MVTimelineLine& line, const MVObject& object, const MVAnimationBase& parameter);
    void PaintFold(const MVTimelineLine& line, bool isUnfolded);
    void PaintToggle(const MVTimelineLine& line, MVLineSpot spot, int onPicture, int offPicture, bool on,
                     bool enabled = true);
    void PaintButton(const MVTimelineLine& line, MVLineSpot spot, int onPicture, int offPicture);
    void PaintCaption(const MVTimelineLine& line, LGuiColor color);
    double ToX(double time) const { return kTimelineCaptionWidth + scale_.ToX(time); }

    LPaintContext& context_;
    const MVSourceComposition& composition_;
    const MVTimeScale& scale_;
    const platform::Rect dirty_;
    const bool hasNames_, hasWhiteWarnings_, hasNestedColor_, tintsNumbers_;
    const MVObject* object_ = nullptr;  // of the line before
};

// Where the bar of an object stands in the track, in points of the panel.
struct MVBarExtent {
    double left, right;
    double mediaLeft, mediaRight;  // with what is trimmed of a clip; the same for other objects
};
MVBarExtent GetBarExtent(const MVObject& object, const MVTimeScale& scale);
