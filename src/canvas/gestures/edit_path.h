// Mouse gestures for paths: editing their vertices, and drawing new paths.
#pragma once

#include "canvas/edited_paths.h"
#include "editor/drag_start.h"
#include "editor/edit.h"
#include "editor/gesture.h"

// Drags the selected vertices, or the end of a handle. With Command, dragging a vertex pulls out its handles, and
// dragging a handle also moves the opposite one. A click on one of several selected vertices selects it alone.
class MVMoveVertices : public MVGesture {
public:
    MVMoveVertices(const MVCanvasView& view, const MVPointer& pressed, const MVVertexHit& hit);  // selects the vertex

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    void Cancel() override;
    bool IsSelecting() const override { return true; }
    platform::Cursor GetCursor() const override { return platform::Cursor::Hand; }

private:
    const MVCanvasView& view_;
    const MVPoint pressedAt_;  // in composition units
    const MVPoint pressedIn_;  // in the object's units
    MVDragStart start_;
    const MVSerial path_;
    size_t vertex_;
    const MVVertexHit::Part part_;
    const bool pullsHandles_;
    std::optional<size_t> otherEnd_;  // of a polyline that ends at its first vertex: is selected while both move
    MVPoint moved_;                   // the total movement, in the object's units
    MVEdit edit_;
};

// A click with the freeform, polyline or Bezier tool. The first click creates a shape, each further click adds a
// vertex, and a click on the first vertex closes the path. Dragging pulls the handles of a curve out of the new vertex.
class MVAddVertex : public MVGesture {
public:
    MVAddVertex(const MVCanvasView& view, const MVPointer& pressed, MVTool tool);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    platform::Cursor GetCursor() const override;

private:
    void PullHandles(MVPoint to);  // `to` is in composition units

    const MVCanvasView& view_;
    MVDragStart start_;
    const MVPoint addedAt_;  // in the composition
    const MVTool tool_;
    MVEdit edit_;
    bool closes_ = false, hasHandles_ = false;
};

// Draws a pencil stroke or a straight line.
class MVDrawLine : public MVGesture {
public:
    MVDrawLine(const MVCanvasView& view, const MVPointer& pressed, bool isStroke);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    void Cancel() override;
    platform::Cursor GetCursor() const override;

private:
    void Begin();                      // called for the first move
    MVObjectShape* FindShape() const;  // null if it no longer exists

    const MVCanvasView& view_;
    const bool isStroke_;
    MVDragStart start_;
    platform::Point last_;
    MVEdit edit_;
    MVSerial shape_ = 0;
};
