// The outlines that are being edited: that of a shape, or those of an object's selected masks. They show their vertices
// and handles, which can be hit.
#pragma once

#include <vector>

#include "canvas/canvas_view.h"

class LPaintContext;

struct MVVertexHit {
    enum Part { Vertex, Before, After };  // itself, or the end of one of its handles

    MVVertexPath* path = nullptr;
    size_t vertex = 0;
    Part part = Vertex;

    explicit operator bool() const { return path; }
};

// Masks if it has any, else its text or the path of a shape. Nothing happens to other objects.
void StartEditing(MVEditorSession& session, MVObject& object);

std::vector<MVVertexPath*> ListEditedPaths(const MVSourceComposition& composition);  // none: objects are selected
bool DeselectVertices(const MVSourceComposition& composition);  // of them; false when none was selected

MVVertexHit HitTestVertices(const MVCanvasView& view, platform::Point at);
void PaintEditedPaths(LPaintContext& context, const MVCanvasView& view);
