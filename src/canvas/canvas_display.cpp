#include "canvas/canvas_display.h"

#include <algorithm>
#include <cmath>

#include "canvas/snapping_grid.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "editor/messages.h"
#include "gui/paint/pictures.h"
#include "imaging/core/pixel_view.h"
#include "model/values/plane_geometry.h"
#include "paint/image_painter.h"

using platform::Point;
using platform::Rect;

namespace {

constexpr LGuiColor kSurround{150, 150, 150}, kEdge{110, 110, 110}, kBlank{200, 200, 200};
constexpr LGuiColor kObjectBounds{200, 200, 200}, kGridLine{50, 215, 100}, kWhiteGridLine{236, 236, 236};
constexpr int kEmptyCanvas = 547;  // a picture
constexpr double kLeastZoom = 0.015, kGreatestZoom = 100;
constexpr double kZoomStep = 0.015;

void fillAround(LPaintContext& context, LGuiColor color, const Rect& inner, const Rect& outer) {
    context.FillRect(color, outer.x, outer.y, outer.w, inner.y - outer.y);
    context.FillRect(color, outer.x, inner.bottom(), outer.w, outer.bottom() - inner.bottom());
    context.FillRect(color, outer.x, inner.y, inner.x - outer.x, inner.h);
    context.FillRect(color, inner.right(), inner.y, outer.right() - inner.right(), inner.h);
}

}  // namespace

MVCanvasDisplay::MVCanvasDisplay(MVProject& project, MVManagerRender& render)
    : project_(project), render_(render), frame_(render, [this] { Invalidate(); }) {
    render_.onRendersArrived = [this] { Rerender(); };
    projectReplaced_ = project.willBeReplaced.Connect([this] { DropGesture(); });
}

MVCanvasDisplay::~MVCanvasDisplay() { render_.onRendersArrived = nullptr; }

void MVCanvasDisplay::Rerender() {
    frame_.MarkChanged();
    Invalidate();
}

void MVCanvasDisplay::SetGridVisible(bool visible) {
    isGridVisible_ = visible;
    Invalidate();
}

void MVCanvasDisplay::SetLiveDrawing(bool live) {
    snapshot_.Clear();
    if (!live) {
        const double scale = GetScale();
        LImageBuffer picture(PixelBGRA32, static_cast<int>(GetWidth() * scale), static_cast<int>(GetHeight() * scale),
                             LAlpha::Premultiplied);
        LImagePainter painter(picture);
        if (!painter.IsValid()) return;
        painter->Scale(scale, scale);
        PaintAll(painter.Context());
        snapshot_ = std::move(picture);
    }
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

MVObject* MVCanvasDisplay::HitTestObject(Point at) const {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene) return nullptr;
    const MVPoint point = ViewToComposition(at);
    const int64_t time = scene->currentTime;
    const auto isHit = [&](const MVObject& object) {
        if (object.Has(MVObject::Locked) || !scene->IsObjectVisible(object)) return false;
        return PointInQuad(point, object.GetQuadAtTime(static_cast<double>(time - object.origin)));
    };
    for (MVObject& object : scene->Objects()) {  // also where their time is over
        if (object.selected && isHit(object)) return &object;
    }
    for (MVObject& object : scene->Objects()) {
        const int64_t start = object.origin + object.inPoint;
        if (time >= start && time <= start + object.duration && isHit(object)) return &object;
    }
    return nullptr;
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
    EndMoving();
    FinishShape();
    ShowCursor();
}

// Undo in the middle of a drag: the rest of the drag belongs to nothing.
void MVCanvasDisplay::DropGesture() {
    moved_.clear();
    isMoving_ = false;
    drawn_ = 0;
    if (HasCapture()) EndPanning();
}

void MVCanvasDisplay::ShowCursor() {
    if (pannedFrom_ || IsModifierKeyDown(' ')) {
        SetCursor(GetResourceCursor(kCursorGrab));
    } else {
        SetCursor(tool_ == MVCanvasTool::Select ? platform::Cursor::Arrow : platform::Cursor::Cross);
    }
}

void MVCanvasDisplay::OnLButtonDown(Point at) {
    if (IsModifierKeyDown(' ')) {
        StartPanning(at);
    } else if (tool_ == MVCanvasTool::Select) {
        Select(at);
    } else {
        StartShape(at);
    }
}

void MVCanvasDisplay::OnCaptureLost() {
    pannedFrom_ = {};
    EndMoving();
    FinishShape();
}

void MVCanvasDisplay::OnMouseMove(Point at) {
    ShowCursor();
    if (!moved_.empty()) return DragSelected(at);
    if (drawn_) return DragShape(at);
    MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!pannedFrom_ || !scene) return;
    scene->viewOffset = scene->viewOffset + MVPoint{at.x - pannedFrom_->x, at.y - pannedFrom_->y};
    pannedFrom_ = at;
    NotifyParent(editor::EditStepDone{.keepFrames = true, .refreshPanes = false});
}

void MVCanvasDisplay::Paint(LPaintContext& context) {
    if (!snapshot_.HasPixels()) return PaintAll(context);
    const double scale = GetScale();
    context.FillRect(kSurround, 0, 0, GetWidth(), GetHeight());
    context.DrawPixels(ViewPixels(snapshot_), 0, 0, snapshot_.GetWidth() / scale, snapshot_.GetHeight() / scale);
}

void MVCanvasDisplay::PaintAll(LPaintContext& context) {
    const Rect all = {0, 0, GetWidth(), GetHeight()};
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene) {
        frame_.Clear();
        context.FillRect(kSurround, 0, 0, all.w, all.h);
        const platform::Image picture = LoadResourceImage(kEmptyCanvas);
        const platform::Size size = picture.size();
        context.DrawImage(picture, std::floor((all.w - size.w) / 2), std::floor((all.h - size.h) / 2));
        return;
    }
    const MVRenderArea area = GetRenderArea(*scene, GetSize(), GetScale());
    fillAround(context, kSurround, area.place, all);
    PaintObjectBounds(context, *scene);
    if (!area.place.empty()) {
        PaintComposition(context, *scene, area);
        if (isGridVisible_) PaintGrid(context, *scene, area);
    }
    PaintSelection(context, *scene);
}

// Under the composition: they are seen where objects stick out of it.
void MVCanvasDisplay::PaintObjectBounds(LPaintContext& context, const MVSourceComposition& scene) {
    const double right = scene.GetAspect() / 2;
    const auto isInside = [=](MVPoint p) { return std::abs(p.x) <= right && std::abs(p.y) <= 0.5; };
    LPathBuilder outlines;
    for (const MVObject* object : scene.GetVisibleObjectsAt(scene.currentTime)) {
        const MVQuad quad = object->GetQuadAtTime(static_cast<double>(scene.currentTime - object->origin));
        if (std::ranges::all_of(quad.corners, isInside)) continue;
        const auto [a, b, c, d] = quad.corners;
        const auto at = [&](MVPoint corner) {
            const Point point = CompositionToView(corner);
            return LPathPoint{point.x, point.y};
        };
        outlines.MoveTo(at(a));
        for (const MVPoint corner : {b, c, d}) outlines.LineTo(at(corner));
        outlines.Close();
    }
    static const LLineStyle dashes = {.dash = LLineStyle::Custom, .customDash = {3, 2}};
    context.StrokePath(SolidBrush(kObjectBounds), &dashes, outlines, 1);
}

void MVCanvasDisplay::PaintComposition(LPaintContext& context, const MVSourceComposition& scene,
                                       const MVRenderArea& area) {
    frame_.Update(scene, area);
    const Rect &frame = area.frame, &place = area.place;
    const double line = 1 / GetScale();
    fillAround(context, kEdge, frame, {frame.x - line, frame.y - line, frame.w + 2 * line, frame.h + 2 * line});
    const LImageBuffer* const image = frame_.GetImage(scene);
    if (image && frame_.GetArea() == area) {
        context.DrawPixels(ViewPixels(*image), place.x, place.y, place.w, place.h);
        return;
    }

    // Until the frame is there: the last one, where it belongs now.
    context.FillRect(scene.background == MVSourceComposition::Solid ? scene.backgroundColor.ToGuiColor() : kBlank,
                     place.x, place.y, place.w, place.h);
    if (!image) return;
    MVMatrix toNow = frame_.GetArea().toPoints;
    toNow.Invert();
    toNow = toNow * area.toPoints;
    const Rect& last = frame_.GetArea().place;
    const MVRectangle now = toNow.TransformLine({last.x, last.y, last.right(), last.bottom()});
    context.ClipToRect(place.x, place.y, place.w, place.h);
    context.DrawPixels(ViewPixels(*image), now.left, now.top, now.Width(), now.Height());
    context.ResetClip();
}

void MVCanvasDisplay::PaintGrid(LPaintContext& context, const MVSourceComposition& scene, const MVRenderArea& area) {
    const int cellSize = ReadSettingInt("Settings", "SnappingGridCellSize", 50);
    const MVSnappingGrid grid(scene.GetAspect(), cellSize, area.toPoints.m11);
    const LGuiColor color = IsSplitVariantOn("MORVANEWhitegridon", "MORVANEWhitegridoff") ? kWhiteGridLine : kGridLine;
    const Rect& place = area.place;
    const double scale = GetScale(), line = 1 / scale;
    const auto onPixel = [=](double points) { return std::round(points * scale) / scale; };
    for (const double column : grid.GetColumns()) {
        const double x = onPixel(area.toPoints.Map({column, 0}).x);
        if (x >= place.x && x < place.right()) context.FillRect(color, x, place.y, line, place.h);
    }
    for (const double row : grid.GetRows()) {
        const double y = onPixel(area.toPoints.Map({0, row}).y);
        if (y >= place.y && y < place.bottom()) context.FillRect(color, place.x, y, place.w, line);
    }
}
