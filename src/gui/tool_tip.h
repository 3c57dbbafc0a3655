// A small window with a text that points at a control, or follows the pointer. For hints that appear when the pointer
// rests on a control, use SetToolTip.
//
//   LToolTip tip_;                                                // a member of the pane or the painted control
//   tip_.ShowAtPoint(*GetView(), "00:12.5", platform::pointer());  // again and again while the pointer moves
#pragma once

#include <memory>
#include <string>

#include "platform/view.h"

class LPaintContext;

class LToolTip {
public:
    enum Shape { Plain, Bubble };  // Bubble has round corners and an arrow

    explicit LToolTip(Shape shape = Plain);
    ~LToolTip();
    LToolTip(const LToolTip&) = delete;
    LToolTip& operator=(const LToolTip&) = delete;

    // Show it where it fits on the screen. It disappears after 10 seconds, when a mouse button is pressed, or when the
    // view's window loses the keyboard. It isn't shown if that window is hidden, or disabled by a modal one. An empty
    // text hides it.
    void ShowAtControl(const platform::View& control, const std::string& text);
    void ShowAtPoint(const platform::View& owner, const std::string& text, platform::Point onScreen);
    void Hide();
    bool IsShown() const;
    bool IsFor(const platform::View& view) const;  // true if it is shown for this view

    void SetMaximumWidth(double points);  // longer texts are wrapped; initially 300

private:
    class Panel;
    Panel& GetPanel();

    const Shape shape_;
    std::unique_ptr<Panel> panel_;  // created when it is first shown
};

// The tip of the view's window, which explains wrong values in controls. Null if the view isn't in a window.
LToolTip* GetBubbleTip(const platform::View& view);

// Paints such a bubble inside the area. It points at `at`.
void DrawBubble(LPaintContext& context, const std::string& text, platform::Point at, platform::Rect area);
