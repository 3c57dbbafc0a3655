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
    int GetSelectedMarker() const { return selected_; }                           // -1 if there are no markers
    void SetMarkerColor(LGuiColorAlpha color);                                    // of the selected marker
    void RemoveMarker();                                                          // removes the selected marker

    LGuiColorAlpha newColor;  // for markers that the user adds

    // Called after the user has selected another marker, moved or added a marker, released the mouse, removed a marker,
    // or double-clicked the selected one.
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
    double PlaceOf(const LMarkerBarMarker& marker) const;  // the y of the marker in the control
    int HitTest(platform::Point at) const;
    void SetHovered(int marker);
    // These call the functions above. They return false if the owner has removed the bar in the meantime.
    bool Select(int marker);
    bool MoveSelected(double position);
    void Remove(int marker);
    void RemoveByUser(int marker);
    void PaintMarker(LPaintContext& context, int index) const;

    std::vector<LMarkerBarMarker> markers_;
    int selected_ = -1, hovered_ = -1;
    bool dragging_ = false;
};
