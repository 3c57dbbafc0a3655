/*
 * Paints the composition with its marks and turns mouse and keys into gestures, hovering and
 * cursors. OnChange marks what a session change has outdated and calls Invalidate; the next
 * painting asks frame_ for a picture, and frame_ invalidates again when a late one arrives. While
 * gesture_ is set, mouse moves go to it instead of to the hover test. pointer_ holds the last
 * position, so that gesture, hover and cursor can be worked out again when only a key has changed.
 */
#include "canvas/canvas_display.h"

#include <cmath>

#include "canvas/gestures/pan_view.h"
#include "canvas/gestures/transform_objects.h"
#include "canvas/overlays/outlines.h"
#include "canvas/path_menu.h"
#include "canvas/snapping_grid.h"
#include "canvas/tools/select_tool.h"
#include "canvas/tools/tools.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "editor_dialogs/object_menu.h"
#include "gui/paint/pictures.h"
#include "imaging/core/pixel_view.h"
#include "paint/image_painter.h"
#include "platform/window.h"

using platform::Point;
using platform::Rect;

namespace {

constexpr LGuiColor kSurround{150, 150, 150}, kEdge{110, 110, 110}, kBlank{200, 200, 200};
constexpr LGuiColor kGridLine{50, 215, 100}, kWhiteGridLine{236, 236, 236};
constexpr int64_t kReadAhead = 2000;  // in milliseconds; photos are decoded so long before they are shown

// Paints four strips that don't overlap and leaves inner untouched. With outer 100 by 80 at 0, 0
// and inner 60 by 50 at 20, 10, they are 100 by 10 above, 100 by 20 below and 20 by 50 on each
// side. Inner must lie within outer, or sizes turn negative.
void FillAround(LPaintContext& context, LGuiColor color, const Rect& inner, const Rect& outer) {
    context.FillRect(color, outer.x, outer.y, outer.w, inner.y - outer.y);
    context.FillRect(color, outer.x, inner.bottom(), outer.w, outer.bottom() - inner.bottom());
    context.FillRect(color, outer.x, inner.y, inner.x - outer.x, inner.h);
    context.FillRect(color, inner.right(), inner.y, outer.right() - inner.right(), inner.h);
}

}  // namespace

MVCanvasDisplay::MVCanvasDisplay(MVEditorSession& session)
    : MVGestureControl(session), frame_(session.GetRender(), [this] { Invalidate(); }) {
    session.GetRender().onRendersArrived = [this] { Rerender(); };
    session.GetPlayback().isFrameShown = [this] { return IsFrameShown(); };
    listening_ = session.changed.Connect([this](const MVChange& change) { OnChange(change); });
    // Frames and handles may be hidden during playback.
    playing_ = session.GetPlayback().stateChanged.Connect([this] { Invalidate(); });
}

MVCanvasDisplay::~MVCanvasDisplay() {
    // Both callbacks capture this, so they must not outlive the canvas.
    session_.GetRender().onRendersArrived = nullptr;
    session_.GetPlayback().isFrameShown = nullptr;
}

// Playback doesn't wait for frames that nobody can see. A minimised window is never painted, so the frame is requested
// here.
bool MVCanvasDisplay::IsFrameShown() {
    const MVSourceComposition* const composition = session_.GetComposition();
    // Answers true when there is nothing to wait for, or playback would be held up by a frame that
    // is never painted.
    if (!composition || !GetView()) return true;
    const MVRenderArea area = GetRenderArea(*composition, GetSize(), GetScale());
    if (area.place.empty()) return true;
    // A known picture, or one rendered within the short wait of Update, is finished at once, so
    // the test below can already succeed in this call.
    if (!GetView()->window()->isVisible()) frame_.Update(*composition, area);
    return frame_.IsFinished(*composition);
}

void MVCanvasDisplay::Rerender() {
    // Update skips its work while time and area stay the same, so a change of content has to be
    // marked.
    frame_.MarkChanged();
    selectionMarks_.MarkChanged();
    Invalidate();
}

void MVCanvasDisplay::SetGridVisible(bool visible) {
    isGridVisible_ = visible;
    Invalidate();
}

void MVCanvasDisplay::SetLiveDrawing(bool live) {
    // If no painter can be made below, the empty snapshot lets Paint go on drawing live.
    snapshot_.Clear();
    if (!live) {
        const double scale = GetScale();
        // The snapshot is in device pixels: 1600 by 1200 for a canvas of 800 by 600 at scale 2.
        // The painter is scaled by the same 2, so PaintAll can go on working in points.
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

void MVCanvasDisplay::OnChange(const MVChange& change) {
    // Stores the new tool and tells whether it differs from the old one. A running gesture belongs
    // to the old tool and is cancelled.
    if (std::exchange(tool_, session_.GetTool()) != session_.GetTool()) {
        gesture_.Cancel();
        ShowCursor();
    }
    if (isUnderPointer_ && !gesture_ && !change.isStep && view_.HasMarks()) FollowPointer();
    // The kinds are compared by rank, so their order in MVChange matters. Below Object the frame
    // needs no mark, since Update itself notices another time or area.
    if (change.kind >= MVChange::Time) selectionMarks_.MarkChanged();
    if (change.kind >= MVChange::Object) return Rerender();
    Invalidate();
}

// Mouse

void MVCanvasDisplay::OnLButtonDown(Point at) {
    if (!session_.GetComposition()) return;
    if (IsModifierKeyDown(' ')) return StartGesture(PressWithSpaceBar(view_, MVPointer::Now(at)));
    if (!gesture_) StartGesture(FindTool(session_.GetTool()).press(view_, MVPointer::Now(at)));
}

// Called for the second press of a double click. On a selected object it opens the masks, the text or the path, unless
// a drag follows.
void MVCanvasDisplay::OnLButtonDblClk(Point at) {
    // The first press may have opened a text that was flying in. Now it rests somewhere else.
    const MVSourceComposition* const composition = session_.GetComposition();
    const bool isTextOpen = composition && composition->GetSelectionMode() == MVSelectionMode::Text;
    if (isTextOpen && view_.HitTestObject(at) != composition->GetEditedObject()) return;
    OnLButtonDown(at);
    if (auto* const pressed = dynamic_cast<MVMoveObjects*>(gesture_.Get())) pressed->OpenByClick();
}

void MVCanvasDisplay::OnRButtonDown(Point at) {
    if (!session_.GetComposition() || gesture_) return;
    const MVCanvasMark mark = HitTestMarks(view_, {at});
    if (ShowPathMenu(view_, *this, at, mark)) return;
    // A handle may extend beyond its object.
    if (const MVObject* const object = mark.handle ? mark.handle.object : view_.FindClickedObject(at)) {
        ShowObjectMenu(session_, *this, {object->Serial(), MVObjectMenu::Canvas});
    } else {
        ShowCanvasMenu(view_, *this);
    }
}

void MVCanvasDisplay::OnMButtonDown(Point at) {
    if (session_.GetComposition()) StartGesture(std::make_unique<MVPanView>(view_, at));
}

void MVCanvasDisplay::OnMouseEnter() {
    isUnderPointer_ = true;
    ShowCursor();
}

void MVCanvasDisplay::OnMouseLeave() {
    isUnderPointer_ = false;
    Hover({}, nullptr);
}

void MVCanvasDisplay::OnMouseMove(Point at) {
    // Kept before anything else, since ShowCursor and a later FollowModifier read it.
    pointer_ = at;
    if (gesture_) {
        MoveGesture(at);
    } else {
        HoverAt(MVPointer::Now(at));
    }
    ShowCursor();
}

void MVCanvasDisplay::HoverAt(const MVPointer& pointer) {
    if (!session_.GetComposition()) return;
    const bool hasHandles = tool_ == MVTool::Select;
    // Only the select tool offers handles. A handle wins over the object under the pointer, which
    // may be another one.
    const MVHandle handle = hasHandles ? HitTestHandle(view_, pointer.at, pointer.Has(LKey::Command)) : MVHandle();
    Hover(handle, handle ? handle.object : view_.FindClickedObject(pointer.at));
}

void MVCanvasDisplay::Hover(const MVHandle& handle, const MVObject* object) {
    // A serial is kept instead of a pointer, so an object deleted later leaves nothing dangling.
    // Serial and grip are both compared, because two objects can have the same grip. Moving within
    // one handle causes neither a repaint nor a callback.
    const MVSerial withHandle = handle ? handle.object->Serial() : 0;
    if (withHandle != objectOfHoveredHandle_ || handle.grip != hoveredGrip_) {
        objectOfHoveredHandle_ = withHandle;
        hoveredGrip_ = handle.grip;
        Invalidate();
        if (onHandleHovered) onHandleHovered(handle);
    }
    session_.SetHoveredObject(object ? object->Serial() : 0);
}

// Something else may have come under the pointer, although it rests.
void MVCanvasDisplay::FollowPointer() {
    const Point pointer = platform::pointer();
    if (!GetView() || !GetScreenRect().contains(pointer)) return;
    pointer_ = GetView()->fromScreen(pointer);
    HoverAt(MVPointer::Now(pointer_));
    ShowCursor();
}

void MVCanvasDisplay::OnLButtonUp(Point at) {
    // The base class goes first, since it may end the gesture, and hovering resumes only without
    // one.
    MVGestureControl::OnLButtonUp(at);
    if (!gesture_) FollowPointer();  // it may have left while a dialog was open
    ShowCursor();
    if (onReleased) onReleased();
}

bool MVCanvasDisplay::OnKeyDown(LKey key) {
    FollowModifier(key);
    return false;
}

bool MVCanvasDisplay::OnKeyUp(LKey key) {
    FollowModifier(key);
    return false;
}

// Applies Shift and others as soon as they are pressed, even if the mouse doesn't move.
void MVCanvasDisplay::FollowModifier(LKey key) {
    if (key != LKey::Shift && key != LKey::Command && key != LKey(' ')) return;
    // A captured drag is repeated at its last position, so that the gesture sees the new state of
    // the key. Otherwise the hover test runs again, because its result depends on Command.
    HasCapture() ? MoveGesture(pointer_) : FollowPointer();
    ShowCursor();
}

std::string MVCanvasDisplay::GetHint() const {
    const char* const hint = gesture_ ? gesture_.Get()->GetHint() : "";
    return *hint ? hint : GetCanvasHint(session_);
}

void MVCanvasDisplay::ShowCursor() {
    if (gesture_) {
        SetCursor(gesture_.Get()->GetCursor());
    } else if (IsModifierKeyDown(' ')) {
        SetCursor(GetResourceCursor(LPicture::CursorGrab));
    } else {
        SetCursor(FindTool(session_.GetTool()).getCursor(view_, MVPointer::Now(pointer_)));
    }
}

// Painting

void MVCanvasDisplay::Paint(LPaintContext& context) {
    if (!snapshot_.HasPixels()) return PaintAll(context);
    const double scale = GetScale();
    // Fills the whole canvas first, since the snapshot keeps its old size when the canvas grows.
    context.FillRect(kSurround, 0, 0, GetWidth(), GetHeight());
    context.DrawPixels(ViewPixels(snapshot_), 0, 0, snapshot_.GetWidth() / scale, snapshot_.GetHeight() / scale);
}

void MVCanvasDisplay::PaintAll(LPaintContext& context) {
    const Rect all = {0, 0, GetWidth(), GetHeight()};
    const MVSourceComposition* const composition = session_.GetComposition();
    if (!composition) {
        frame_.Clear();
        context.FillRect(kSurround, 0, 0, all.w, all.h);
        const platform::Image picture = LoadResourceImage(LPicture::EmptyCanvas);
        const platform::Size size = picture.size();
        context.DrawImage(picture, std::floor((all.w - size.w) / 2), std::floor((all.h - size.h) / 2));
        return;
    }
    const MVRenderArea area = GetRenderArea(*composition, GetSize(), GetScale());
    FillAround(context, kSurround, area.place, all);
    const bool hasMarks = view_.HasMarks();
    // The order is from back to front: the composition is drawn over these bounds, and the other
    // marks come after it.
    if (hasMarks) PaintObjectBounds(context, view_);
    if (!area.place.empty()) PaintComposition(context, *composition, area);
    if (!hasMarks) return;
    if (isGridVisible_ && !area.place.empty()) PaintGrid(context, *composition, area);
    const MVObject* const hovered = composition->FindObject(session_.GetHoveredObject());
    const bool showsHovered = hovered && !hovered->selected && !gesture_ && !composition->GetEditedObject();
    if (showsHovered && composition->IsObjectVisible(*hovered)) {
        PaintHovered(context, view_, *hovered);
    }
    PaintNullObjects(context, view_);
    PaintEditedPaths(context, view_);
    selectionMarks_.Paint(context, view_, bool(gesture_));
    PaintHoveredHandle(context, view_, {composition->FindObject(objectOfHoveredHandle_), hoveredGrip_});
    if (gesture_) gesture_.Get()->Paint(context);
}

void MVCanvasDisplay::PaintComposition(LPaintContext& context, const MVSourceComposition& composition,
                                       const MVRenderArea& area) {
    frame_.Update(composition, area);
    if (session_.GetPlayback().IsPlaying()) {
        session_.GetRender().ReadAhead(composition, composition.currentTime + kReadAhead, area.toPixels, area.size);
    }
    const Rect &frame = area.frame, &place = area.place;
    const double line = 1 / GetScale();
    // Draws a line one device pixel wide, 0.5 points at scale 2, around the outside of the frame,
    // so it covers nothing of the picture.
    FillAround(context, kEdge, frame, {frame.x - line, frame.y - line, frame.w + 2 * line, frame.h + 2 * line});
    const LImageBuffer* const image = frame_.GetImage(composition);
    // Counts a frame once: painting it again at the same time leaves the count alone.
    if (image && std::exchange(shownTime_, frame_.GetTime()) != frame_.GetTime()) {
        session_.GetPlayback().CountShownFrame();
    }
    if (image && frame_.GetArea() == area) {
        context.DrawPixels(ViewPixels(*image), place.x, place.y, place.w, place.h);
        return;
    }

    // Until the new frame is ready, shows the old one at the right place in the current view.
    context.FillRect(
        composition.background == MVSourceComposition::Solid ? composition.backgroundColor.ToGuiColor() : kBlank,
        place.x, place.y, place.w, place.h);
    if (!image) return;
    // Takes points of the old picture back to composition units and from there to the current
    // view. If the old view had 100 points to a unit and the new one has 200, both without an
    // offset, an edge at 300 goes to 3 and then to 600.
    const MVMatrix toNow = frame_.GetArea().toPoints.inverse() * area.toPoints;
    const Rect& last = frame_.GetArea().place;
    const MVRectangle now = TransformLine(toNow, {last.x, last.y, last.right(), last.bottom()});
    // Without the clip, an enlarged old picture would run into the surround. It is lifted again
    // for the marks that are drawn later.
    context.ClipToRect(place.x, place.y, place.w, place.h);
    context.DrawPixels(ViewPixels(*image), now.left, now.top, now.width(), now.height());
    context.ResetClip();
}

void MVCanvasDisplay::PaintGrid(LPaintContext& context, const MVSourceComposition& composition,
                                const MVRenderArea& area) {
    const int cellSize = ReadSettingInt("Settings", "SnappingGridCellSize", 50);
    const MVSnappingGrid grid(composition.GetAspect(), cellSize, area.toPoints.d);
    const LGuiColor color = IsVariantOn("Whitegrid") ? kWhiteGridLine : kGridLine;
    const Rect& place = area.place;
    const double scale = GetScale(), line = 1 / scale;
    // Moves a line onto a whole device pixel, as it could otherwise be smeared over two: 10.3
    // points at scale 2 are 20.6 pixels, rounded to 21, which is 10.5 points.
    const auto onPixel = [=](double points) { return std::round(points * scale) / scale; };
    for (const double column : grid.GetColumns()) {
        const double x = onPixel(area.toPoints.map({column, 0}).x);
        if (x >= place.x && x < place.right()) context.FillRect(color, x, place.y, line, place.h);
    }
    for (const double row : grid.GetRows()) {
        const double y = onPixel(area.toPoints.map({0, row}).y);
        if (y >= place.y && y < place.bottom()) context.FillRect(color, place.x, y, place.w, line);
    }
}
