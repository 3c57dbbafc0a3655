#include "canvas/overlays/outlines.h"

#include <algorithm>
#include <cmath>

#include "paint/paint_context.h"

namespace {

constexpr LGuiColor kSelected{45, 155, 235}, kObjectBounds{200, 200, 200};
constexpr double kLineWidth = 1.5;

void AddOutline(LPathBuilder& outlines, const MVCanvasView& view, const MVQuad& quad) {
    outlines.MoveTo(view.ToCanvas(quad.corners[0]));
    for (const MVPoint corner : {quad.corners[1], quad.corners[2], quad.corners[3]}) {
        outlines.LineTo(view.ToCanvas(corner));
    }
    outlines.Close();
}

}  // namespace

void PaintSelection(LPaintContext& context, const MVCanvasView& view) {
    const MVSourceComposition& scene = *view.session.GetScene();
    LPathBuilder outlines;
    for (const MVObject* object : scene.GetSelectedObjects()) {
        if (!scene.IsObjectVisible(*object)) continue;
        AddOutline(outlines, view, object->GetQuadAtTime(object->GetLocalTime(scene.currentTime)));
    }
    context.StrokePath(SolidBrush(kSelected), nullptr, outlines, kLineWidth);
}

void PaintObjectBounds(LPaintContext& context, const MVCanvasView& view) {
    const MVSourceComposition& scene = *view.session.GetScene();
    const double right = scene.GetAspect() / 2;
    const auto isInside = [=](MVPoint p) { return std::abs(p.x) <= right && std::abs(p.y) <= 0.5; };
    LPathBuilder outlines;
    for (const MVObject* object : scene.GetVisibleObjectsAt(scene.currentTime)) {
        const MVQuad quad = object->GetQuadAtTime(object->GetLocalTime(scene.currentTime));
        if (!std::ranges::all_of(quad.corners, isInside)) AddOutline(outlines, view, quad);
    }
    static const LLineStyle dashes = {.dash = LLineStyle::Custom, .customDash = {3, 2}};
    context.StrokePath(SolidBrush(kObjectBounds), &dashes, outlines, 1);
}
