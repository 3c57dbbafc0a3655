/*
 * Shifts the composition's view offset along with the pointer once a drag has begun, and passes a
 * release without a drag to onClick if that is set.
 */
#include "canvas/gestures/pan_view.h"

#include "gui/paint/pictures.h"

// With an offset of 100 and a press at 30, start_ is 70, so a pointer at 50 gives an offset of
// 120.
MVPanView::MVPanView(const MVCanvasView& view, platform::Point pressedAt)
    : view_(view), start_(view.session.GetComposition()->viewOffset - pressedAt), drag_(pressedAt) {}

void MVPanView::Move(const MVPointer& pointer) {
    MVSourceComposition* const composition = view_.session.GetComposition();
    if (!composition || !drag_.HasBegun(pointer.at)) return;
    hasMoved_ = true;
    composition->viewOffset = start_ + pointer.at;
    view_.session.Notify({MVChange::View});
}

void MVPanView::Finish(const MVPointer& pointer) {
    if (IsSelecting()) onClick(pointer);
}

platform::Cursor MVPanView::GetCursor() const { return GetResourceCursor(LPicture::CursorGrab); }
