#include "app/main_controls.h"

using platform::Rect;

namespace {

enum ControlId { kTimelineSplitter = 1555, kObjectsSplitter };

}  // namespace

MVMainControls::MVMainControls(MVProject& project, MVManagerRender& render) : canvas_(project, render) {
    objectsSplitter_.SetRatio(0.25);
    timelineSplitter_.SetRatio(0.7);
}

void MVMainControls::BuildViews(LWindow& window) {
    canvas_.CreateAndFit(window);
    timelineSplitter_.Attach(window, kTimelineSplitter);
    objectsSplitter_.Attach(window, kObjectsSplitter);
}

void MVMainControls::DestroyViews() {
    objectsSplitter_.DetachView();
    timelineSplitter_.DetachView();
    canvas_.DestroyWindow();
}

void MVMainControls::Layout(Rect area) {
    timelineSplitter_.Place(area);
    const double upper = timelineSplitter_.GetPosition();
    objectsSplitter_.Place({area.x, area.y, area.w, upper});
    const double left = objectsSplitter_.GetPosition() + LMoveBar::kThickness;
    canvas_.MoveWindow({area.x + left, area.y, area.w - left, upper});
}

void MVMainControls::RefreshCanvas() { canvas_.RefreshCanvas(); }
void MVMainControls::ShowActiveComposition() { RefreshCanvas(); }
void MVMainControls::ShowComposition(MVSourceComposition*) {}
void MVMainControls::Refresh(MVSourceComposition*) { ShowActiveComposition(); }
