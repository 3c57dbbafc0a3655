/*
 * Moves the selection by a drag or by arrow-key steps; both turn canvas points into an offset in
 * the composition and hand it to MVObjectMove together with an edit.
 */
#include "canvas/gestures/move_objects.h"

#include <cmath>

namespace {

constexpr double kLeastMove = 3;  // points; a click may tremble

}  // namespace

MVMoveObjects::MVMoveObjects(const MVCanvasView& view, platform::Point pressedAt)
    : view_(view), pressedAt_(pressedAt), move_(view.session), edit_(view.session, "Переместить объект") {}

void MVMoveObjects::Move(const MVPointer& pointer) {
    const double distance = std::hypot(pointer.at.x - pressedAt_.x, pointer.at.y - pressedAt_.y);
    // The threshold holds only until the first change, so the objects can later be dragged back to
    // within 3 points of the press.
    if (!edit_.HasChanged() && distance < kLeastMove) return;
    move_.To(edit_, view_.ToComposition(pointer.at) - view_.ToComposition(pressedAt_));
    edit_.Step();
}

bool NudgeSelection(const MVCanvasView& view, int x, int y) {
    if (view.session.GetSelectedObjects().empty()) return false;
    MVEdit edit(view.session, "Измененить положение объекта", "nudge");
    // Subtracting the mapped origin leaves a pure offset, without the view's own shift.
    MVObjectMove(view.session).To(edit, view.ToComposition({1.0 * x, 1.0 * y}) - view.ToComposition({}));
    return true;
}
