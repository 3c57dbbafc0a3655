/*
 * Turns mouse events into hover and press state for self-drawn controls: `follow` compares the
 * state before and after an event, redraws on a change and returns the step.
 */
#include "platform/widgets/press.h"

#include "platform/windows/view_impl.h"

namespace platform {

Press::Step Press::follow(View& control, const MouseEvent& event) {
    const Press before = *this;
    if (event.kind == MouseEvent::Enter || event.kind == MouseEvent::Exit) over = event.kind == MouseEvent::Enter;
    if (event.kind == MouseEvent::Down && event.button == 0) held = true;
    // Runs after the check for Down, so a Down event must already have its own button in
    // `event.held`, or the press would never begin.
    if (!(event.held & 1)) held = false;
    if (over != before.over || held != before.held) control.update();
    if (held != before.held) return held ? Began : Ended;
    // Dragging counts as Moved even outside the control.
    return held && event.kind == MouseEvent::Drag ? Moved : Nothing;
}

look::State Press::state(const Control& control) const {
    return {.enabled = control.enabled(), .hovered = over, .pressed = over && held, .focused = showsFocus(control)};
}

bool isClick(const View& control, const MouseEvent& event) {
    return event.kind == MouseEvent::Up && control.bounds().contains(control.fromWindow(event.window));
}

Rect drawnArea(const Control& control) {
    const Rect all = control.bounds();
    const Insets& in = control.insets;
    return {in.l, in.t, all.w - in.l - in.r, all.h - in.t - in.b};
}

}  // namespace platform
