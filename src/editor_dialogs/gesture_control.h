// The base of painted controls in which users drag. The control starts a gesture when the mouse is pressed, and the
// rest of the drag is handled here.
//
//   void MVCurveEditor::OnLButtonDown(Point at) {
//       StartGesture(std::make_unique<MVCurveDrag>(session_, FindMark(at), at));
//   }
#pragma once

#include "editor/gesture.h"
#include "gui/paint/paint_control.h"

template <class Control>  // LPaintControl or a class derived from it
class MVGestureControl : public Control {
public:
    // Both keep what the drag has changed.
    bool CancelDrag() {  // false if nothing is being dragged
        if (!gesture_) return false;
        ReleaseMouseCapture();
        OnCaptureLost();
        return true;
    }
    void EndDrag() {  // for a command, which applies to what is being clicked although the button is still held
        if (!gesture_) return;
        const platform::Point at = this->GetView()->fromScreen(platform::pointer());
        ReleaseMouseCapture();
        OnGestureEnd();
        gesture_.EndForCommand(MVPointer::Now({at.x - gestureLeft_, at.y}));
    }

protected:
    template <class... Arguments>
    explicit MVGestureControl(MVEditorSession& session, Arguments... arguments)
        : Control(arguments...), session_(session), gesture_(session) {}

    void StartGesture(std::unique_ptr<MVGesture> gesture, double left = 0) {  // the gesture counts x from `left`
        if (!gesture) return;
        gestureLeft_ = left;
        gesture_.Start(std::move(gesture));
        this->SetCapture();
        this->SetCursor(gesture_.Get()->GetCursor());
    }
    void MoveGesture(platform::Point at) {
        draggedTo_ = at;
        gesture_.Move(MVPointer::Now({at.x - gestureLeft_, at.y}));
    }
    virtual void OnGestureEnd() {}  // called before the gesture finishes or is cancelled

    void OnMouseMove(platform::Point at) override { MoveGesture(at); }
    void OnLButtonUp(platform::Point at) override {
        if (this->HasCapture()) ReleaseMouseCapture();
        OnGestureEnd();
        gesture_.Finish(MVPointer::Now({at.x - gestureLeft_, at.y}));
    }
    void OnCaptureLost() override {
        OnGestureEnd();
        gesture_.Cancel();
    }

    MVEditorSession& session_;
    MVGestureHolder gesture_;
    platform::Point draggedTo_;  // where the gesture was moved to last
    double gestureLeft_ = 0;
};
