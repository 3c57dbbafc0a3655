// A painted control that scrolls. Positions for Paint and the mouse are counted from the top left of the whole content,
// so derived classes needn't care about scrolling.
#pragma once

#include <span>

#include "gui/paint/paint_control.h"

class LScrollPaintControl : public LPaintControl {
public:
    LScrollPaintControl(bool horizontally, bool vertically) : scrolls_{horizontally, vertically} {}

    void SetContentSize(platform::Size size);  // at least the visible size
    platform::Rect GetVisibleArea() const;     // in points of the content; GetSize returns its size
    void ScrollTo(platform::Point topLeft);
    void ScrollIntoView(platform::Rect area);
    // Scrolls to the first area, unless one of them is already visible.
    void ScrollToAny(std::span<const platform::Rect> areas);

protected:
    virtual void OnScroll() {}  // by the user or the program

    platform::Ref<platform::View> MakeOuterView(platform::Ref<platform::View> painted) final;

private:
    class Scroller;
    platform::ScrollView* GetScroller() const;

    const bool scrolls_[2];
};
