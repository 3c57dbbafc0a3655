// Drags a key or the end of a handle in the curve editor. Other selected keys of the property move along with the key;
// a handle changes the shape of the curve up to the next key.
#pragma once

#include <functional>

#include "editor/drag_start.h"
#include "editor/gesture.h"
#include "timeline/curves/curves.h"
#include "timeline/keys/key_drag.h"

class MVCurveDrag : public MVGesture {
public:
    // `plane` is kept as it was when the mouse was pressed. If it followed the values, the curve would run away from
    // the pointer.
    MVCurveDrag(MVEditorSession& session, MVObject& object, const MVAnimationBase& parameter, const MVCurvePlane& plane,
                const MVCurveMark& pressed, platform::Point at);

    std::function<void()> onClick;  // called if the mouse is released without a drag

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    bool IsSelecting() const override { return true; }
    platform::Cursor GetCursor() const override { return platform::Cursor::ClosedHand; }

private:
    struct Step {
        double time = 0, value = 0;     // distance from the pressed point
        bool snaps = false;             // true if nearly horizontal and vertical handles become exactly so
        bool keepsProportions = false;  // true if both parts of a scale change together
        bool operator==(const Step&) const = default;
    };
    template <class T>
    void MoveValues(MVAnimatedValue<T>& parameter, const MVAnimatedValue<T>& before, const Step& step) const;
    template <class T>
    void MoveHandle(MVAnimatedValue<T>& parameter, const Step& step) const;
    template <class T>
    MVControlPoint<T> PullHandle(MVControlPoint<T> handle, const T& key, const MVAnimationBase::Range& range,
                                 const Step& step) const;

    MVEditorSession& session_;
    const MVSerial object_, parameter_;
    const MVCurvePlane plane_;
    const MVCurveMark pressed_;
    const double pressedTime_, pressedValue_;  // the time scale may be zoomed and scrolled during the drag
    MVDragStart start_;
    const std::unique_ptr<MVModelNode> before_;  // the parameter when the mouse was pressed
    const MVKeyDrag keys_;
    Step step_;
    MVEdit edit_;
};
