// The rows of the timeline: a line for each object and, below unfolded ones, for what it has. One control paints them
// all and takes the mouse; what a drag does is up to its gesture.
#pragma once

#include <optional>

#include "corelib/files/chunk_file.h"
#include "editor/gesture.h"
#include "editor/pane_refresh.h"
#include "gui/paint/scroll_paint_control.h"
#include "timeline/row_layout.h"
#include "timeline/time_scale.h"

class MVPanelComposition : public LScrollPaintControl {
public:
    // The scale belongs to the pane; Invalidate when it has changed.
    MVPanelComposition(MVEditorSession& session, MVTimeScale& scale);

    void Rebuild();  // after a change of the composition, or of what is unfolded
    const std::vector<MVTimelineLine>& GetLines() const { return lines_; }

    void Unfold(const MVRowId& row, bool unfold = true);
    bool IsUnfolded(const MVRowId& row) const { return unfolded_.contains(row); }
    void UnfoldAll(bool unfold);
    void ScrollToObject(MVSerial object);

    // Of the ends and keys of objects that aren't selected, in the time of the composition.
    std::vector<int64_t> CollectSnapTimes() const;

    void WriteState(LChunkFile& file) const;
    bool ReadStateField(const LChunk& field);  // false: it is somebody else's

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override;
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;
    void OnCaptureLost() override { gesture_.Cancel(); }

private:
    struct Hit {
        size_t line = 0;
        MVLineSpot spot = MVLineSpot::None;
        platform::Point at;  // from the top left of the line
    };
    std::optional<Hit> HitTest(platform::Point at) const;  // none: below the last line
    double GetTop(size_t line) const { return tops_[line]; }
    void ShowHovered(MVSerial object);
    void PressTrack(const Hit& hit, const MVPointer& pointer);
    void PaintHint(LPaintContext& context) const;

    MVEditorSession& session_;
    MVTimeScale& scale_;
    MVUnfoldedRows unfolded_;
    std::vector<MVTimelineLine> lines_;
    std::vector<double> tops_;  // of each line, and the end of the last one
    MVGestureHolder gesture_;
    MVPaneRefresh refresh_;
};
