#include "canvas/gestures/erase.h"

#include <algorithm>
#include <cmath>

#include "canvas/tools/brush_cursor.h"
#include "editor/commands/selection_commands.h"

namespace {

constexpr double kBrushUnit = 500;  // the brush size that equals the height of the composition

// The distance between erased discs: at most this many of the object's units, and this part of their radius.
constexpr double kStep = 0.01, kStepOfRadius = 1.0 / 3;

// The object's units in the unit of its erased discs. Images and videos count these in pixels of their file.
double GetEraserUnit(const MVObject& object) {
    const bool isImage = object.Type() == MVNodeType::ImageObject || object.Type() == MVNodeType::VideoObject;
    return isImage ? kBrushUnit * GetImageSourceMatrix(object.GetSourceFormat().GetSize()).a : 1;
}

bool IsSeen(const MVSourceComposition& composition, const MVObject& object) {
    return composition.IsObjectVisible(object) && composition.IsObjectThere(object, composition.currentTime) &&
           IsDrawn(object, composition.currentTime);
}

}  // namespace

platform::Cursor GetEraserCursor(const MVCanvasView& view) {
    return MakeBrushCursor(2 * view.session.toolSettings.brush.size / kBrushUnit * view.GetMatrix().a, view.scale);
}

bool IsErased(const MVObject& object, MVPoint point) {
    const double unit = GetEraserUnit(object);
    return std::ranges::any_of(object.erasedDiscs, [&](const MVObject::ErasedDisc& disc) {
        return std::hypot(disc.centre.x - point.x, disc.centre.y - point.y) < disc.radius * unit;
    });
}

MVErase::MVErase(const MVCanvasView& view, const MVPointer& pressed, bool restores)
    : view_(view),
      restores_(restores),
      object_(view.session.GetTargetObject() ? view.session.GetTargetObject()->Serial() : 0),
      last_(pressed.at),
      edit_(view.session, restores ? "Восстановление частей объекта" : "Стирание объекта") {
    KeepSelected(view.session);  // Delete would take all of the object, and not what was erased last
    Move(pressed);
}

void MVErase::Move(const MVPointer& pointer) {
    MVObject* const erased = view_.session.FindObject(object_);
    if (!erased || erased->Has(MVObject::Locked) || !IsSeen(*view_.session.GetComposition(), *erased)) return;
    if (!edit_.HasChanged()) edit_.KeepOnSlide(*erased);  // what is erased has no keys
    const double time = erased->GetLocalTime(view_.session.GetComposition()->currentTime);
    const MVPoint from = erased->WorldToLocal(view_.ViewToComposition(last_), time);
    const MVPoint way = erased->WorldToLocal(view_.ViewToComposition(pointer.at), time) - from;
    const double length = std::hypot(way.x, way.y);
    last_ = pointer.at;
    if (!std::isfinite(length)) return;

    MVObject& object = edit_.Change(*erased);
    // The object may be scaled, but the eraser is as large as its cursor. On a stretched object, which turns the round
    // eraser into an oval, at least its area is.
    const double scale = std::sqrt(std::abs(object.GetTransform().GetWorldMatrix(time).determinant()));
    object.eraserSize = view_.session.toolSettings.brush.size / kBrushUnit / scale;
    const double size = object.eraserSize / GetEraserUnit(object) * kBrushUnit;
    const double step = std::min(kStep, object.eraserSize * kStepOfRadius);
    const int steps = static_cast<int>(std::min(length / step, 1000.0)) + 1;
    for (int i = 1; i <= steps; ++i) {
        const MVPoint at = from + way * (static_cast<double>(i) / steps);
        if (restores_) {
            object.RestoreEraserPoints(at);
        } else {
            object.AddEraserPoint(at, size);
        }
    }
    edit_.Step();
}
