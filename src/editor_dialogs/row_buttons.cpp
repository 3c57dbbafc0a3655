/*
 * Implements two-state picture buttons and the detection of drags for timeline rows. LImageToggle
 * holds the state and PaintImageToggle draws it, so a row that paints itself and a separate
 * control look alike. The controls add hovering, redrawing and the commands sent to their window.
 */
#include "editor_dialogs/row_buttons.h"

#include <utility>

#include "gui/paint/pictures.h"
#include "gui/windows/window_view.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

// The result says whether the press counted, not the new state: switching off returns true as
// well.
bool LImageToggle::Press() {
    if (enabled) on = !on;
    return enabled;
}

void PaintImageToggle(LPaintContext& context, const LImageToggle& toggle, Rect area, bool hovered, bool focused) {
    if (toggle.enabled && (hovered || focused)) {
        look::drawPlate(context.Native(), area, look::Plate::Flat, {.hovered = hovered, .focused = focused});
    }
    context.DrawImageScaled(LoadResourceImage(toggle.on ? toggle.onPicture : toggle.offPicture), area.x, area.y, area.w,
                            area.h, toggle.enabled ? 1 : look::kFaded);
}

void LPressOrDrag::Press(Point at) {
    isPressed_ = true;
    last_ = at;
}

// The position is updated on every call, but the press is used up only by a real change of place.
// After a press at (5, 5), a move to (5, 5) gives false, one to (6, 5) gives true, and later moves
// give false until the next press.
bool LPressOrDrag::Move(Point to) { return std::exchange(last_, to) != to && std::exchange(isPressed_, false); }

// LImageToggleButton

void LImageToggleButton::Paint(LPaintContext& context) {
    PaintImageToggle(context, toggle, {0, 0, GetWidth(), GetHeight()}, hovered_, ShowsFocus());
}

void LImageToggleButton::SetHovered(bool hovered) {
    hovered_ = hovered;
    Invalidate();
}

void LImageToggleButton::Press() {
    if (!toggle.Press()) return;
    // Has to precede the command, after which no member may be touched.
    Invalidate();
    SendCommandToWindow(*GetView(), commandId);  // the command may destroy this control
}

bool LImageToggleButton::OnKeyDown(LKey key) {
    if (key != LKey(' ')) return false;
    Press();
    return true;
}

// LTimelineCaption

void LTimelineCaption::Paint(LPaintContext& context) {
    PaintImageToggle(context, picture, {0, 0, GetWidth(), GetHeight()}, hovered_);
}

void LTimelineCaption::SetHovered(bool hovered) {
    hovered_ = hovered;
    Invalidate();
}

void LTimelineCaption::OnMouseMove(Point at) {
    if (press_.Move(at)) SendCommandToWindow(*GetView(), dragCommandId);  // the command may destroy this control
}

void LTimelineCaption::OnLButtonUp(Point) {
    press_.Release();
    SendCommandToWindow(*GetView(), commandId);  // the command may destroy this control
}
