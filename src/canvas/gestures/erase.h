// Erases parts of the selected object, or restores them.
#pragma once

#include "canvas/canvas_view.h"
#include "editor/edit.h"
#include "editor/gesture.h"

platform::Cursor GetEraserCursor(const MVCanvasView& view);  // a ring of the eraser's size
bool IsErased(const MVObject& object, MVPoint point);        // in the object's units

class MVErase : public MVGesture {
public:
    MVErase(const MVCanvasView& view, const MVPointer& pressed, bool restores);

    void Move(const MVPointer& pointer) override;
    platform::Cursor GetCursor() const override { return GetEraserCursor(view_); }

private:
    const MVCanvasView& view_;
    const bool restores_;
    const MVSerial object_;
    platform::Point last_;
    MVEdit edit_;
};
