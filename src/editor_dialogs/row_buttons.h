// The small buttons of the timeline's rows. One control paints a whole row, so a button there is a function that
// paints it and a few values. LImageToggleButton and LTimelineCaption are the same as separate controls.
#pragma once

#include "gui/paint/paint_control.h"

struct LImageToggle {
    int onPicture = 0, offPicture = 0;  // by number
    bool on = false, enabled = true;

    bool Press();  // by the user. False: it is disabled
};
void PaintImageToggle(LPaintContext& context, const LImageToggle& toggle, platform::Rect area, bool hovered,
                      bool focused = false);

// Tells a click from a drag. A press that moves begins a drag, once.
class LPressOrDrag {
public:
    void Press(platform::Point at);
    bool Move(platform::Point to);  // true: the drag begins now
    void Release() { isPressed_ = false; }

private:
    bool isPressed_ = false;
    platform::Point last_;
};

class LImageToggleButton : public LPaintControl {
public:
    LImageToggleButton() { isTabStop_ = true; }

    LImageToggle toggle;  // redraw it after a change
    int commandId = 0;    // sent for every press, after `on` has changed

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

// Sends one command when it is let go, and another one when the user begins to drag it.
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
