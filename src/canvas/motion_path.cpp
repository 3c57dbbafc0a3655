#include "canvas/motion_path.h"

#include <cmath>

#include "canvas/handles.h"
#include "canvas/overlays/grips.h"
#include "gui/units.h"
#include "model/time_math.h"
#include "paint/paint_context.h"

using platform::Point;

namespace {

constexpr LGuiColor kPath{255, 255, 0}, kShade{60, 60, 60};
constexpr double kReach = UnitX(0.5) + 1;  // in points of the canvas

using Key = MVPointParameter::Key;

struct Placed {
    Point key, previous, next;
    bool showsPrevious, showsNext;
};

bool IsThere(const MVControlPoint<MVPoint>& handle) {
    return !IsNearZero(handle.value.x) || !IsNearZero(handle.value.y);
}

// The positions of the keys on the canvas, relative to the current position of the parent.
std::vector<Placed> PlaceKeys(const MVCanvasView& view, const MVObject& object) {
    const std::span<const Key> keys = object.GetTransform().GetPosition().Keys();
    const MVTransform* const parent = object.GetTransform().GetParentTransform();
    const double time = object.GetLocalTime(view.session.GetComposition()->currentTime);
    const MVMatrix toCanvas = (parent ? parent->GetWorldMatrix(time) : MVMatrix()) * view.GetMatrix();
    std::vector<Placed> placed;
    for (size_t i = 0; i < keys.size(); ++i) {
        const auto isSelected = [&](size_t index) { return index < keys.size() && keys[index].Has(MVKey::Selected); };
        const Key& key = keys[i];
        placed.push_back({.key = toCanvas.map(key.value),
                          .previous = toCanvas.map(key.value + key.previous.value),
                          .next = toCanvas.map(key.value + key.next.value),
                          .showsPrevious = (isSelected(i) || isSelected(i - 1)) && IsThere(key.previous),
                          .showsNext = (isSelected(i) || isSelected(i + 1)) && IsThere(key.next)});
    }
    return placed;
}

}  // namespace

MVMotionPoint HitTestMotionPath(const MVCanvasView& view, Point at) {
    for (MVObject* object : ListObjectsWithFrame(view)) {
        const std::vector<Placed> placed = PlaceKeys(view, *object);
        if (placed.size() < 2 || object->Has(MVObject::Locked)) continue;  // a single key isn't shown
        const auto isHit = [&](Point point) { return std::hypot(point.x - at.x, point.y - at.y) < kReach; };
        const MVPointParameter& position = object->GetTransform().GetPosition();
        const double time = object->GetLocalTime(view.session.GetComposition()->currentTime);
        const MVPoint current = position.GetValueAtTime(time);
        for (size_t i = 0; i < placed.size(); ++i) {
            const MVKeyId key = position.Keys()[i].id;
            // A drag where the object is now moves the object, not a key at the same place.
            if (isHit(placed[i].key) && position.Keys()[i].value != current) return {object, key, MVMotionPoint::Key};
            if (placed[i].showsPrevious && isHit(placed[i].previous)) return {object, key, MVMotionPoint::Previous};
            if (placed[i].showsNext && isHit(placed[i].next)) return {object, key, MVMotionPoint::Next};
        }
    }
    return {};
}

void PaintMotionPath(LPaintContext& context, const MVCanvasView& view, const MVObject& object) {
    const std::vector<Placed> placed = PlaceKeys(view, object);
    if (placed.size() < 2) return;
    LPathBuilder path;
    path.MoveTo(placed[0].key);
    for (size_t i = 1; i < placed.size(); ++i) path.CurveTo(placed[i - 1].next, placed[i].previous, placed[i].key);
    context.StrokePath(SolidBrush(kShade), nullptr, path, 2.5);  // makes the path visible on any background
    context.StrokePath(SolidBrush(kPath), nullptr, path, 1);

    const std::span<const Key> keys = object.GetTransform().GetPosition().Keys();
    for (size_t i = 0; i < placed.size(); ++i) {
        if (placed[i].showsPrevious) PaintCurveHandle(context, placed[i].key, placed[i].previous, kPath);
        if (placed[i].showsNext) PaintCurveHandle(context, placed[i].key, placed[i].next, kPath);
        PaintGrip(context, placed[i].key, kPath, keys[i].Has(MVKey::Selected) ? kPath : kShade);
    }
}
