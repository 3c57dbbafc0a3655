// The window on the desktop that belongs to an LWindow, and tells it of closing, resizing, keys and focus.
#pragma once

#include "platform/window.h"

class LWindow;

class LNativeWindow : public platform::Window {
public:
    LNativeWindow(LWindow& window, platform::Rect content, unsigned style, Kind kind);

    void Forget() { window_ = nullptr; }  // called before the LWindow is deleted or shown again

    bool closesOnEscape = false;

protected:
    ~LNativeWindow() override = default;

    bool shouldClose() override;
    void becameKey() override;
    void resignedKey() override;
    void exposedChanged(bool exposed) override;
    void resized() override;
    void restored() override;
    bool shouldZoom() override;
    platform::Rect willResize(platform::Rect from, platform::Rect to) override;
    bool keyEquivalent(const platform::KeyEvent& event) override;
    bool key(const platform::KeyEvent& event) override;
    void escape() override;

private:
    void ScaleChanged();

    LWindow* window_;
    bool wasSeen_ = false, wasZoomed_ = false;
    platform::Connection scales_, minimises_;
};
