#include "canvas/canvas_display.h"

#include <algorithm>
#include <cmath>

#include "gui/editor_commands.h"
#include "gui/pictures.h"
#include "imaging/core/pixel_view.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;

namespace {

constexpr LGuiColor kSurround{150, 150, 150};
constexpr double kLeastZoom = 0.015, kGreatestZoom = 100;
constexpr double kZoomStep = 0.015;

}  // namespace

MVCanvasDisplay::MVCanvasDisplay(MVProject& project, MVManagerRender& render) : project_(project), render_(render) {
    render_.onRendersArrived = [this] { Invalidate(); };
}

MVCanvasDisplay::~MVCanvasDisplay() { render_.onRendersArrived = nullptr; }

void MVCanvasDisplay::Rerender() { Invalidate(); }

MVMatrix MVCanvasDisplay::GetViewMatrix() const {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    return scene ? ::GetViewMatrix(*scene, GetSize()) : MVMatrix();
}

MVPoint MVCanvasDisplay::ViewToComposition(Point point) const {
    MVMatrix toUnits = GetViewMatrix();
    toUnits.Invert();
    return toUnits.Map({point.x, point.y});
}

Point MVCanvasDisplay::CompositionToView(MVPoint point) const {
    const MVPoint at = GetViewMatrix().Map(point);
    return {std::round(at.x), std::round(at.y)};
}

bool MVCanvasDisplay::ZoomAt(Point at, double steps) {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene) return false;
    const MVPoint under = ViewToComposition(at);
    scene->viewZoom = std::clamp(scene->viewZoom * (1 + steps * kZoomStep), kLeastZoom, kGreatestZoom);
    const MVPoint now = GetViewMatrix().Map(under);
    scene->viewOffset = scene->viewOffset + MVPoint{at.x - now.x, at.y - now.y};
    NotifyParent(editor::EditStepDone{.keepFrames = true});
    return true;
}

void MVCanvasDisplay::Paint(LPaintContext& context) {
    context.FillRect(kSurround, 0, 0, GetWidth(), GetHeight());
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene) return;
    const MVRenderArea area = GetRenderArea(*scene, GetSize(), GetScale());
    if (area.place.empty()) return;
    LPlainTaskContext task;
    const auto frame = render_.RenderPreview(task, *scene, scene->currentTime, area.toPixels, area.size);
    if (frame) context.DrawPixels(ViewPixels(*frame), area.place.x, area.place.y, area.place.w, area.place.h);
}
