/*
 * Shows the vertices and handles of the edited paths on the canvas and finds which of them is
 * under the pointer. StartEditing sets the selection mode from which ListEditedPaths derives the
 * paths. PlaceVertices then maps their vertices to the canvas at the current time; painting and
 * hit testing both use it, so only handles that are drawn can be grabbed. Nothing is kept between
 * calls, so a change of time, zoom or selection needs no update here.
 */
#include "canvas/edited_paths.h"

#include "canvas/nearest.h"
#include "canvas/overlays/grips.h"
#include "editor/edit.h"
#include "gui/units.h"
#include "model/shape_object.h"
#include "paint/paint_context.h"

using platform::Point;

namespace {

constexpr LGuiColor kShapeColor{127, 192, 192}, kMaskColor{255, 255, 0}, kShade{60, 60, 60};
// ClosesPath uses the same radius, so the circle drawn is the area that accepts the click.
constexpr double kFirstSize = UnitX(1.4);  // the radius of the circle, in points of the canvas

// A vertex and the ends of its handles in canvas coordinates. The ends are filled in even if they
// are not to be shown.
struct Placed {
    Point vertex, before, after;
    bool showsBefore, showsAfter;
};

// Paths and transforms are evaluated in the object's own time, which can differ from that of the
// composition.
double GetTime(const MVCanvasView& view, const MVObject& object) {
    return object.GetLocalTime(view.session.GetComposition()->currentTime);
}

// Handles are visible at selected vertices, and at the neighbouring ends of the segments beside them.
std::vector<Placed> PlaceVertices(const MVCanvasView& view, const MVObject& object, const MVVertexPath& path) {
    const double time = GetTime(view, object);
    // The order matters: first from the object to the composition, then from there to the canvas.
    const MVMatrix toCanvas = object.GetTransform().GetWorldMatrix(time) * view.GetMatrix();
    const MVVertices vertices = path.GetValueAtTime(time);
    const size_t count = vertices.size();
    std::vector<Placed> placed;
    for (size_t i = 0; i < count; ++i) {
        const MVPathVertex& vertex = vertices[i];
        const bool isSelected = path.IsVertexSelected(i);
        // A handle bends the segment towards the neighbour on its side, so that neighbour's
        // selection shows it too. With only vertex 2 of five selected, vertex 1 shows its handle
        // after, vertex 3 its handle before, and vertex 2 both.
        const auto [before, after] = path.GetNeighbours(i, count);
        const auto shows = [&](MVPoint handle, size_t neighbour) {
            // A handle that lies on its own vertex bends nothing and would be hidden by the grip,
            // so it is left out.
            return handle != vertex.point && (isSelected || path.IsVertexSelected(neighbour));
        };
        placed.push_back({.vertex = toCanvas.map(vertex.point),
                          .before = toCanvas.map(vertex.before),
                          .after = toCanvas.map(vertex.after),
                          .showsBefore = shows(vertex.before, before),
                          .showsAfter = shows(vertex.after, after)});
    }
    return placed;
}

void PaintPath(LPaintContext& context, const MVCanvasView& view, const MVObject& object, const MVVertexPath& path,
               LGuiColor color) {
    const double time = GetTime(view, object);
    LPathBuilder outline = path.BuildPathAtTime(time);
    outline.Transform(object.GetTransform().GetWorldMatrix(time) * view.GetMatrix());
    context.StrokePath(SolidBrush(kShade), nullptr, outline, 2.5);  // makes the line visible on any background
    context.StrokePath(SolidBrush(color), nullptr, outline, 1);

    const std::vector<Placed> placed = PlaceVertices(view, object, path);
    for (const Placed& at : placed) {
        if (at.showsBefore) PaintCurveHandle(context, at.vertex, at.before, color);
        if (at.showsAfter) PaintCurveHandle(context, at.vertex, at.after, color);
    }
    for (size_t i = 0; i < placed.size(); ++i) {  // on top, since they are hit first
        PaintGrip(context, placed[i].vertex, color, path.IsVertexSelected(i) ? color : kShade);
    }
    // A path can have no vertices, and the circle needs the first one.
    if (placed.empty()) return;
    context.StrokeEllipse(SolidBrush(color), nullptr, placed[0].vertex.x - kFirstSize, placed[0].vertex.y - kFirstSize,
                          2 * kFirstSize, 2 * kFirstSize, 1);
}

}  // namespace

void StartEditing(MVEditorSession& session, MVObject& object) {
    const bool hasMasks = !object.GetMasks().GetChildren().empty(), isText = object.Type() == MVNodeType::TextObject;
    if (!hasMasks && !isText && !As<MVObjectShape>(&object)) return;
    // Returns before an edit is opened, so a repeated request leaves the selection within the text
    // alone.
    if (session.GetComposition()->GetEditedObject() == &object &&
        session.GetComposition()->GetSelectionMode() == MVSelectionMode::Text) {
        return;  // its text is being edited
    }
    MVEdit edit(session, hasMasks ? "Редактировать маску" : isText ? "Редактировать текст" : "Редактировать фигуру");
    MVSourceComposition& composition = edit.ChangeSelection();
    // ListEditedPaths returns selected masks only, so without this the mode could begin with no
    // path to edit.
    for (MVMask& mask : object.GetMasks().Masks()) mask.selected = true;
    composition.SelectObject(object, hasMasks ? MVSelectionMode::Masks
                                     : isText ? MVSelectionMode::Text
                                              : MVSelectionMode::Vertices);
    if (hasMasks) composition.KeepObjects();  // Delete may have been meant for the object, and not for its masks
}

// The pointers refer to paths owned by the composition's objects. Use them at once; a gesture that
// lasts longer keeps the serial and searches again. A locked object gives an empty list, so its
// vertices are neither painted nor hit.
std::vector<MVVertexPath*> ListEditedPaths(const MVSourceComposition& composition) {
    std::vector<MVVertexPath*> paths;
    MVObject* const object = composition.GetEditedObject();
    if (!object || object->Has(MVObject::Locked)) return paths;
    if (composition.GetSelectionMode() == MVSelectionMode::Masks) {
        for (MVMask& mask : object->GetMasks().Masks()) {
            if (mask.selected) paths.push_back(&mask.GetVertexPath());
        }
    } else if (MVObjectShape* const shape = composition.GetEditedShape()) {
        paths.push_back(&shape->GetVertexPath());
    }
    return paths;
}

bool DeselectVertices(MVSourceComposition& composition) {
    composition.KeepObjects();
    bool wasSelected = false;
    // `|=` calls SelectAllVertices for each path; `||` would stop deselecting after the first path
    // that had a selection.
    for (MVVertexPath* path : ListEditedPaths(composition)) wasSelected |= path->SelectAllVertices(false);
    return wasSelected;
}

// Vertices and handles are compared separately, and a vertex within reach wins even if a handle is
// nearer. With a vertex 3 points away and a handle 1 point away, both within kGripReach, the
// vertex is hit. Otherwise a short handle would make its vertex hard to grab. The result is empty
// if nothing is near.
MVVertexHit HitTestVertices(const MVCanvasView& view, Point at) {
    const MVSourceComposition* const composition = view.session.GetComposition();
    if (!composition || !view.HasMarks()) return {};
    MVNearest<MVVertexHit> vertex{kGripReach}, handle{kGripReach};
    for (MVVertexPath* path : ListEditedPaths(*composition)) {
        const std::vector<Placed> placed = PlaceVertices(view, *composition->GetEditedObject(), *path);
        for (size_t i = 0; i < placed.size(); ++i) {
            const Placed& each = placed[i];
            vertex.Offer(Distance(each.vertex, at), {path, i, MVVertexHit::Vertex});
            if (each.showsBefore) handle.Offer(Distance(each.before, at), {path, i, MVVertexHit::Before});
            if (each.showsAfter) handle.Offer(Distance(each.after, at), {path, i, MVVertexHit::After});
        }
    }
    return vertex.found ? vertex.found : handle.found;
}

bool ClosesPath(const MVCanvasView& view, Point at) {
    const MVSourceComposition* const composition = view.session.GetComposition();
    const MVObjectShape* const shape = composition ? composition->GetEditedShape() : nullptr;
    if (!shape || !view.HasMarks() || shape->GetVertexPath().GetVertexCount() < 2) return false;
    // A direct hit decides alone: on another vertex or on a handle the answer is false, even
    // inside the circle.
    if (const MVVertexHit hit = HitTestVertices(view, at)) return hit.part == MVVertexHit::Vertex && hit.vertex == 0;
    const std::vector<Placed> placed = PlaceVertices(view, *shape, shape->GetVertexPath());
    // The circle counts from three vertices on. With two, only a direct hit on the first vertex
    // closes the path, so a short second segment can still be drawn near it.
    return placed.size() > 2 && Distance(placed[0].vertex, at) < kFirstSize;
}

// The session must have a composition. The edited object is dereferenced only inside the loop,
// where a listed path proves that it exists.
void PaintEditedPaths(LPaintContext& context, const MVCanvasView& view) {
    const MVSourceComposition& composition = *view.session.GetComposition();
    const bool areMasks = composition.GetSelectionMode() == MVSelectionMode::Masks;
    for (const MVVertexPath* path : ListEditedPaths(composition)) {
        PaintPath(context, view, *composition.GetEditedObject(), *path, areMasks ? kMaskColor : kShapeColor);
    }
}
