/*
 * Decides when a tip appears and which place it points at. OnChange compares the session with the
 * tool and path state kept from the last change, shows some tips at once and starts the timer for
 * the resting ones, while hovering over a frame handle starts the other timer. Most tips pass
 * through ShowBubbleTipAt, which checks the window, the position and the setting; the one for
 * animated text keeps its own setting.
 */
#include "canvas/canvas_tips.h"

#include <algorithm>

#include "canvas/edited_paths.h"
#include "canvas/gestures/transform_objects.h"
#include "canvas/tools/tools.h"
#include "corelib/settings/bubble_tips.h"
#include "corelib/settings/settings.h"
#include "gui/windows/window.h"
#include "platform/menu.h"

using platform::Point;

namespace {

constexpr char kPath[] = "BTCanvasShapePathShows", kProportions[] = "BTCanvasProportionsShows";
constexpr char kPanning[] = "BTCanvasPanningShows", kRotation[] = "BTCanvasShapeRotationShows";
constexpr double kRestSeconds = 10, kHandleSeconds = 3;

}  // namespace

MVCanvasTips::MVCanvasTips(MVCanvasDisplay& display) : display_(display), view_(display.GetCanvasView()) {
    // The handler captures `this`, so the display must not call it after this object is gone.
    display.onHandleHovered = [this](const MVHandle& handle) {
        // Moving to anything but a frame handle cancels the wait.
        if (!handle.IsFrame()) return handle_.stop();
        if (ShouldShowBubbleTip(kProportions, false)) handle_.start(kHandleSeconds);
    };
}

void MVCanvasTips::OnChange() {
    // The new tool is stored at once, so each switch is handled a single time.
    const MVTool tool = view_.session.GetTool(), before = std::exchange(tool_, tool);
    if (before != tool) {
        if (tool == MVTool::AnimatedText) ShowAnimatedTextTip();
        LWindow* const window = display_.GetWindow();
        if (before == MVTool::AnimatedText && window) window->HideBubbleTip();
    }
    const MVSourceComposition* const composition = view_.session.GetComposition();
    const bool isPathEdited = composition && !ListEditedPaths(*composition).empty();
    // True only when editing of a path begins. The exchange has to come first: if `isPathEdited`
    // were tested before it, closing a path would skip the exchange, and the next opening would go
    // unnoticed.
    const bool opens = !std::exchange(isPathEdited_, isPathEdited) && isPathEdited;
    // With other tools the tip would be in the way.
    if (opens && view_.session.GetTool() == MVTool::Select) ShowShapePathTip();
    // Started at each change, so the wait counts from the latest one.
    if (ShouldShowBubbleTip(kPanning, false) || ShouldShowBubbleTip(kRotation, false)) resting_.start(kRestSeconds);
}

// Takes a point relative to the canvas and returns whether the tip was shown, so that callers can
// try another one. ShouldShowBubbleTip is asked last, after everything else allows the tip.
bool MVCanvasTips::ShowBubbleTipAt(const char* key, const std::string& text, Point onCanvas) {
    const platform::Rect canvas = display_.GetScreenRect();
    LWindow* const window = display_.GetWindow();
    if (!window || !window->GetTopLevelWindow()->IsActive() || platform::isMenuOpen() || onCanvas.x < 0 ||
        onCanvas.y < 0 || onCanvas.x > canvas.w || onCanvas.y > canvas.h || !ShouldShowBubbleTip(key)) {
        return false;
    }
    window->ShowWindowBubbleTip(text, {canvas.x + onCanvas.x, canvas.y + onCanvas.y});
    return true;
}

// Shown only once, ever.
void MVCanvasTips::ShowAnimatedTextTip() {
    constexpr const char* kSetting = "ShowBubbleTipForAnimatedText";
    LWindow* const window = display_.GetWindow();
    if (!window || !ReadSettingBool("Settings", kSetting, true)) return;
    // Written only once a window exists; otherwise a switch of the tool without one would use up
    // the tip.
    WriteSetting("Settings", kSetting, "0");
    const platform::Rect canvas = display_.GetScreenRect();
    window->ShowWindowBubbleTip(FindTool(MVTool::AnimatedText).hint,
                                {canvas.x + canvas.w / 2, canvas.y + canvas.h / 2});
}

// Points at the lowest vertex.
void MVCanvasTips::ShowShapePathTip() {
    // The composition and the edited object are used without a check, so this may be called only
    // while a path is edited, as OnChange ensures.
    const MVSourceComposition& composition = *view_.session.GetComposition();
    const MVObject& object = *composition.GetEditedObject();
    const double time = object.GetLocalTime(composition.currentTime);
    std::optional<Point> lowest;
    for (const MVVertexPath* path : ListEditedPaths(composition)) {
        for (const MVPathVertex& vertex : path->GetValueAtTime(time)) {
            const Point at = view_.CompositionToView(object.LocalToWorld(vertex.point, time));
            // Canvas y grows downwards, so the greatest y is the lowest vertex. Of several at the
            // same height the first is kept: with 40, 90 and 90 it is the second vertex.
            if (!lowest || at.y > lowest->y) lowest = at;
        }
    }
    if (lowest) ShowBubbleTipAt(kPath, GetCanvasHint(view_.session), *lowest);
}

void MVCanvasTips::ShowProportionsTip() {
    // Hit-tested again, because the pointer or the view may have changed during the wait.
    const MVHandle handle = HitTestHandle(view_, display_.GetPointer(), false);
    if (!handle.IsFrame()) return;
    ShowBubbleTipAt(kProportions, kProportionsHint, PlaceHandle(view_, handle));
}

// The panning tip goes first, but only in a view zoomed in beyond 1. If it can't be shown, for
// example because its setting forbids it, the rotation tip gets its chance with the selection
// tool.
void MVCanvasTips::ShowRestingTip() {
    const MVSourceComposition* const composition = view_.session.GetComposition();
    if (!composition || view_.session.GetPlayback().IsPlaying()) return;
    const Point middle = {view_.size.w / 2, view_.size.h / 2};
    if (composition->viewZoom > 1 && ShowBubbleTipAt(kPanning, kPanningHint, middle)) return;
    if (view_.session.GetTool() == MVTool::Select) ShowRotationTip();
}

// Points at the middle of the first visible selected object.
void MVCanvasTips::ShowRotationTip() {
    const MVSourceComposition& composition = *view_.session.GetComposition();
    for (const MVObject* object : composition.GetSelectedObjects()) {
        const MVQuad quad = object->GetQuadAtTime(object->GetLocalTime(composition.currentTime));
        // The middle of the box around the corners, also for a rotated object: corners at x = 0,
        // 2, 3 and 1 give 1.5.
        const auto [left, right] = std::ranges::minmax(quad.corners, {}, &MVPoint::x);
        const auto [top, bottom] = std::ranges::minmax(quad.corners, {}, &MVPoint::y);
        const Point middle = view_.CompositionToView({(left.x + right.x) / 2, (top.y + bottom.y) / 2});
        // An object whose middle is off the canvas is refused, and the next one is tried.
        if (ShowBubbleTipAt(kRotation, BuildCanvasSelectionHint(composition, *object), middle)) return;
    }
}
