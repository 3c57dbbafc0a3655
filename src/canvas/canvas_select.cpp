// Selecting objects with the mouse, and moving them.
#include <algorithm>
#include <cmath>

#include "canvas/canvas_display.h"
#include "editor/messages.h"

using platform::Point;

namespace {

constexpr LGuiColor kSelected{45, 155, 235};
constexpr double kLineWidth = 1.5;
constexpr double kLeastMove = 3;  // points; a click may tremble

// What the object's position has to change by, to move it in the composition.
MVPoint ToParent(const MVObject& object, MVPoint offset, double time) {
    // The offset is a direction, so the parent's translation must not count: mapping the zero
    // point and subtracting it leaves only rotation and scale.
    const MVTransform* const parent = object.GetTransform().GetParentTransform();
    if (!parent) return offset;
    MVMatrix toParent = parent->GetWorldMatrix(time);
    toParent.Invert();
    return toParent.Map(offset) - toParent.Map({});
}

}  // namespace

// Pressing on an object that is already selected leaves the selection as it is, so that several
// objects can be dragged together. A press beside all objects clears the selection unless Shift is
// held. Any hit also prepares a drag, which DragSelected continues and EndMoving finishes.
void MVCanvasDisplay::Select(Point at) {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene) return;
    MVObject* const hit = HitTestObject(at);
    const bool adds = IsModifierKeyDown(LKey::Shift);
    if (hit && !hit->selected) {
        scene->DeselectAllKeys();
        if (adds) {
            hit->selected = true;
        } else {
            scene->SelectObject(*hit);
        }
        NotifyParent(editor::ObjectPicked{hit->Serial()});
    } else if (!hit && !adds && !scene->GetSelectedObjects().empty()) {
        scene->ClearSelection();
        NotifyParent(editor::ObjectPicked{});
    }
    if (!hit) return;
    RememberPositions(*scene);
    pressedAt_ = at;
    isMoving_ = false;
    SetCapture();
}

// Stores where a move starts. An object whose direct parent is selected is left out, since it
// follows the parent anyway: with an offset of 0.1 it would otherwise move by 0.2. Locked objects
// stay in place.
void MVCanvasDisplay::RememberPositions(const MVSourceComposition& scene) {
    moved_.clear();
    for (MVObject* object : scene.GetSelectedObjects()) {
        const MVObject* const parent = scene.FindParentObject(*object);
        if (object->Has(MVObject::Locked) || (parent && parent->selected)) continue;
        // Positions are read at the object's own time, which counts from its origin.
        const auto time = static_cast<double>(scene.currentTime - object->origin);
        moved_.push_back({object->Serial(), object->GetTransform().GetPosition().GetValueAtTime(time)});
    }
}

// A move of 2 points both across and down is 2.83 long and still counts as a click; 3 points
// across start a drag. After that the limit no longer applies, so the object can be dragged back
// to its start.
void MVCanvasDisplay::DragSelected(Point at) {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene || (!isMoving_ && std::hypot(at.x - pressedAt_.x, at.y - pressedAt_.y) < kLeastMove)) return;
    // The step is requested before the first change of a position, and once per drag.
    if (!std::exchange(isMoving_, true)) NotifyParent(editor::RecordUndoStep{"Переместить объект"});
    // The whole way since the press, not since the last event, because MoveTo adds it to the
    // remembered positions. Rounding therefore doesn't add up during a drag.
    MoveTo(*scene, ViewToComposition(at) - ViewToComposition(pressedAt_));
}

// From the remembered positions.
void MVCanvasDisplay::MoveTo(const MVSourceComposition& scene, MVPoint offset) {
    for (const Moved& moved : moved_) {
        // Objects are remembered by serial and looked up each time, so one that is no longer found
        // is skipped.
        MVObject* const object = scene.FindObject(moved.object);
        if (!object) continue;
        const auto time = static_cast<double>(scene.currentTime - object->origin);
        MVPointParameter& position = object->GetTransform().GetPosition();
        // The handles need an update only if setting the value returned a key.
        if (MVKey* key = position.SetValueAtTime(moved.position + ToParent(*object, offset, time), time)) {
            position.UpdateKeyHandles(*key);
        }
        NotifyParent(editor::ObjectChangedInPlace{moved.object});
    }
}

// After a plain click nothing has moved, so no change of the project is reported.
void MVCanvasDisplay::EndMoving() {
    moved_.clear();
    if (std::exchange(isMoving_, false)) NotifyParent(editor::ProjectChanged{});
}

// Moves by points of the canvas, so the step in composition units gets smaller as the view is
// zoomed in: at 200 points per unit, 1 point is 0.005. The result is false only without a
// composition or a selection; if all selected objects are locked, it is true, but no undo step is
// recorded.
bool MVCanvasDisplay::NudgeSelection(int x, int y, bool recordUndo) {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene || scene->GetSelectedObjects().empty()) return false;
    RememberPositions(*scene);
    if (recordUndo && !moved_.empty()) NotifyParent(editor::RecordUndoStep{"Измененить положение объекта"});
    // Subtracting the converted zero point removes the offset of the view.
    MoveTo(*scene, ViewToComposition({1.0 * x, 1.0 * y}) - ViewToComposition({}));
    moved_.clear();
    return true;
}

void MVCanvasDisplay::PaintSelection(LPaintContext& context, const MVSourceComposition& scene) {
    LPathBuilder outlines;
    for (const MVObject* object : scene.GetSelectedObjects()) {
        if (!scene.IsObjectVisible(*object)) continue;
        const MVQuad quad = object->GetQuadAtTime(static_cast<double>(scene.currentTime - object->origin));
        bool isFirst = true;
        for (const MVPoint corner : quad.corners) {
            // Corners are converted before stroking, so the zoom of the view doesn't widen the
            // line.
            const Point at = CompositionToView(corner);
            if (std::exchange(isFirst, false)) {
                outlines.MoveTo({at.x, at.y});
            } else {
                outlines.LineTo({at.x, at.y});
            }
        }
        // Draws the fourth side, back to the first corner.
        outlines.Close();
    }
    context.StrokePath(SolidBrush(kSelected), nullptr, outlines, kLineWidth);
}
