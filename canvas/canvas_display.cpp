/*
 * Shows the active composition at its zoom and offset, and lets the user zoom and pan it. Zoom and
 * offset live in the composition, so ZoomAt and OnMouseMove change them there and tell the parent,
 * while GetViewMatrix turns them into the mapping between composition and view. Paint asks frame_
 * for an image of the present area and, until that is there, draws the last one moved to its new
 * place. Renders that arrive later lead to Rerender and so to another paint.
 */
#include "canvas/canvas_display.h"

#include <algorithm>
#include <cmath>

#include "gui/editor_commands.h"
#include "gui/pictures.h"
#include "imaging/core/pixel_view.h"

using platform::Point;
using platform::Rect;

namespace {

constexpr LGuiColor kSurround{150, 150, 150}, kEdge{110, 110, 110}, kBlank{200, 200, 200};
constexpr int kEmptyCanvas = 547;  // a picture
constexpr double kLeastZoom = 0.015, kGreatestZoom = 100;
constexpr double kZoomStep = 0.015;

}  // namespace

MVCanvasDisplay::MVCanvasDisplay(MVProject& project, MVManagerRender& render)
    : project_(project), render_(render), frame_(render, [this] { Invalidate(); }) {
    render_.onRendersArrived = [this] { Rerender(); };
}

// The render manager is only referred to and may live on, so its callback, which holds this, must
// go.
MVCanvasDisplay::~MVCanvasDisplay() { render_.onRendersArrived = nullptr; }

void MVCanvasDisplay::Rerender() {
    // Without the mark, Update would find the same composition, time and area and keep the old
    // image.
    frame_.MarkChanged();
    Invalidate();
}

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
    // The composition's point under the pointer is kept in place: it is noted first, the zoom
    // changes, and the offset takes up the difference. If the point lands at 320 with the pointer
    // at 300, the offset moves by -20.
    const MVPoint under = ViewToComposition(at);
    // One step is 1.5 %. Many steps back at once, such as -100, give the factor -0.5, which the
    // clamp turns into the least zoom.
    scene->viewZoom = std::clamp(scene->viewZoom * (1 + steps * kZoomStep), kLeastZoom, kGreatestZoom);
    const MVPoint now = GetViewMatrix().Map(under);
    scene->viewOffset = scene->viewOffset + MVPoint{at.x - now.x, at.y - now.y};
    NotifyParent(editor::EditStepDone{.keepFrames = true});
    return true;
}

// With the middle button, or with the left one while the space bar is held.

void MVCanvasDisplay::StartPanning(Point at) {
    if (!project_.GetActiveComposition()) return;
    pannedFrom_ = at;
    SetCapture();
    ShowCursor();
}

void MVCanvasDisplay::EndPanning() {
    if (HasCapture()) ReleaseMouseCapture();
    pannedFrom_ = {};
    ShowCursor();
}

void MVCanvasDisplay::ShowCursor() {
    if (pannedFrom_ || IsModifierKeyDown(' ')) {
        SetCursor(GetResourceCursor(kCursorGrab));
    } else {
        SetCursor(platform::Cursor::Arrow);
    }
}

void MVCanvasDisplay::OnLButtonDown(Point at) {
    if (IsModifierKeyDown(' ')) StartPanning(at);
}

void MVCanvasDisplay::OnMouseMove(Point at) {
    ShowCursor();
    MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!pannedFrom_ || !scene) return;
    scene->viewOffset = scene->viewOffset + MVPoint{at.x - pannedFrom_->x, at.y - pannedFrom_->y};
    // Each move adds only the way since the last one: from 100 over 110 to 115 that is 10 and then
    // 5.
    pannedFrom_ = at;
    NotifyParent(editor::EditStepDone{.keepFrames = true, .refreshPanes = false});
}

void MVCanvasDisplay::Paint(LPaintContext& context) {
    context.FillRect(kSurround, 0, 0, GetWidth(), GetHeight());
    if (const MVSourceComposition* scene = project_.GetActiveComposition()) {
        PaintComposition(context, *scene);
    } else {
        const platform::Image picture = LoadResourceImage(kEmptyCanvas);
        const platform::Size size = picture.size();
        context.DrawImage(picture, std::floor((GetWidth() - size.w) / 2), std::floor((GetHeight() - size.h) / 2));
    }
}

void MVCanvasDisplay::PaintComposition(LPaintContext& context, const MVSourceComposition& scene) {
    const MVRenderArea area = GetRenderArea(scene, GetSize(), GetScale());
    if (area.place.empty()) return;
    frame_.Update(scene, area);
    const Rect &frame = area.frame, &place = area.place;
    // One pixel of the screen, 0.5 at a scale of 2. The edge is a rectangle that much larger than
    // the frame on each side.
    const double line = 1 / GetScale();
    context.FillRect(kEdge, frame.x - line, frame.y - line, frame.w + 2 * line, frame.h + 2 * line);
    const LImageBuffer* const image = frame_.GetImage(scene);
    if (image && frame_.GetArea() == area) {
        context.DrawPixels(ViewPixels(*image), place.x, place.y, place.w, place.h);
    } else {
        // Until the frame is there: the last one, where it belongs now.
        context.FillRect(scene.background == MVSourceComposition::Solid ? scene.backgroundColor.ToGuiColor() : kBlank,
                         place.x, place.y, place.w, place.h);
        if (image) {
            // Takes points of the last area back to the composition and from there to the present
            // area. After zooming from 1 to 2 the old image is drawn twice as large.
            MVMatrix toNow = frame_.GetArea().toPoints;
            toNow.Invert();
            toNow = toNow * area.toPoints;
            const Rect& last = frame_.GetArea().place;
            const MVRectangle now = toNow.TransformLine({last.x, last.y, last.right(), last.bottom()});
            context.ClipToRect(place.x, place.y, place.w, place.h);
            context.DrawPixels(ViewPixels(*image), now.left, now.top, now.Width(), now.Height());
            context.ResetClip();
        }
    }
}
