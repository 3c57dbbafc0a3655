// Paints single lines of the timeline.
#pragma once

#include <functional>
#include <string>

#include "editor/session.h"
#include "paint/paint_context.h"
#include "timeline/rows/row_layout.h"
#include "timeline/time_scale.h"

class MVRowPainter {
public:
    // Painting outside `dirty` may be skipped.
    MVRowPainter(LPaintContext& context, const MVSourceComposition& composition, const MVTimeScale& scale,
                 platform::Rect dirty);

    std::function<bool(const MVObject& object)> isFileMissing;  // for images, videos and sounds
    // True if the object's rendered effects don't fit into memory.
    std::function<bool(const MVObject& object)> lacksMemory;

    MVLineSpot hoveredButton = MVLineSpot::None;  // on the line that is painted next
    bool areTracksCovered = false;                // true if another control lies over bars and keys

    // `y` is the top of the line, `width` the width of the panel.
    void PaintLine(const MVTimelineLine& line, bool isUnfolded, double y, double width);
    void PaintFrameGrid(double height, double width);  // only if single frames are wide enough to be seen
    void PaintCursor(double height);                   // the line of the current time, across all rows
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
    const MVObject* object_ = nullptr;  // the object of the previous line
};

// The horizontal extent of an object's bar, in points of the panel.
struct MVBarExtent {
    double left, right;
    double mediaLeft, mediaRight;  // including the trimmed parts of a clip; equal to the bar for other objects
};
MVBarExtent GetBarExtent(const MVObject& object, const MVTimeScale& scale);
