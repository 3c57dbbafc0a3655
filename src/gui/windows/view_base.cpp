#include "gui/windows/view_base.h"

#include <utility>

#include "gui/input/mouse_handler.h"

using platform::MouseEvent;

LViewBase::~LViewBase() { SetMouseHandler(nullptr); }

void LViewBase::SetMouseHandler(LMouseHandler* handler) {
    handler_ = handler;
    inside_ = leaveIsDue_ = false;
    pressed_ = 0;
}

bool LViewBase::mouse(const MouseEvent& event) {
    if (!handler_ || !IsHandlers(event)) return false;
    const bool taken = handler_->HandleMouse(event);
    if (!event.held) TellDueLeave();
    return taken;
}

void LViewBase::captureLost() {
    pressed_ = 0;
    TellDueLeave();
}

void LViewBase::TellDueLeave() {
    if (!handler_ || !std::exchange(leaveIsDue_, false)) return;
    inside_ = false;
    handler_->HandleMouse({.kind = MouseEvent::Exit});
}

// True if the handler gets the event. A disabled view gets no new press, but still the end of an earlier one. While a
// button that was pressed inside is held, the pointer counts as inside.
bool LViewBase::IsHandlers(const MouseEvent& event) {
    const bool isCaptured = platform::capture::holder() == this;
    const unsigned button = 1U << event.button;
    switch (event.kind) {
        case MouseEvent::Enter:
            if (std::exchange(leaveIsDue_, false)) return false;
            return inside_ = enabled();
        case MouseEvent::Exit:
            leaveIsDue_ = inside_ && event.held;
            if (leaveIsDue_) return false;
            return std::exchange(inside_, false);
        case MouseEvent::Down:
            if (enabled()) pressed_ |= button;
            return enabled();
        case MouseEvent::Drag: return pressed_ || isCaptured;
        case MouseEvent::Up: return std::exchange(pressed_, pressed_ & ~button) & button || isCaptured;
        default: return enabled();
    }
}
