// The background of a window, instead of the system's colour.
//
//   background_.SetBackgroundColor({225, 225, 225});
//   background_.AttachToWindow(*this);  // in Build
#pragma once

#include "gui/windows/window_view.h"
#include "paint/paint_context.h"

class LWindow;

class LOffscreenPaintBuffer {
public:
    LOffscreenPaintBuffer() = default;
    virtual ~LOffscreenPaintBuffer() { DetachFromWindow(); }
    LOffscreenPaintBuffer(const LOffscreenPaintBuffer&) = delete;
    LOffscreenPaintBuffer& operator=(const LOffscreenPaintBuffer&) = delete;

    void AttachToWindow(LWindow& window);
    void DetachFromWindow();

    // The background is empty until one of these is called.
    void SetBackgroundColor(LGuiColor color) { SetBrush(SolidBrush(color)); }
    void SetBrush(const LGuiBrush& brush);
    void SetGradient(LGuiColor first, LGuiColor second, bool vertical);
    void SetImage(const platform::Image& image);  // stretched over the window

    virtual void Invalidate();
    void RedrawNow();  // paints before it returns

    virtual void PaintBackground(LPaintContext& context);

protected:
    platform::View* GetView() const { return view_.get(); }

private:
    platform::Weak<LWindowView> view_;
    LGuiBrush brush_{.colour = {0, 0, 0, 0}};
    bool isGradient_ = false, isVertical_ = false;  // true if the gradient runs over the whole window
    platform::Image image_, stretched_;
};

// A background with painting by the derived class, which is kept as an image until Invalidate.
class LCustomPaintBuffer : public LOffscreenPaintBuffer {
public:
    void Invalidate() override;
    void PaintBackground(LPaintContext& context) final;

protected:
    virtual void PaintCustom(LPaintContext& context) = 0;

private:
    platform::Image painted_;
    double scale_ = 0;
};
