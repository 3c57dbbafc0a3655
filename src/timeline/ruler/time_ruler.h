// The time ruler above the rows: ticks, the current time, bookmarks and the frames that are cached in memory. Clicks
// and drags set the current time; the wheel zooms and scrolls.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "corelib/files/chunk_file.h"
#include "editor_dialogs/gesture_control.h"
#include "gui/tool_tip.h"
#include "model/composition.h"
#include "timeline/edge_scroll.h"

class MVEdit;

class MVTimeRuler : public MVGestureControl<LPaintControl> {
public:
    MVTimeRuler(MVEditorSession& session, MVTimeScale& scale);

    // Further times to which the current time and bookmarks snap.
    std::function<std::vector<int64_t>()> collectSnapTimes;
    std::function<void()> onScaleChanged;  // called after the wheel, or a drag beyond the ends, has changed the scale
    std::function<void()> onTimeSet;       // called after the mouse has set the current time
    std::function<void(int64_t time, int bookmark)> onMenu;  // `bookmark` is an index, or -1

    int64_t ToTime(double x) const { return scale_.ToTime(x); }
    void SetTimeByUser(double x, bool snaps);
    void MoveBookmark(MVEdit& edit, size_t index, double x, bool snaps);

    void ShowTime();  // repaints only what changes with the current time

    void WriteState(LChunkFile& file) const;
    void ReadStateField(const LChunk& field);  // the times can be invalid

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override { tip_.Hide(); }
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnRButtonUp(platform::Point at) override;
    bool OnMouseWheel(platform::Point at, int delta) override;
    bool OnMouseHWheel(platform::Point at, int delta) override;
    void OnGestureEnd() override;

private:
    bool IsOnMarker(platform::Point at) const;       // the marker of the current time
    int BookmarkAt(platform::Point at) const;        // index, or -1
    int64_t Snap(int64_t time, int bookmark) const;  // of the bookmark with that index; -1: the current time
    void PaintMarker(LPaintContext& context, int64_t time);
    void PaintBookmark(LPaintContext& context, const LTimeLineBookmark& bookmark);
    void ShowTip(platform::Point at);

    MVTimeScale& scale_;
    double paintedMarkerX_ = 0;
    MVEdgeScroll edgeScroll_{scale_, [this] {
                                 MoveGesture(draggedTo_);
                                 ShowTip(draggedTo_);
                                 if (onScaleChanged) onScaleChanged();
                             }};
    LToolTip tip_;
};
