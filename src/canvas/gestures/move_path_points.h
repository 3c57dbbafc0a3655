// Drags the points of a motion path: the selected keys of all selected objects, or the end of one handle.
#pragma once

#include "canvas/motion_path.h"
#include "editor/edit.h"
#include "editor/gesture.h"

class MVMovePathPoints : public MVGesture {
public:
    // Selects the key that was pressed.
    MVMovePathPoints(const MVCanvasView& view, const MVPointer& pressed, const MVMotionPoint& point);

    void Move(const MVPointer& pointer) override;

private:
    struct Moved {
        MVSerial object;
        MVKeyId key;
        MVPoint start;  // the value, or the end of the handle
    };

    const MVCanvasView& view_;
    const platform::Point pressedAt_;
    const MVMotionPoint::Part part_;
    std::vector<Moved> moved_;
    MVEdit edit_;
};
