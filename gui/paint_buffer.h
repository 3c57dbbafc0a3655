// What a window shows behind its controls, in place of the system's colour.
//
//   background_.SetBackgroundColor({225, 225, 225});
//   background_.AttachToWindow(*this);  // in Build
#pragma once

#include <functional>
#include <variant>

#include "paint/paint_context.h"
#include "platform/view.h"

class LWindow;

class LOffscreenPaintBuffer {
public:
    LOffscreenPaintBuffer() = default;
    virtual ~LOffscreenPaintBuffer() { DetachFromWindow(); }
    LOffscreenPaintBuffer(const LOffscreenPaintBuffer&) = delete;
    LOffscreenPaintBuffer& operator=(const LOffscreenPaintBuffer&) = delete;

    void AttachToWindow(LWindow& window);
    void DetachFromWindow();

    void SetBackgroundColor(LGuiColor color);
    void SetBrush(const LGuiBrush& brush);
    void SetPicture(const platform::Image& picture);  // stretched
    void SetGradient(LGuiColor first, LGuiColor second, bool vertical);

    void Invalidate();
    void RedrawNow();  // painted before it returns

    void PaintBackground(platform::Painter& painter, platform::Rect bounds);

protected:
    virtual void PaintCustom(LPaintContext&) {}  // over the background

private:
    struct Gradient {
        LGuiColor first, second;
        bool vertical;
    };

    platform::Weak<platform::View> view_;
    std::variant<std::monostate, LGuiColor, LGuiBrush, platform::Image, Gradient> background_;
};
