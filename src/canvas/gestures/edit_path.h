// What the mouse does to the outlines that are being edited, or drawn point by point.
#pragma once

#include "canvas/edited_paths.h"
#include "editor/edit.h"
#include "editor/gesture.h"

// Drags the selected vertices, or the end of a handle. With Command a vertex stays, and handles come out of it; a
// handle takes the opposite one along.
class MVMoveVertices : public MVGesture {
public:
    MVMoveVertices(const MVCanvasView& view, const MVPointer& pressed, const MVVertexHit& hit);  // selects the vertex

    void Move(const MVPointer& pointer) override;
    platform::Cursor GetCursor() const override { return platform::Cursor::Hand; }

private:
    const MVCanvasView& view_;
    const platform::Point pressedAt_;
    const MVSerial path_;
    const size_t vertex_;
    const MVVertexHit::Part part_;
    const bool pullsHandles_;
    MVPoint moved_;  // so far, in the units of the object
    MVEdit edit_;
};

// A click with the freeform, polyline or Bezier tool: the first one begins a shape, each further one adds a vertex to
// it, and that on its first vertex ends it. A drag pulls the handles of a curve out of the vertex.
class MVAddVertex : public MVGesture {
public:
    MVAddVertex(const MVCanvasView& view, const MVPointer& pressed, MVTool tool);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    platform::Cursor GetCursor() const override;

private:
    void PullHandles(MVPoint to);  // a place in the composition

    const MVCanvasView& view_;
    const platform::Point pressedAt_;
    const MVTool tool_;
    MVEdit edit_;
    bool closes_ = false, hasHandles_ = false;
};

// Pencil strokes and straight lines, from press to release.
class MVDrawLine : public MVGesture {
public:
    MVDrawLine(const MVCanvasView& view, const MVPointer& pressed, bool isStroke);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    void Cancel() override;
    platform::Cursor GetCursor() const override;

private:
    void Begin();                      // with the first move
    MVObjectShape* FindShape() const;  // null: it is gone

    const MVCanvasView& view_;
    const bool isStroke_;
    platform::Point last_;
    MVEdit edit_;
    MVSerial shape_ = 0;
};
