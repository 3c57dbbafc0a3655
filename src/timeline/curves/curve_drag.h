// What the mouse does to a key or a handle in the curve editor: it drags the key, and with it the other selected ones
// of the property, or changes the way to the next key.
#pragma once

#include "editor/gesture.h"
#include "timeline/curves/curves.h"
#include "timeline/keys/key_drag.h"

class MVCurveDrag : public MVGesture {
public:
    // The plane stays as it is at the press, or the curve would run away from the pointer.
    MVCurveDrag(MVEditorSession& session, MVObject& object, const MVAnimationBase& parameter, const MVCurvePlane& plane,
                const MVCurveMark& pressed, platform::Point at);

    void Move(const MVPointer& pointer) override;
    platform::Cursor GetCursor() const override { return platform::Cursor::ClosedHand; }

private:
    struct Step {
        double time = 0, value = 0;     // from the press
        bool snaps = false;             // handles become level or upright when they nearly are
        bool keepsProportions = false;  // of a scale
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
    const platform::Point pressedAt_;
    const std::unique_ptr<MVModelNode> before_;  // the parameter at the press
    const MVKeyDrag keys_;
    Step step_;
    MVEdit edit_;
};
