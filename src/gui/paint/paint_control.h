// The base of everything that draws itself: toolbars, pickers, the timeline, the canvas. Override Paint and the events
// that you take, keep the control as a member of its window, and attach it in the window's Build:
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
//   swatch_.Attach(*this, kSwatch);  // from here on a control like any other: the layout places it by its id
//
// All places and sizes are points from the control's top left. Without a window every call does nothing. Main thread
// only.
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
    virtual ~LPaintControl();  // the view goes, too
    LPaintControl(const LPaintControl&) = delete;
    LPaintControl& operator=(const LPaintControl&) = delete;

    void Attach(LWindow& window, int id);
    void DetachView();
    LWindow* GetWindow() const;       // null: not attached, or the window is ending
    platform::View* GetView() const;  // null: not attached

    // What shows. It stays known when the window has gone.
    platform::Size GetSize() const { return size_; }
    double GetWidth() const { return size_.w; }
    double GetHeight() const { return size_.h; }
    platform::Rect GetScreenRect() const;
    double GetScale() const { return scale_; }  // pixels a point, for what makes its own pixels

    void Invalidate();  // painted soon
    void Invalidate(platform::Rect area);
    void RedrawNow();  // painted before it returns
    void Enable(bool enable);
    bool IsEnabled() const;
    void SetCursor(const platform::Cursor& cursor);  // while the pointer is over it
    void SetViewOpaque(bool opaque);  // the window's colour lies under it, and nothing else shows through

    // The control's shape: what Paint draws outside doesn't show. At first, and without corners, it is the whole view.
    void SetCornerRadius(double radius);
    void SetClipPolygon(const std::vector<platform::Point>& corners);
    // An image that fills the control in place of what Paint draws. An empty one brings Paint back.
    void ShowImage(const platform::Image& image, double opacity = 1);

    bool dimsWhenDisabled = true;
    bool ignoresMouse = false;  // it goes to what the control lies in; from the next Attach on

    void PostCommand(int command, int notifyCode = 0);   // to the window, in a later pass of the event loop
    void QueueCommand(int command, int notifyCode = 0);  // to this control's OnCommand, likewise
    template <class Event>
    bool NotifyParent(const Event& event) {  // at once; true when a window took it
        return GetView() && SendMessageToWindow(*GetView(), event);
    }

    void SetCapture() { mouse_->SetCapture(); }  // moves and the release come here, wherever the pointer is
    bool HasCapture() const { return mouse_->HasCapture(); }

    virtual void OnCommand(int /*id*/, int /*notifyCode*/) {}  // chosen in a pop-up menu of this control, or queued

protected:
    virtual void Paint(LPaintContext& context) = 0;
    platform::Rect GetDirtyArea() const { return dirty_; }  // while painting: what lies outside needn't be painted

    // For Paint, to draw in units other than points. With the shape kept both axes have the same unit.
    void ScaleToDevicePixels(LPaintContext& context, platform::Size unitsPerPixel = {1, 1},
                             bool keepShape = false) const;
    void ScaleToSize(LPaintContext& context, platform::Size design,
                     bool keepShape = false) const;                   // it fills the control
    platform::Size GetPixelSize(const LPaintContext& context) const;  // of the screen's pixels, in the context's units

    virtual void OnSize(platform::Size) {}
    virtual void OnShow(bool /*visible*/) {}
    virtual void OnBackingScaleChanged(double /*scale*/) {}

    virtual void OnMouseEnter() {}
    virtual void OnMouseLeave() {}                // not before the button is released
    virtual void OnMouseMove(platform::Point) {}  // also with a button held; outside only under the capture
    virtual void OnLButtonDown(platform::Point) {}
    virtual void OnLButtonDblClk(platform::Point) {}  // in place of the second OnLButtonDown
    virtual void OnLButtonUp(platform::Point) {}
    virtual void OnRButtonDown(platform::Point) {}
    virtual void OnRButtonUp(platform::Point) {}
    virtual void OnMButtonDown(platform::Point) {}
    virtual void OnMButtonUp(platform::Point) {}
    virtual bool OnMouseWheel(platform::Point, int /*delta*/) { return false; }  // false: what it lies in scrolls
    virtual bool OnMouseHWheel(platform::Point, int /*delta*/) { return false; }
    virtual void OnCaptureLost() {}  // by a dialog, another window or a drag: the gesture ends without a release

    // It has the keyboard after a click: override what LKeyHandler offers. Tab passes it by unless it is a tab stop.
    bool ShowsFocus() const;  // the keyboard came by Tab: paint the ring

    // What the window places: the painted view itself, or another one around it.
    virtual platform::Ref<platform::View> MakeOuterView(platform::Ref<platform::View> painted) { return painted; }
    void UpdateSize(double width, double height);  // of what shows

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

LPaintControl* GetPaintControlOfView(const platform::View* view);  // or of what scrolls there; null: something else
