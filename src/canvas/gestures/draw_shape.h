// A new rectangle or ellipse, from one corner to the other. With Shift its sides are equal.
#pragma once

#include "canvas/canvas_view.h"
#include "editor/edit.h"
#include "editor/gesture.h"

class MVObjectShape;

// "Прямоугольник 2": the first number that no object has. Feature variants may name all shapes alike.
std::string MakeShapeName(const MVSourceComposition& composition, MVTool tool);

class MVDrawShape : public MVGesture {
public:
    MVDrawShape(const MVCanvasView& view, const MVPointer& pressed, bool isEllipse);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    void Cancel() override;
    platform::Cursor GetCursor() const override { return platform::Cursor::Cross; }

private:
    MVObjectShape* FindShape() const;  // null: it is gone

    const MVCanvasView& view_;
    const MVPoint start_;
    MVEdit edit_;
    MVSerial shape_ = 0;
};
