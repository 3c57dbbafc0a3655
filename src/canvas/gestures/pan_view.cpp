#include "canvas/gestures/pan_view.h"

#include "gui/paint/pictures.h"
#include "model/values/points.h"

MVPanView::MVPanView(const MVCanvasView& view, platform::Point pressedAt)
    : view_(view), start_(view.session.GetScene()->viewOffset - ToModel(pressedAt)) {}

void MVPanView::Move(const MVPointer& pointer) {
    MVSourceComposition* const scene = view_.session.GetScene();
    if (!scene) return;
    scene->viewOffset = start_ + ToModel(pointer.at);
    view_.session.Notify({MVChange::View});
}

platform::Cursor MVPanView::GetCursor() const { return GetResourceCursor(LPicture::CursorGrab); }
