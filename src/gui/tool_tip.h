// A small window with a text that points at a control, or stands beside the pointer and follows it. For plain hints
// that only appear while the pointer rests, SetToolTip is enough.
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
    enum Shape { Plain, Bubble };  // Bubble: rounded, with an arrow

    explicit LToolTip(Shape shape = Plain);
    ~LToolTip();
    LToolTip(const LToolTip&) = delete;
    LToolTip& operator=(const LToolTip&) = delete;

    // Both place it where it fits on the screen. It goes with the next press of a mouse button, when the view's window
    // loses the keyboard, and after 10 seconds. Over a window that is hidden, or lies under a modal one, it doesn't
    // show. An empty text hides it.
    void ShowAtControl(const platform::View& control, const std::string& text);
    void ShowAtPoint(const platform::View& owner, const std::string& text, platform::Point onScreen);
    void Hide();
    bool IsShown() const;
    bool IsFor(const platform::View& view) const;  // it shows, and was shown for this view

    void SetMaximumWidth(double points);  // longer texts wrap; 300 at first

private:
    class Panel;
    Panel& GetPanel();

    const Shape shape_;
    std::unique_ptr<Panel> panel_;  // made when it is first needed
};

// The one with which every window tells what is wrong with a control's value. Null: the view lies in no window.
LToolTip* GetBubbleTip(const platform::View& view);

// The same bubble as a part of a painting: it points at `at` and stays inside the area.
void DrawBubble(LPaintContext& context, const std::string& text, platform::Point at, platform::Rect area);
