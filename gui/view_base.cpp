/*
 * Passes a view's mouse events to one handler, but holds back an Exit that comes with a button
 * down until the last button is released.
 */
#include "gui/view_base.h"

#include <utility>

#include "gui/mouse_handler.h"

using platform::MouseEvent;

LViewBase::~LViewBase() { SetMouseHandler(nullptr); }

void LViewBase::SetMouseHandler(LMouseHandler* handler) {
    handler_ = handler;
    leaveIsDue_ = false;
}

// Who presses a button inside stays inside until the release.
bool LViewBase::mouse(const MouseEvent& event) {
    if (!handler_) return false;
    if (event.kind == MouseEvent::Enter && std::exchange(leaveIsDue_, false)) return true;
    if (event.kind == MouseEvent::Exit && event.held) return leaveIsDue_ = true;

    const bool taken = handler_->HandleMouse(event);
    // Handling the Up may have called SetMouseHandler, so handler_ is read again before the
    // held-back Exit follows.
    if (event.kind == MouseEvent::Up && !event.held && handler_ && std::exchange(leaveIsDue_, false)) {
        MouseEvent left = event;
        left.kind = MouseEvent::Exit;
        handler_->HandleMouse(left);
    }
    return taken;
}
