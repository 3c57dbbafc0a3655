// The paths that are being edited: that of a shape, or those of an object's selected masks. Their vertices and handles
// are shown on the canvas and can be dragged.
#pragma once

#include <vector>

#include "canvas/canvas_view.h"

class LPaintContext;

struct MVVertexHit {
    enum Part { Vertex, Before, After };  // the vertex itself, or the end of one of its handles

    MVVertexPath* path = nullptr;
    size_t vertex = 0;
    Part part = Vertex;

    explicit operator bool() const { return path; }
};

// Edits the object's masks if it has any, else its text or its path. Does nothing for other objects.
void StartEditing(MVEditorSession& session, MVObject& object);

std::vector<MVVertexPath*> ListEditedPaths(const MVSourceComposition& composition);  // empty if no path is being edited
// Deselects those of the edited paths. Delete is for vertices then, and not for the object. False if none was selected.
bool DeselectVertices(MVSourceComposition& composition);

MVVertexHit HitTestVertices(const MVCanvasView& view, platform::Point at);
// True within the circle around the first vertex of a shape. A click there with the tool that draws it closes its path.
bool ClosesPath(const MVCanvasView& view, platform::Point at);
void PaintEditedPaths(LPaintContext& context, const MVCanvasView& view);
