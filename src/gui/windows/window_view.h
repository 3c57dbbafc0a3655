// The view that contains everything inside a window.
#pragma once

#include <vector>

#include "gui/tool_tip.h"
#include "gui/windows/view_base.h"

class LOffscreenPaintBuffer;
class LWindow;

namespace platform {
class Window;
}

class LWindowView : public LViewBase {
public:
    LWindowView(LWindow& window, platform::Rect frame);

    LWindow* GetWindow() const { return window_; }  // null if the window is closed
    void Unbind() { window_ = nullptr; }

    void SetBackground(LOffscreenPaintBuffer* background);  // null for the system's colour
    LOffscreenPaintBuffer* GetBackground() const { return background_; }

    LToolTip bubbleTip{LToolTip::Bubble};

    // Also disables all controls, and later enables those that were enabled before.
    bool enabled() const override { return enabled_; }
    void setEnabled(bool enabled) override;

protected:
    ~LWindowView() override = default;
    void draw(platform::Painter& painter, platform::Rect dirty) override;
    void frameChanged() override;
    void shownChanged(bool shown) override;  // the bubble goes together with the page it belongs to
    bool mouse(const platform::MouseEvent& event) override;
    bool key(const platform::KeyEvent& event) override;

private:
    LWindow* window_;
    LOffscreenPaintBuffer* background_ = nullptr;
    bool enabled_ = true;
    std::vector<platform::Weak<platform::View>> disabledBefore_;
};

LWindow* GetWindowOfView(const platform::View* view);  // the innermost window around the view, or null

// Takes the keyboard from a text field, which then commits what the user has typed.
void EndTyping(platform::Window& window);

// They do nothing if the view isn't in a window, or if the window is about to close. Sending then returns false.
bool SendCommandToWindow(const platform::View& from, int command, int notifyCode = 0);
void PostCommandToWindow(const platform::View& from, int command, int notifyCode = 0);
