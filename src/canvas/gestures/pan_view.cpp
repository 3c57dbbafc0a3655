#include "canvas/gestures/pan_view.h"

#include "gui/paint/pictures.h"
#include "model/values/points.h"

MVPanView::MVPanView(const MVCanvasView& view, platform::Point pressedAt)
    : view_(view), start_(view.session.GetComposition()->viewOffset - ToModel(pressedAt)) {}

void MVPanView::Move(const MVPointer& pointer) {
    MVSourceComposition* const composition = view_.session.GetComposition();
    if (!composition) return;
    composition->viewOffset = start_ + ToModel(pointer.at);
    view_.session.Notify({MVChange::View});
}

platform::Cursor MVPanView::GetCursor() const { return GetResourceCursor(LPicture::CursorGrab); }
