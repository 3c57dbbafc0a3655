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
    LWindow* GetWindow() const;       // null if the control isn't attached, or the window is closing
    platform::View* GetView() const;  // null if the control isn't attached

    // The visible size. It is kept after the window was closed.
    platform::Size GetSize() const { return size_; }
    double GetWidth() const { return size_.w; }
    double GetHeight() const { return size_.h; }
    platform::Rect GetScreenRect() const;
    double GetScale() const { return scale_; }  // pixels per point, for controls that make images

    void Invalidate();  // paints soon
    void Invalidate(platform::Rect area);
    void RedrawNow();  // paints before it returns
    void Enable(bool enable);
    bool IsEnabled() const;
    void SetCursor(const platform::Cursor& cursor);  // while the pointer is over it
    void SetViewOpaque(bool opaque);                 // if true, the window's colour is painted first

    // Clip the painting to a shape. Without a radius or corners it is the whole view.
    void SetCornerRadius(double radius);
    void SetClipPolygon(const std::vector<platform::Point>& corners);
    // Fills the control with an image, instead of calling Paint. An empty image ends that.
    void ShowImage(const platform::Image& image, double opacity = 1);

    bool dimsWhenDisabled = true;
    bool ignoresMouse = false;  // if true, the view around gets the mouse events; set it before Attach

    void PostCommand(int command, int notifyCode = 0);   // sends the command to the window in a later pass of the loop
    void QueueCommand(int command, int notifyCode = 0);  // calls this control's OnCommand in a later pass
    template <class Event>
    bool NotifyParent(const Event& event) {  // sent at once; true if a window has handled it
        return GetView() && SendMessageToWindow(*GetView(), event);
    }

    void SetCapture() { mouse_->SetCapture(); }  // gets all moves and the release, wherever the pointer is
    bool HasCapture() const { return mouse_->HasCapture(); }

    // Gets commands of the control's pop-up menus, and of QueueCommand.
    virtual void OnCommand(int /*id*/, int /*notifyCode*/) {}

protected:
    virtual void Paint(LPaintContext& context) = 0;
    platform::Rect GetDirtyArea() const { return dirty_; }  // the part that must be painted now

    // Call these in Paint to use other units than points. With `keepShape`, both axes get the same unit.
    void ScaleToDevicePixels(LPaintContext& context, platform::Size unitsPerPixel = {1, 1},
                             bool keepShape = false) const;
    void ScaleToSize(LPaintContext& context, platform::Size design,
                     bool keepShape = false) const;  // `design` is the size that fills the control
    // The size of a screen pixel in the context's units.
    platform::Size GetPixelSize(const LPaintContext& context) const;

    virtual void OnSize(platform::Size) {}
    virtual void OnShow(bool /*visible*/) {}
    virtual void OnBackingScaleChanged(double /*scale*/) {}

    virtual void OnMouseEnter() {}
    virtual void OnMouseLeave() {}  // while a button is held, only called after its release
    // Also called while a button is held; outside of the control only with the capture.
    virtual void OnMouseMove(platform::Point) {}
    virtual void OnLButtonDown(platform::Point) {}
    virtual void OnLButtonDblClk(platform::Point) {}  // instead of the second OnLButtonDown
    virtual void OnLButtonUp(platform::Point) {}
    virtual void OnRButtonDown(platform::Point) {}
    virtual void OnRButtonUp(platform::Point) {}
    virtual void OnMButtonDown(platform::Point) {}
    virtual void OnMButtonUp(platform::Point) {}
    // Returns false to scroll the view around.
    virtual bool OnMouseWheel(platform::Point, int /*delta*/) { return false; }
    virtual bool OnMouseHWheel(platform::Point, int /*delta*/) { return false; }
    virtual void OnCaptureLost() {}  // a dialog, another window or a drag has ended the gesture; no release follows

    // A click gives the control the keyboard, and so does Tab if it is a tab stop. Override the events of LKeyHandler.
    bool ShowsFocus() const;  // true if the control got the keyboard by Tab: then it paints a focus ring

    // The view that the window places: the painted view, or another one that contains it.
    virtual platform::Ref<platform::View> MakeOuterView(platform::Ref<platform::View> painted) { return painted; }
    void UpdateSize(double width, double height);  // the size of the visible part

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

// Also finds a control that scrolls in the view; null if there is none.
LPaintControl* GetPaintControlOfView(const platform::View* view);
