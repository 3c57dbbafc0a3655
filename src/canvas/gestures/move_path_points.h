// Drags the selected keys of all motion paths, or the end of a single handle.
#pragma once

#include "canvas/motion_path.h"
#include "editor/drag_start.h"
#include "editor/edit.h"
#include "editor/gesture.h"

class MVMovePathPoints : public MVGesture {
public:
    // Selects the pressed key.
    MVMovePathPoints(const MVCanvasView& view, const MVPointer& pressed, const MVMotionPoint& point);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    bool IsSelecting() const override { return true; }

private:
    struct Moved {
        MVSerial object;
        MVKeyId key;
        MVPoint start;  // the original value of the key, or the original end of the handle
    };

    const MVCanvasView& view_;
    const MVPoint pressedAt_;  // in composition units
    MVDragStart start_;
    const MVSerial pressed_;
    const MVKeyId pressedKey_;
    const MVMotionPoint::Part part_;
    std::vector<Moved> moved_;
    MVEdit edit_;
};
