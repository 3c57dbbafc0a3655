#include "canvas/gestures/erase.h"

#include <algorithm>
#include <cmath>

#include "canvas/tools/brush_cursor.h"

namespace {

constexpr double kBrushUnit = 500;  // the brush size that equals the height of the composition
constexpr double kStep = 0.01;      // the distance between erased discs, in the object's units

}  // namespace

platform::Cursor GetEraserCursor(const MVCanvasView& view) {
    return MakeBrushCursor(2 * view.session.toolSettings.brushSize / kBrushUnit * view.GetMatrix().m00, view.scale);
}

MVErase::MVErase(const MVCanvasView& view, const MVPointer& pressed, bool restores)
    : view_(view),
      restores_(restores),
      last_(pressed.at),
      edit_(view.session, restores ? "Восстановление частей объекта" : "Стирание объекта") {
    Move(pressed);
}

void MVErase::Move(const MVPointer& pointer) {
    const std::vector<MVObject*> selected = view_.session.GetSelectedObjects();
    if (selected.empty()) return;
    const double time = selected.front()->GetLocalTime(view_.session.GetComposition()->currentTime);
    const MVPoint from = selected.front()->WorldToLocal(view_.ViewToComposition(last_), time);
    const MVPoint way = selected.front()->WorldToLocal(view_.ViewToComposition(pointer.at), time) - from;
    const double length = std::hypot(way.x, way.y);
    last_ = pointer.at;
    if (!std::isfinite(length)) return;

    MVObject& object = edit_.Change(*selected.front());
    object.eraserSize = view_.session.toolSettings.brushSize / kBrushUnit;
    const int steps = static_cast<int>(std::min(length / kStep, 1000.0)) + 1;
    for (int i = 1; i <= steps; ++i) {
        const MVPoint at = from + way * (static_cast<double>(i) / steps);
        if (restores_) {
            object.RestoreEraserPoints(at);
        } else {
            object.AddEraserPoint(at, view_.session.toolSettings.brushSize);
        }
    }
    edit_.Step();
}
