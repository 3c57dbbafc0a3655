// Draws a new shape, such as a rectangle, from one corner to the opposite one. With Shift, both sides are equal.
#pragma once

#include "canvas/canvas_view.h"
#include "editor/drag_start.h"
#include "editor/edit.h"
#include "editor/gesture.h"

class MVObjectShape;
struct MVToolRow;

// Returns a name with the first unused number, for example "Прямоугольник 2". In one feature variant all shapes have
// the same name.
std::string MakeShapeName(const MVSourceComposition& composition, MVTool tool);

class MVDrawShape : public MVGesture {
public:
    MVDrawShape(const MVCanvasView& view, const MVPointer& pressed);  // the shape of the session's tool

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    void Cancel() override;
    platform::Cursor GetCursor() const override { return platform::Cursor::Cross; }

private:
    MVObjectShape* FindShape() const;  // null if it no longer exists

    const MVCanvasView& view_;
    const MVPoint start_;
    MVDragStart drag_;
    const MVToolRow& tool_;
    MVEdit edit_;
    MVSerial shape_ = 0;
};
