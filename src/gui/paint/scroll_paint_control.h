// A painted control that is larger than what shows of it. Paint and the mouse count from the top left of the whole, so
// scrolling is nobody's business but the scroll bars'.
#pragma once

#include <span>

#include "gui/paint/paint_control.h"

class LScrollPaintControl : public LPaintControl {
public:
    LScrollPaintControl(bool horizontally, bool vertically) : scrolls_{horizontally, vertically} {}

    void SetContentSize(platform::Size size);  // no smaller than what shows
    platform::Rect GetVisibleArea() const;     // of the content; GetSize is its size
    void ScrollTo(platform::Point topLeft);
    void ScrollIntoView(platform::Rect area);
    void ScrollToAny(std::span<const platform::Rect> areas);  // to the first one, unless one of them shows already

protected:
    virtual void OnScroll() {}  // also by the program

    platform::Ref<platform::View> MakeOuterView(platform::Ref<platform::View> painted) final;

private:
    class Scroller;
    platform::ScrollView* GetScroller() const;

    const bool scrolls_[2];
};
