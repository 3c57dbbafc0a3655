#include "canvas/motion_path.h"

#include <algorithm>
#include <cmath>

#include "canvas/handles.h"
#include "canvas/nearest.h"
#include "canvas/overlays/grips.h"
#include "editor/slides/slide_list.h"
#include "model/time_math.h"
#include "paint/paint_context.h"

using platform::Point;

namespace {

constexpr LGuiColor kPath{255, 255, 0}, kShade{60, 60, 60};
constexpr double kSamePlace = 1.5;   // in points; places are rounded, and keys may lie between two frames
constexpr size_t kMostKeys = 1000;   // of several objects; more would slow down each step of a drag
constexpr size_t kMostCurves = 500;  // that are stroked at once

using Key = MVPointParameter::Key;

struct Placed {
    Point key, previous, next;
    bool showsPrevious, showsNext;
};

// The positions of the keys on the canvas, relative to the current position of the parent.
std::vector<Placed> PlaceKeys(const MVCanvasView& view, const MVObject& object) {
    const std::span<const Key> keys = object.GetTransform().GetPosition().Keys();
    const double time = object.GetLocalTime(view.session.GetComposition()->currentTime);
    const MVMatrix toCanvas = object.GetTransform().GetParentMatrix(time) * view.GetMatrix();
    std::vector<Placed> placed;
    for (size_t i = 0; i < keys.size(); ++i) {
        const auto isSelected = [&](size_t index) { return index < keys.size() && keys[index].Has(MVKey::Selected); };
        const Key& key = keys[i];
        const Point at = toCanvas.map(key.value), previous = toCanvas.map(key.value + key.previous.value),
                    next = toCanvas.map(key.value + key.next.value);
        // The key covers shorter handles.
        placed.push_back({.key = at,
                          .previous = previous,
                          .next = next,
                          .showsPrevious = (isSelected(i) || isSelected(i - 1)) && Distance(at, previous) > kGripReach,
                          .showsNext = (isSelected(i) || isSelected(i + 1)) && Distance(at, next) > kGripReach});
    }
    return placed;
}

// The time of the keys that can be hit. While slides are shown, a drag inside a selected object moves that, and not its
// place on another slide.
MVTimeSpan FindShownTime(const MVCanvasView& view, Point at) {
    const MVSourceComposition& composition = *view.session.GetComposition();
    const std::vector<MVSlide> slides =
        view.session.showsStoryboard && view.FindSelectedObject(at) ? ListSlides(composition) : std::vector<MVSlide>();
    if (slides.empty()) return {-HUGE_VAL, HUGE_VAL};
    return slides[FindSlideAtTime(slides, static_cast<double>(composition.currentTime))];
}

// The paths of very many objects would hide everything, and each other.
std::vector<MVObject*> ListObjectsWithPath(const MVCanvasView& view) {
    std::vector<MVObject*> objects = ListObjectsWithFrame(view);
    size_t keys = 0;
    std::erase_if(objects, [&](const MVObject* object) {
        const size_t own = object->GetTransform().GetPosition().Keys().size();
        keys += own;
        return own < 2;  // a single key isn't shown
    });
    if (objects.size() > 1 && keys > kMostKeys) objects.clear();
    return objects;
}

// Each result holds several paths, but not all: a very long one would need too much memory.
std::vector<LPathBuilder> JoinCurves(std::span<const std::vector<Placed>> paths) {
    std::vector<LPathBuilder> curves;
    for (const std::vector<Placed>& placed : paths) {
        if (curves.empty() || curves.back().Elements().size() > kMostCurves) curves.emplace_back();
        LPathBuilder& path = curves.back();
        path.MoveTo(placed[0].key);
        for (size_t i = 1; i < placed.size(); ++i) {
            const Placed &from = placed[i - 1], &to = placed[i];
            if (from.next == from.key && to.previous == to.key) {
                path.LineTo(to.key);  // stroked much faster than the same line as a curve
            } else {
                path.CurveTo(from.next, to.previous, to.key);
            }
        }
    }
    return curves;
}

}  // namespace

MVMotionPoint HitTestMotionPath(const MVCanvasView& view, Point at) {
    const std::vector<MVObject*> objects = ListObjectsWithPath(view);
    if (objects.empty()) return {};
    const MVTimeSpan shown = FindShownTime(view, at);
    // In the middle of a selected object, a drag moves what is selected, not a point of the path beside or below it.
    double reach = kGripReach;
    for (MVObject* object : ListPresentObjectsWithFrame(view)) {
        const Point middle = PlaceHandle(view, {object, MVHandle::Anchor}, {});
        reach = std::min(reach, Distance(middle, at) - kSamePlace);
    }
    MVNearest<MVMotionPoint> key{reach}, handle{reach};
    for (MVObject* object : objects) {
        if (object->Has(MVObject::Locked)) continue;
        const std::vector<Placed> placed = PlaceKeys(view, *object);
        for (size_t i = 0; i < placed.size(); ++i) {
            const Key& own = object->GetTransform().GetPosition().Keys()[i];
            const double time = static_cast<double>(object->origin) + own.time;
            if (time < shown.start - kTolerance || time >= shown.end - kTolerance) continue;
            const MVKeyId id = own.id;
            const Placed& each = placed[i];
            key.Offer(Distance(each.key, at), {object, id, MVMotionPoint::Key});
            if (each.showsPrevious) handle.Offer(Distance(each.previous, at), {object, id, MVMotionPoint::Previous});
            if (each.showsNext) handle.Offer(Distance(each.next, at), {object, id, MVMotionPoint::Next});
        }
    }
    return key.found ? key.found : handle.found;
}

void PaintMotionPaths(LPaintContext& context, const MVCanvasView& view) {
    const std::vector<MVObject*> objects = ListObjectsWithPath(view);
    std::vector<std::vector<Placed>> paths;
    for (const MVObject* object : objects) paths.push_back(PlaceKeys(view, *object));
    const std::vector<LPathBuilder> curves = JoinCurves(paths);
    // The shades make the paths visible on any background.
    for (const LPathBuilder& some : curves) context.StrokePath(SolidBrush(kShade), nullptr, some, 2.5);
    for (const LPathBuilder& some : curves) context.StrokePath(SolidBrush(kPath), nullptr, some, 1);

    for (size_t path = 0; path < paths.size(); ++path) {
        const std::vector<Placed>& placed = paths[path];
        const std::span<const Key> keys = objects[path]->GetTransform().GetPosition().Keys();
        for (const Placed& at : placed) {
            if (at.showsPrevious) PaintCurveHandle(context, at.key, at.previous, kPath);
            if (at.showsNext) PaintCurveHandle(context, at.key, at.next, kPath);
        }
        for (size_t i = 0; i < placed.size(); ++i) {  // on top, since they are hit first
            PaintGrip(context, placed[i].key, kPath, keys[i].Has(MVKey::Selected) ? kPath : kShade);
        }
    }
}
