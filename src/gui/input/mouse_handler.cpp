#include "gui/input/mouse_handler.h"

#include <cmath>

#include "gui/windows/window.h"

using platform::MouseEvent;
using platform::Point;

namespace {

constexpr int kNotch = 8;  // for one notch of the wheel

// Rounds away from 0, so that even the smallest move of a touch pad is a step.
int StepsOf(double delta, bool precise) {
    const int steps = static_cast<int>(delta < 0 ? std::floor(delta) : std::ceil(delta));
    return precise ? steps : steps * kNotch;
}

// With Super the left button acts as the right one, for mice with a single button. The release must do the same as the
// press, even if Super was pressed or released in between: otherwise a drag would never end.
bool isLeftActingAsRight = false;

bool IsRightButton(const MouseEvent& event) {
    if (event.button == 0 && event.kind == MouseEvent::Down) isLeftActingAsRight = event.mods & platform::ControlKey;
    return event.button == 1 || (event.button == 0 && isLeftActingAsRight);
}

}  // namespace

void LMouseHandler::Attach(LWindow& window) {
    if (window.GetView()) AttachTo(*window.GetView());
}

void LMouseHandler::AttachTo(LViewBase& view) {
    Detach();
    view_ = &view;
    view.SetMouseHandler(this);
}

void LMouseHandler::Watch(LWindow& window) {
    Detach();
    view_ = window.GetView();
    watch_ = std::make_unique<platform::EventFilter>(
        [this](const MouseEvent& event) { return view_ && event.target == view_->window() && HandleMouse(event); },
        nullptr);
}

void LMouseHandler::Detach() {
    if (HasCapture()) ReleaseMouseCapture();
    auto* const view = dynamic_cast<LViewBase*>(view_.get());
    if (view && view->GetMouseHandler() == this) view->SetMouseHandler(nullptr);
    watch_ = nullptr;
    view_ = {};
}

void LMouseHandler::SetCapture() {
    if (view_) platform::capture::take(*view_.get());
}

bool LMouseHandler::HasCapture() const { return view_ && platform::capture::holder() == view_.get(); }

void ReleaseMouseCapture() { platform::capture::release(); }

bool LMouseHandler::HandleMouse(const MouseEvent& event) {
    if (!view_) return false;
    const Point at = view_->fromWindow(event.window);
    switch (event.kind) {
        case MouseEvent::Enter: return OnMouseEnter();
        case MouseEvent::Exit: return OnMouseLeave();
        case MouseEvent::Move:
        case MouseEvent::Drag: return OnMouseMove(at);
        case MouseEvent::Down: return HandlePress(event, at);
        case MouseEvent::Up: return HandleRelease(event, at);
        case MouseEvent::Wheel: break;
    }
    return event.dy != 0 ? OnMouseWheel(at, StepsOf(event.dy, event.precise))
                         : event.dx != 0 && OnMouseHWheel(at, StepsOf(event.dx, event.precise));
}

bool LMouseHandler::HandlePress(const MouseEvent& event, Point at) {
    if (event.button == 2) return OnMButtonDown(at);
    if (IsRightButton(event)) return OnRButtonDown(at);
    return event.clicks == 2 ? OnLButtonDblClk(at) : OnLButtonDown(at);
}

bool LMouseHandler::HandleRelease(const MouseEvent& event, Point at) {
    if (event.button == 2) return OnMButtonUp(at);
    return IsRightButton(event) ? OnRButtonUp(at) : OnLButtonUp(at);
}
