// A rectangle that selects the objects it touches; while the path of a shape is edited, the vertices in it. With Shift
// what was selected stays so.
#pragma once

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

class MVSelectArea : public MVGesture {
public:
    MVSelectArea(const MVCanvasView& view, const MVPointer& pressed);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;  // a click selects nothing
    void Paint(LPaintContext& context) const override;

private:
    void Select(const MVRectangle& area);

    const MVCanvasView& view_;
    const platform::Point pressedAt_;
    platform::Point at_;
    const bool adds_;
    std::vector<MVSerial> selectedBefore_;
};
