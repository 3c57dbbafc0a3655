// Selects all objects that touch a rectangle or, while a path is edited, the vertices inside. With Shift, adds them to
// the selection.
#pragma once

#include <map>

#include "canvas/canvas_view.h"
#include "editor/drag_start.h"
#include "editor/gesture.h"

class MVSelectArea : public MVGesture {
public:
    MVSelectArea(const MVCanvasView& view, const MVPointer& pressed);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;  // a click without dragging clears the selection
    bool IsSelecting() const override { return true; }
    void Paint(LPaintContext& context) const override;

private:
    void Select(const MVRectangle& area);

    const MVCanvasView& view_;
    const platform::Point pressedAt_;
    platform::Point at_;  // the pressed point until a drag begins
    MVDragStart drag_;
    const bool adds_;
    std::vector<MVSerial> selectedBefore_;
    std::map<MVSerial, std::vector<char>> verticesBefore_;  // the selection of each edited path
};
