// Mouse events for painted controls, and for windows that handle clicks outside of their controls.
//
// Handlers return true if they have used the event. Otherwise the view around this one gets it. Positions are in points
// from the top left of the view.
#pragma once

#include <memory>

#include "gui/windows/view_base.h"
#include "platform/events.h"

class LWindow;

class LMouseHandler {
public:
    LMouseHandler() = default;
    virtual ~LMouseHandler() { Detach(); }
    LMouseHandler(const LMouseHandler&) = delete;
    LMouseHandler& operator=(const LMouseHandler&) = delete;

    void Attach(LWindow& window);  // gets the events that no control has used
    void Watch(LWindow& window);   // gets all events of the window before its controls
    void AttachTo(LViewBase& view);
    void Detach();

    // Until ReleaseMouseCapture is called, the handler gets all moves and releases, wherever the pointer is.
    void SetCapture();
    bool HasCapture() const;

    bool HandleMouse(const platform::MouseEvent& event);  // called by views

protected:
    virtual bool OnMouseEnter() { return false; }
    virtual bool OnMouseLeave() { return false; }  // while a button is held, only called after its release
    virtual bool OnMouseMove(platform::Point) { return false; }  // also called while a button is held
    virtual bool OnLButtonDown(platform::Point) { return false; }
    virtual bool OnLButtonDblClk(platform::Point) { return false; }  // instead of the second OnLButtonDown
    virtual bool OnLButtonUp(platform::Point) { return false; }
    virtual bool OnRButtonDown(platform::Point) { return false; }
    virtual bool OnRButtonUp(platform::Point) { return false; }
    virtual bool OnMButtonDown(platform::Point) { return false; }
    virtual bool OnMButtonUp(platform::Point) { return false; }
    // Positive for up; one notch of the wheel is 8.
    virtual bool OnMouseWheel(platform::Point, int /*delta*/) { return false; }
    virtual bool OnMouseHWheel(platform::Point, int /*delta*/) { return false; }

private:
    bool HandlePress(const platform::MouseEvent& event, platform::Point at);
    bool HandleRelease(const platform::MouseEvent& event, platform::Point at);

    platform::Weak<platform::View> view_;
    std::unique_ptr<platform::EventFilter> watch_;
};

void ReleaseMouseCapture();
