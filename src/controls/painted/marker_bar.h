// Edits the colours of a gradient: a vertical bar that shows it, with a marker for each colour. The user drags markers,
// adds one by clicking beside the others, and removes one by a right click or Delete.
#pragma once

#include <functional>
#include <vector>

#include "corelib/base/color.h"
#include "gui/paint/paint_control.h"

struct LMarkerBarMarker {
    double position = 0;  // 0 at the top, 1 at the bottom
    LGuiColorAlpha color;
    bool operator==(const LMarkerBarMarker&) const = default;
};

class LMarkerBarControl : public LPaintControl {
public:
    static constexpr size_t kMaximumMarkers = 18;  // the most that the user can add

    LMarkerBarControl() { isTabStop_ = true; }

    void SetMarkers(std::vector<LMarkerBarMarker> markers);                       // selects the first one
    const std::vector<LMarkerBarMarker>& GetMarkers() const { return markers_; }  // sorted from the top
    int GetSelectedMarker() const { return selected_; }                           // -1: there are none
    void SetMarkerColor(LGuiColorAlpha color);                                    // of the selected one
    void RemoveMarker();                                                          // the selected one

    LGuiColorAlpha newColor;  // for markers that the user adds

    // By the user: another marker is selected; markers moved or came; the button went up; a marker has gone; a double
    // click on the selected one.
    std::function<void()> onSelect, onChange, onDragEnd, onRemove, onOpen;

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override { Invalidate(); }
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override { SetHovered(-1); }
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonUp(platform::Point at) override;
    void OnCaptureLost() override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override { return OnKeyDown(key); }

private:
    platform::Rect GetBar() const;
    double PlaceOf(const LMarkerBarMarker& marker) const;  // its height in the control
    int HitTest(platform::Point at) const;
    void SetHovered(int marker);
    // Both tell the owner. False: it has taken the bar away.
    bool Select(int marker);
    bool MoveSelected(double position);
    void Remove(int marker);
    void RemoveByUser(int marker);
    void PaintMarker(LPaintContext& context, int index) const;

    std::vector<LMarkerBarMarker> markers_;
    int selected_ = -1, hovered_ = -1;
    bool dragging_ = false;
};
