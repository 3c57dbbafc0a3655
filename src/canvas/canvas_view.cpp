#include "canvas/canvas_view.h"

#include <algorithm>
#include <cmath>

#include "model/values/plane_geometry.h"
#include "model/values/points.h"

namespace {

constexpr double kLeastZoom = 0.015, kGreatestZoom = 100;
constexpr double kZoomStep = 0.015;

}  // namespace

MVMatrix MVCanvasView::GetMatrix() const {
    const MVSourceComposition* const scene = session.GetScene();
    return scene ? GetViewMatrix(*scene, size) : MVMatrix();
}

MVPoint MVCanvasView::ToComposition(platform::Point point) const { return GetMatrix().Inverse().Map(ToModel(point)); }

platform::Point MVCanvasView::ToCanvas(MVPoint point) const {
    const MVPoint at = GetMatrix().Map(point);
    return {std::round(at.x), std::round(at.y)};
}

MVObject* MVCanvasView::HitTestObject(platform::Point at) const {
    const MVSourceComposition* const scene = session.GetScene();
    if (!scene) return nullptr;
    const MVPoint point = ToComposition(at);
    const int64_t time = scene->currentTime;
    const auto isHit = [&](const MVObject& object) {
        return !object.Has(MVObject::Locked) && PointInQuad(point, object.GetQuadAtTime(object.GetLocalTime(time)));
    };
    for (MVObject* object : scene->GetSelectedObjects()) {  // also those that aren't visible at the current time
        if (isHit(*object) && scene->IsObjectVisible(*object)) return object;
    }
    const std::vector<MVObject*> visible = scene->GetVisibleObjectsAt(time);  // the one in front last
    const auto hit =
        std::find_if(visible.rbegin(), visible.rend(), [&](const MVObject* object) { return isHit(*object); });
    return hit == visible.rend() ? nullptr : *hit;
}

bool MVCanvasView::ZoomAt(platform::Point at, double steps) {
    MVSourceComposition* const scene = session.GetScene();
    if (!scene) return false;
    const MVPoint under = ToComposition(at);
    scene->viewZoom = std::clamp(scene->viewZoom * (1 + steps * kZoomStep), kLeastZoom, kGreatestZoom);
    scene->viewOffset = scene->viewOffset + ToModel(at) - GetMatrix().Map(under);
    session.Notify({MVChange::View});
    return true;
}
