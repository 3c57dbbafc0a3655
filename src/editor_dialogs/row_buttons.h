// The small buttons of the timeline's rows. One control paints a whole row, so buttons there are plain values with a
// paint function. LImageToggleButton and LTimelineCaption are separate controls with the same look.
#pragma once

#include "gui/paint/paint_control.h"

struct LImageToggle {
    int onPicture = 0, offPicture = 0;  // picture numbers
    bool on = false, enabled = true;

    bool Press();  // toggles it; false if it is disabled
};
void PaintImageToggle(LPaintContext& context, const LImageToggle& toggle, platform::Rect area, bool hovered,
                      bool focused = false);

// Tells clicks from drags: the first move after a press begins a drag.
class LPressOrDrag {
public:
    void Press(platform::Point at);
    bool Move(platform::Point to);  // true if this move begins the drag
    void Release() { isPressed_ = false; }

private:
    bool isPressed_ = false;
    platform::Point last_;
};

class LImageToggleButton : public LPaintControl {
public:
    LImageToggleButton() { isTabStop_ = true; }

    LImageToggle toggle;  // redraw the control after changing it
    int commandId = 0;    // sent after each press, when `on` has changed

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseEnter() override { SetHovered(true); }
    void OnMouseLeave() override { SetHovered(false); }
    void OnLButtonDown(platform::Point) override { Press(); }
    void OnLButtonDblClk(platform::Point) override { Press(); }
    bool OnKeyDown(LKey key) override;

private:
    void SetHovered(bool hovered);
    void Press();

    bool hovered_ = false;
};

// Sends one command when it is clicked, and another one when a drag begins.
class LTimelineCaption : public LPaintControl {
public:
    LImageToggle picture;
    int commandId = 0, dragCommandId = 0;

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseEnter() override { SetHovered(true); }
    void OnMouseLeave() override { SetHovered(false); }
    void OnMouseMove(platform::Point at) override;
    void OnLButtonDown(platform::Point at) override { press_.Press(at); }
    void OnLButtonDblClk(platform::Point at) override { press_.Press(at); }
    void OnLButtonUp(platform::Point at) override;

private:
    void SetHovered(bool hovered);

    LPressOrDrag press_;
    bool hovered_ = false;
};
