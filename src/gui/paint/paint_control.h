// The base of all controls that paint themselves: toolbars, pickers, the timeline, the canvas. Override Paint and the
// events that you need, make the control a member of its window, and attach it in the window's Build:
//
//   class LColorSwatch : public LPaintControl {
//   public:
//       LGuiColorAlpha color;
//
//   protected:
//       void Paint(LPaintContext& context) override { context.FillRect(color, 0, 0, GetWidth(), GetHeight()); }
//       void OnLButtonUp(platform::Point) override { PostCommand(kChooseColor); }
//   };
//
//   swatch_.Attach(*this, kSwatch);  // now the layout can place it by its id
//
// Positions are in points from the control's top left. Without a window, all operations do nothing. Main thread only.
#pragma once

#include <memory>
#include <vector>

#include "gui/input/mouse_handler.h"
#include "gui/keys.h"
#include "gui/windows/window_message.h"
#include "paint/paint_context.h"
#include "platform/view.h"

class LWindow;
class LPaintView;

class LPaintControl : public LKeyHandler {
public:
    LPaintControl();
    virtual ~LPaintControl();  // deletes the view, too
    LPaintControl(const LPaintControl&) = delete;
    LPaintControl& operator=(const LPaintControl&) = delete;

    void Attach(LWindow& window, int id);
    void DetachView();
    LWindow* GetWindow() const;       // null: not attached, or the window is closing
    platform::View* GetView() const;  // null: not attached

    // The visible size. It is kept after the window was closed.
    platform::Size GetSize() const { return size_; }
    double GetWidth() const { return size_.w; }
    double GetHeight() const { return size_.h; }
    platform::Rect GetScreenRect() const;
    double GetScale() const { return scale_; }  // pixels per point, for controls that make images

    void Invalidate();  // painted soon
    void Invalidate(platform::Rect area);
    void RedrawNow();  // painted before it returns
    void Enable(bool enable);
    bool IsEnabled() const;
    void SetCursor(const platform::Cursor& cursor);  // while the pointer is over it
    void SetViewOpaque(bool opaque);                 // it is painted on the window's colour

    // Clip the painting to a shape. Without a radius or corners it is the whole view.
    void SetCornerRadius(double radius);
    void SetClipPolygon(const std::vector<platform::Point>& corners);
    // Fills the control with an image, instead of calling Paint. An empty image ends that.
    void ShowImage(const platform::Image& image, double opacity = 1);

    bool dimsWhenDisabled = true;
    bool ignoresMouse = false;  // the view around it gets the events; set it before Attach

    void PostCommand(int command, int notifyCode = 0);   // to the window, in a later pass of the event loop
    void QueueCommand(int command, int notifyCode = 0);  // to this control's OnCommand, likewise
    template <class Event>
    bool NotifyParent(const Event& event) {  // at once; true: a window has handled it
        return GetView() && SendMessageToWindow(*GetView(), event);
    }

    void SetCapture() { mouse_->SetCapture(); }  // gets all moves and the release, wherever the pointer is
    bool HasCapture() const { return mouse_->HasCapture(); }

    virtual void OnCommand(int /*id*/, int /*notifyCode*/) {}  // from a pop-up menu of this control, or queued

protected:
    virtual void Paint(LPaintContext& context) = 0;
    platform::Rect GetDirtyArea() const { return dirty_; }  // the part that must be painted now

    // For Paint, to use other units than points. `keepShape`: both axes get the same unit.
    void ScaleToDevicePixels(LPaintContext& context, platform::Size unitsPerPixel = {1, 1},
                             bool keepShape = false) const;
    void ScaleToSize(LPaintContext& context, platform::Size design,
                     bool keepShape = false) const;                   // the design fills the control
    platform::Size GetPixelSize(const LPaintContext& context) const;  // of the screen's pixels, in the context's units

    virtual void OnSize(platform::Size) {}
    virtual void OnShow(bool /*visible*/) {}
    virtual void OnBackingScaleChanged(double /*scale*/) {}

    virtual void OnMouseEnter() {}
    virtual void OnMouseLeave() {}                // not before the button is released
    virtual void OnMouseMove(platform::Point) {}  // also with a button held; outside only under the capture
    virtual void OnLButtonDown(platform::Point) {}
    virtual void OnLButtonDblClk(platform::Point) {}  // instead of the second OnLButtonDown
    virtual void OnLButtonUp(platform::Point) {}
    virtual void OnRButtonDown(platform::Point) {}
    virtual void OnRButtonUp(platform::Point) {}
    virtual void OnMButtonDown(platform::Point) {}
    virtual void OnMButtonUp(platform::Point) {}
    virtual bool OnMouseWheel(platform::Point, int /*delta*/) { return false; }  // false: the view around it scrolls
    virtual bool OnMouseHWheel(platform::Point, int /*delta*/) { return false; }
    virtual void OnCaptureLost() {}  // a dialog, another window or a drag has ended the gesture: no release follows

    // A click gives it the keyboard: override the events of LKeyHandler. Tab does so only if it is a tab stop.
    bool ShowsFocus() const;  // it got the keyboard by Tab: paint the focus ring

    // The view that the window places: the painted view, or another one that contains it.
    virtual platform::Ref<platform::View> MakeOuterView(platform::Ref<platform::View> painted) { return painted; }
    void UpdateSize(double width, double height);  // of the visible part

    bool isTabStop_ = false;

private:
    friend class LPaintView;

    class Mouse;

    void ViewResized();
    void DrawInView(platform::Painter& painter, platform::Rect dirty);
    void PaintInside(platform::Painter& painter);

    platform::Weak<LPaintView> view_;
    platform::Weak<platform::View> outer_;
    const std::unique_ptr<LMouseHandler> mouse_;
    platform::Size size_;
    double scale_ = 1;
    platform::Rect dirty_;
    double cornerRadius_ = 0;
    platform::Path polygon_;
    platform::Image image_;
    double imageOpacity_ = 1;
};

LPaintControl* GetPaintControlOfView(const platform::View* view);  // or of the control that scrolls in it; null: none
