// The view that holds all that a window shows.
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

    LWindow* GetWindow() const { return window_; }  // null: the window has let go of it
    void Unbind() { window_ = nullptr; }

    void SetBackground(LOffscreenPaintBuffer* background);  // null: the system's colour
    LOffscreenPaintBuffer* GetBackground() const { return background_; }

    LToolTip bubbleTip{LToolTip::Bubble};

    // Disabled, all controls are; enabled again, only those that were before.
    bool enabled() const override { return enabled_; }
    void setEnabled(bool enabled) override;

protected:
    ~LWindowView() override = default;
    void draw(platform::Painter& painter, platform::Rect dirty) override;
    void frameChanged() override;
    bool mouse(const platform::MouseEvent& event) override;
    bool key(const platform::KeyEvent& event) override;

private:
    LWindow* window_;
    LOffscreenPaintBuffer* background_ = nullptr;
    bool enabled_ = true;
    std::vector<platform::Weak<platform::View>> disabledBefore_;
};

LWindow* GetWindowOfView(const platform::View* view);  // the nearest one that the view lies in; null: none

// Commits what the user is typing there, before something else begins.
void EndTyping(platform::Window& window);

// True when a window took the command; the views of a window that is ending have none.
bool SendCommandToWindow(const platform::View& from, int command, int notifyCode = 0);
void PostCommandToWindow(const platform::View& from, int command, int notifyCode = 0);
