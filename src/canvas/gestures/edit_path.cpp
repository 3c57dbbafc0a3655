/*
 * Three gestures change paths: one drags vertices or handles, one adds a vertex with each press,
 * and one draws a line or pencil stroke in a single drag. Each holds one edit from the press on.
 * Each looks its path or shape up again in every step and does nothing if it is gone, since the
 * composition can change during a drag. Pointer places go from the view to the composition and
 * then into the object's own coordinates before they are written. Cancel, where it is defined,
 * tidies up and keeps the changes made so far.
 */
#include "canvas/gestures/edit_path.h"

#include <algorithm>
#include <cmath>

#include "canvas/gestures/draw_shape.h"
#include "canvas/snapping.h"
#include "corelib/settings/usage.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/write_value.h"
#include "gui/paint/pictures.h"
#include "model/shape_object.h"

namespace {

constexpr double kThinLine = 0.001;  // in composition units
constexpr double kUsualHandle = 3;   // in points; the handles of a Bezier vertex after a click without dragging
// In points; how far a smoothed pencil stroke may be from the drawn one.
constexpr double kLeastTolerance = 0.75, kToleranceRange = 5;

// Searches only the paths being edited, so it also gives null once the mask is deselected or the
// object is locked, and the drag then has no effect.
MVVertexPath* FindPath(const MVSourceComposition* composition, MVSerial serial) {
    if (!composition) return nullptr;
    const std::vector<MVVertexPath*> paths = ListEditedPaths(*composition);
    const auto found = std::ranges::find(paths, serial, &MVVertexPath::Serial);
    return found == paths.end() ? nullptr : *found;
}

bool AreMasksEdited(const MVSourceComposition& composition) {
    return composition.GetSelectionMode() == MVSelectionMode::Masks;
}

const char* GetMoveName(const MVCanvasView& view, const MVVertexHit& hit, bool pullsHandles) {
    if (pullsHandles) return "Создать контрольные точки вершины";
    if (hit.part != MVVertexHit::Vertex) return "Переместить контрольную точку";
    return AreMasksEdited(*view.session.GetComposition()) ? "Переместить вершину маски" : "Переместить вершину фигуры";
}

// An object that moves over time has other local coordinates for the same place at another time,
// hence the conversion at the current time.
MVPoint ToObject(const MVCanvasView& view, const MVObject& object, MVPoint place) {
    return object.WorldToLocal(place, object.GetLocalTime(view.session.GetComposition()->currentTime));
}

// Only in the usual layout all handles bend the path. It may have fewer vertices: returns the new index of `vertex`.
size_t PrepareHandles(MVVertexPath& path, size_t vertex, double time) {
    // Read before the conversion, because an index means nothing afterwards if vertices were
    // dropped. The vertex is then found again by its place; with an unchanged count the index
    // still holds.
    const std::optional<MVPoint> place = path.GetVertexPoint(vertex, time);
    const size_t count = path.GetVertexCount();
    path.ConvertFlatLayout();
    if (!place || path.GetVertexCount() == count) return vertex;
    return static_cast<size_t>(path.FindNearestVertex(*place, time));
}

// The other end of an open path that ends where it begins, if the vertex is one of both
std::optional<size_t> FindOtherEnd(const MVVertexPath& path, size_t vertex, double time) {
    // The path must have at least one vertex, or the subtraction wraps around. Two vertices are
    // too few to form a corner. In an open path of four whose ends coincide, vertex 0 gives 3 and
    // vertex 3 gives 0.
    const size_t last = path.GetVertexCount() - 1;
    if (!path.openPath || last < 2 || (vertex != 0 && vertex != last)) return {};
    const bool isCorner = path.GetVertexPoint(0, time) == path.GetVertexPoint(last, time);
    return isCorner ? std::optional(last - vertex) : std::nullopt;
}

// A key that is already selected leaves the selection alone, so a group of selected keys survives
// the drag.
void SelectKey(MVSourceComposition& composition, MVVertexPath& path, double time) {
    if (MVKey* const key = path.FindKeyAtTime(time); key && !key->Has(MVKey::Selected)) {
        composition.DeselectAllKeys();
        key->Set(MVKey::Selected);
    }
}

}  // namespace

// Vertices

MVMoveVertices::MVMoveVertices(const MVCanvasView& view, const MVPointer& pressed, const MVVertexHit& hit)
    : view_(view),
      pressedAt_(view.ViewToComposition(pressed.at)),
      pressedIn_(ToObject(view, *view.session.GetComposition()->GetEditedObject(), pressedAt_)),
      start_(pressed.at),
      path_(hit.path->Serial()),
      vertex_(hit.vertex),
      part_(hit.part),
      pullsHandles_(hit.part == MVVertexHit::Vertex && pressed.Has(LKey::Command)),
      edit_(view.session, GetMoveName(view, hit, pullsHandles_)) {
    // An already selected vertex keeps the whole selection, so that a group can be dragged by one
    // of its members. Finish narrows it if the press was only a click.
    if (part_ != MVVertexHit::Vertex || hit.path->IsVertexSelected(vertex_)) return;
    if (!pressed.Has(LKey::Shift)) DeselectVertices(*view.session.GetComposition());
    hit.path->SelectVertex(vertex_);
    view.session.Notify({MVChange::Selection});
}

void MVMoveVertices::Move(const MVPointer& pointer) {
    MVSourceComposition* const composition = view_.session.GetComposition();
    MVVertexPath* const path = FindPath(composition, path_);
    if (!path || !start_.HasBegun(pointer.at)) return;
    // Asked before this step writes anything. Later it would be false in the first step too, and
    // neither the handles nor the other end would be prepared.
    const bool isFirst = !edit_.HasChanged();
    MVObject& object = *composition->GetEditedObject();
    StartWriting(edit_, *composition, object, *path);
    // Each path about to change needs its key at the current time. The grabbed path counts even
    // without selected vertices, as when a handle is dragged. The time returned replaces the local
    // time, and all writing below uses it.
    double time = object.GetLocalTime(composition->currentTime);
    for (MVVertexPath* each : ListEditedPaths(*composition)) {  // several masks, or one outline
        if (each == path || each->HasSelectedVertices()) time = MoveKeyToCurrentTime(*composition, object, *each);
    }
    // Done once per drag, since the conversion can renumber the vertices; vertex_ holds the new
    // index from then on.
    if (isFirst && (pullsHandles_ || part_ != MVVertexHit::Vertex)) {
        vertex_ = PrepareHandles(*path, vertex_, time);
    } else if (isFirst) {
        otherEnd_ = FindOtherEnd(*path, vertex_, time);
        // An end that the user selected moves anyway. Forgetting it here keeps Cancel from
        // deselecting it.
        if (otherEnd_ && path->IsVertexSelected(*otherEnd_)) otherEnd_.reset();
        // Selected only for the drag, so that both ends move together and the corner stays closed.
        if (otherEnd_) path->SelectVertex(*otherEnd_);
    }
    // With slides, the first change may go to the start of the slide, where the object is in another place.
    const MVPoint moved =
        ToObject(view_, object, view_.ViewToComposition(pointer.at)) - ToObject(view_, object, pressedAt_);
    // Both places are converted anew in each step, so a jump of the object cancels out in their
    // difference. If the press now converts to (10, 10) and the pointer to (14, 10), `moved` is
    // (4, 0), which is added to the place where the press was at first.
    const MVPoint at = pressedIn_ + moved;
    if (pullsHandles_) {
        path->SetMirroredHandles(vertex_, at, time);
    } else if (part_ == MVVertexHit::Vertex) {
        // The vertices move by a step, not to a place, so what was applied before is subtracted.
        // Totals of 4 and then 6 move them by 4 and then by 2.
        for (MVVertexPath* each : ListEditedPaths(*composition)) each->MoveSelectedVertices(moved - moved_, time);
        moved_ = moved;
    } else {
        path->MoveControlPoint(vertex_, part_ == MVVertexHit::Before ? MVVertexPath::Before : MVVertexPath::After, at,
                               !pointer.Has(LKey::Command), time);
    }
    SelectKey(*composition, *path, time);
    edit_.Step();
}

void MVMoveVertices::Finish(const MVPointer& pointer) {
    Cancel();
    MVVertexPath* const path = FindPath(view_.session.GetComposition(), path_);
    // No change means that the pointer never went far enough for a drag. The selection then
    // shrinks to the clicked vertex, unless Shift is extending it.
    const bool isClick = part_ == MVVertexHit::Vertex && !pullsHandles_ && !edit_.HasChanged();
    if (!path || !isClick || pointer.Has(LKey::Shift)) return;
    DeselectVertices(*view_.session.GetComposition());
    path->SelectVertex(vertex_);
    view_.session.Notify({MVChange::Selection});
}

// Takes back only the selection of the other end; the vertices stay where they were dragged.
void MVMoveVertices::Cancel() {
    MVVertexPath* const path = otherEnd_ ? FindPath(view_.session.GetComposition(), path_) : nullptr;
    if (path) path->SelectVertex(*otherEnd_, false);
}

// Paths

MVAddVertex::MVAddVertex(const MVCanvasView& view, const MVPointer& pressed, MVTool tool)
    : view_(view),
      start_(pressed.at),
      addedAt_(SnapToGrid(view, pressed.at)),
      tool_(tool),
      edit_(view.session,
            view.session.GetComposition()->GetEditedShape() ? "Добавить вершину" : "Добавить произвольную фигуру") {
    MVSourceComposition& composition = *view.session.GetComposition();
    MVObjectShape* shape = composition.GetEditedShape();
    // A new shape keeps its default transform, so the place in the composition is used for it
    // unconverted.
    const MVPoint added = shape ? ToObject(view, *shape, addedAt_) : addedAt_;
    if (!shape) {
        auto created = std::make_unique<MVObjectShape>(MakeShapeName(composition, tool));
        // A freeform shape is filled and closed from its first vertex. The other tools start with
        // an open, thin line without a fill.
        if (tool != MVTool::Freeform) {
            created->fillKind = MVObjectShape::None;
            created->GetStrokeWidth().constant = kThinLine;
        }
        created->GetVertexPath().openPath = tool != MVTool::Freeform;
        // Taken before ownership passes to AddObject; the pointer is still needed below.
        shape = created.get();
        AddObject(view.session, edit_, std::move(created));
        // Makes this the edited shape, so the next press adds to its path and does not create
        // another one.
        composition.SelectObject(*shape, MVSelectionMode::Vertices);
    } else {
        // Asked before a vertex is added, so that the click is compared with the path as the user
        // sees it.
        closes_ = ClosesPath(view, pressed.at);
        if (closes_ && tool == MVTool::Freeform) return;  // a click on the first vertex changes nothing
        StartWriting(edit_, composition, *shape, shape->GetVertexPath());
        edit_.KeepOnSlide(*shape);
        // A Bezier path closes by its flag alone and gets its fill now; no vertex is added for the
        // click.
        if (closes_ && tool == MVTool::Bezier) {
            shape->fillKind = MVObjectShape::Solid;
            shape->GetVertexPath().openPath = false;
        }
        if (closes_ && tool != MVTool::Polyline) return;  // a polyline ends at its first vertex, but stays open
    }
    MVVertexPath& path = shape->GetVertexPath();
    // A closing polyline vertex takes the exact place of the first one, not that of the pointer.
    // With the first at (100, 50), a click at (102, 51) still adds (100, 50). FindOtherEnd
    // compares the ends exactly, so they can later be dragged as one corner.
    const MVPoint place =
        closes_ ? path.GetVertexPoint(0, shape->GetLocalTime(composition.currentTime)).value_or(MVPoint()) : added;
    DeselectVertices(composition);
    path.SelectVertex(path.AddVertex(place));
    edit_.Step();
}

void MVAddVertex::PullHandles(MVPoint to) {
    MVSourceComposition* const composition = view_.session.GetComposition();
    MVObjectShape* const shape = composition ? composition->GetEditedShape() : nullptr;
    if (!shape || shape->GetVertexPath().GetVertexCount() == 0) return;
    MVVertexPath& path = edit_.Change(*shape).GetVertexPath();
    // As for MVMoveVertices, the object may be in another place since the vertex was added.
    const MVPoint way = ToObject(view_, *shape, to) - ToObject(view_, *shape, addedAt_);
    // The press added its vertex at the end of the path.
    const size_t added = path.GetVertexCount() - 1;
    const double time = shape->GetLocalTime(composition->currentTime);
    // Adds the way of the pointer to the vertex's own place: a way of (5, 0) puts one handle there
    // and mirrors the other.
    path.SetMirroredHandles(added, path.GetVertexPoint(added, time).value_or(MVPoint()) + way, time);
    hasHandles_ = true;
    edit_.Step();
}

void MVAddVertex::Move(const MVPointer& pointer) {
    // A press that closes the path has no new Bezier vertex whose handles could be pulled.
    if (!closes_ && start_.HasBegun(pointer.at)) PullHandles(view_.ViewToComposition(pointer.at));
}

void MVAddVertex::Finish(const MVPointer& pointer) {
    const MVSourceComposition* const composition = view_.session.GetComposition();
    const MVObjectShape* const shape = composition ? composition->GetEditedShape() : nullptr;
    // From the second vertex on, a click without a drag still gives a Bezier vertex short handles,
    // so there is something to grab. A drag has set hasHandles_ and keeps its own.
    if (tool_ == MVTool::Bezier && !closes_ && !hasHandles_ && shape && shape->GetVertexPath().GetVertexCount() > 1) {
        PullHandles(view_.ViewToComposition({pointer.at.x - kUsualHandle, pointer.at.y}));
    }
    edit_.End();
    // Without closing, the tool and the edited shape stay, and the next press continues the path.
    if (!closes_) return;
    IncrementUsageCounter(tool_ == MVTool::Polyline ? "polyline" : "objbezier");
    EndEditMode(view_.session);
    view_.session.SetTool(MVTool::Select);
}

platform::Cursor MVAddVertex::GetCursor() const { return GetResourceCursor(LPicture::CursorPencil); }

// Lines

MVDrawLine::MVDrawLine(const MVCanvasView& view, const MVPointer& pressed, bool isStroke)
    : view_(view),
      isStroke_(isStroke),
      start_(pressed.at),
      last_(pressed.at),
      edit_(view.session, "Добавить произвольную фигуру") {}

// Runs at the first real movement, so a click leaves no shape behind. last_ is still the pressed
// place here and becomes the first vertex.
void MVDrawLine::Begin() {
    const MVToolSettings& settings = view_.session.toolSettings;
    auto shape = std::make_unique<MVObjectShape>(
        MakeShapeName(*view_.session.GetComposition(), isStroke_ ? MVTool::Pencil : MVTool::Line));
    shape->fillKind = MVObjectShape::None;
    shape->GetVertexPath().flatLayout = true;
    shape->GetStrokeColor().constant = settings.brush.color;
    // A brush size of 5 gives a width of 0.005 composition units.
    shape->GetStrokeWidth().constant = settings.brush.size / 1000.0;
    shape->GetVertexPath().AddVertex(isStroke_ ? view_.ViewToComposition(last_) : SnapToGrid(view_, last_));
    shape_ = AddObject(view_.session, edit_, std::move(shape)).Serial();
}

MVObjectShape* MVDrawLine::FindShape() const { return As<MVObjectShape>(view_.session.FindObject(shape_)); }

void MVDrawLine::Move(const MVPointer& pointer) {
    const double distance = std::hypot(pointer.at.x - last_.x, pointer.at.y - last_.y);
    // The pencil measures from the last recorded place, so slow movement adds up: two moves of 0.6
    // in one direction record a vertex at the second, 1.2 away.
    const bool draws = isStroke_ ? distance >= 1 : start_.HasBegun(pointer.at);  // a click draws nothing
    if (!view_.session.GetComposition() || !draws) return;
    // Cancel sets the serial to 0 but the edit remains changed, so further movement doesn't begin
    // a second shape.
    if (!shape_ && !edit_.HasChanged()) Begin();
    MVObjectShape* const shape = FindShape();
    if (!shape) return;
    MVVertexPath& path = edit_.Change(*shape).GetVertexPath();
    // A line keeps two vertices: its end is removed and added again at the pointer.
    if (!isStroke_ && path.GetVertexCount() > 1) path.RemoveVertex(1);
    path.AddVertex(
        ToObject(view_, *shape, isStroke_ ? view_.ViewToComposition(pointer.at) : SnapToGrid(view_, pointer.at)));
    last_ = pointer.at;
    edit_.Step();
}

void MVDrawLine::Finish(const MVPointer&) {
    // Must come before Cancel, which clears the serial that shows whether anything was drawn.
    if (shape_) IncrementUsageCounter(isStroke_ ? "objpencil" : "objline");
    Cancel();
    view_.session.SetTool(MVTool::Select);
}

void MVDrawLine::Cancel() {
    MVObjectShape* const shape = FindShape();
    shape_ = 0;  // choosing another tool calls Cancel again
    if (!shape) return;
    edit_.Change(*shape);
    MVVertexPath& path = shape->GetVertexPath();
    if (isStroke_) {
        // A smoothing of 50 allows 0.75 + 0.5 * 5 = 3.25 points. Dividing by the view's scale
        // turns this into composition units, so the same setting smooths more, in those units,
        // when zoomed out.
        const double tolerance = kLeastTolerance + view_.session.toolSettings.smoothing / 100.0 * kToleranceRange;
        path.SmoothStroke(tolerance / view_.GetMatrix().a);
    }
    // Only now is the outline final; smoothing may have moved its bounds.
    shape->CentreAnchor(0);
}

platform::Cursor MVDrawLine::GetCursor() const {
    return isStroke_ ? GetResourceCursor(LPicture::CursorPencil) : platform::Cursor(platform::Cursor::Cross);
}
