#include "canvas/canvas_view.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>

#include "canvas/gestures/erase.h"
#include "canvas/handles.h"
#include "canvas/nearest.h"
#include "canvas/shown_parts.h"
#include "model/shape_object.h"
#include "model/values/plane_geometry.h"
#include "render/object_effects.h"

namespace {

constexpr double kLeastZoom = 0.015, kGreatestZoom = 100;
constexpr double kZoomStep = 0.015;
constexpr double kLeastSide = 8;  // in points of the canvas; thinner objects can be hit beside their frame
const LLineStyle kRound = {.cap = LLineStyle::Round, .join = LLineStyle::RoundJoin};

bool IsInFrame(const MVObject& object, platform::Point at, const MVMatrix& toCanvas, int64_t time) {
    const MVQuad frame = TransformQuad(toCanvas, object.GetQuadAtTime(object.GetLocalTime(time)));
    return PointInQuad(at, WidenQuad(frame, kLeastSide));
}

// The stroke is painted with round ends, and is as wide or flat as its object: a line that was stretched is hit on all
// of it.
bool IsOnStroke(const MVObjectShape& shape, platform::Point at, const LPathBuilder& outline, const MVMatrix& matrix,
                double time) {
    const double width = shape.GetStrokeWidth().GetValueAtTime(time);
    const double squares = matrix.a * matrix.a + matrix.b * matrix.b + matrix.c * matrix.c + matrix.d * matrix.d;
    const double area = std::abs(matrix.determinant()), stretch = std::sqrt(std::max(squares - 2 * area, 0.0));
    const double leastScale = (std::sqrt(squares + 2 * area) - stretch) / 2;
    if (outline.HitTestStroke(&kRound, at, width * leastScale + kLeastSide)) return true;
    if (!(width * stretch > 1) || !(area > 0)) return false;
    const double scale = std::sqrt(area);  // strokes aren't exact in the small units of the object
    LPathBuilder unstretched = shape.GetVertexPath().BuildPathAtTime(time);
    unstretched.Scale(scale, scale);
    return unstretched.HitTestStroke(&kRound, matrix.inverse().map(at) * scale, width * scale);
}

bool IsInMasks(const MVObject& object, platform::Point at, const MVMatrix& matrix, double time) {
    const auto masks = object.GetMasks().Masks();
    if (std::ranges::none_of(masks, &MVMask::enabled)) return true;
    const double pixelScale = GetEffectView(GetEffectBounds(object, time), matrix, matrix.a).pixelScale;
    return std::ranges::any_of(masks, [&](const MVMask& mask) {
        if (!mask.enabled || !(mask.GetOpacity().GetValueAtTime(time) > 0)) return false;
        LPathBuilder outline = mask.GetVertexPath().BuildPathAtTime(time);
        outline.Transform(matrix);
        outline.Close();
        const double growth = mask.GetGrowth(time, pixelScale);
        if (growth < 0) return outline.HitTestFill(at) && !outline.HitTestStroke(&kRound, at, -growth);
        return outline.HitTestFill(at) || outline.HitTestStroke(&kRound, at, growth + kLeastSide);
    });
}

// False beside a shape or a mask and on an erased part, although the frame is hit: that of a slanting line covers much
// that one sees, and so do the corners of a round portrait.
bool IsOnShape(const MVObject& object, platform::Point at, const MVMatrix& toCanvas, int64_t compositionTime,
               bool withInside = false) {
    const double time = object.GetLocalTime(compositionTime);
    const MVMatrix matrix = object.GetTransform().GetWorldMatrix(time) * toCanvas;
    if (!IsInMasks(object, at, matrix, time) || IsErased(object, matrix.inverse().map(at))) return false;
    const auto* const shape = As<MVObjectShape>(&object);
    if (!shape) return true;
    LPathBuilder outline = shape->GetVertexPath().BuildPathAtTime(time);
    outline.Transform(matrix);
    if ((withInside || shape->fillKind != MVObjectShape::None) && outline.HitTestFill(at)) return true;
    return IsOnStroke(*shape, at, outline, matrix, time);
}

// A composition is hit only where it shows something.
bool IsHit(const MVObject& object, platform::Point at, const MVMatrix& toCanvas, int64_t time) {
    if (!IsInFrame(object, at, toCanvas, time)) return false;
    if (object.Type() != MVNodeType::CompositionObject) return true;
    return std::ranges::any_of(ListShownParts(object, time, toCanvas), [&](const MVShownPart& part) {
        return IsInFrame(*part.object, at, part.matrix, part.time) &&
               IsOnShape(*part.object, at, part.matrix, part.time);
    });
}

// The outlines of null objects are painted over everything else.
bool IsOutlineHit(const MVObject& object, platform::Point at, const MVMatrix& toCanvas, int64_t time) {
    if (object.Type() != MVNodeType::NullObject) return false;
    const MVQuad frame = TransformQuad(toCanvas, object.GetQuadAtTime(object.GetLocalTime(time)));
    return std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int i) {
        const MVPoint nearest = NearestPointOnSegment(at, frame.corners[i], frame.corners[(i + 1) % 4]);
        return Distance(nearest, at) < kLeastSide / 2;
    });
}

double GetArea(const MVObject& object, int64_t time) {
    const MVQuad frame = object.GetQuadAtTime(object.GetLocalTime(time));
    return std::abs(Cross(frame.corners[1] - frame.corners[0], frame.corners[3] - frame.corners[0]));
}

}  // namespace

MVMatrix MVCanvasView::GetMatrix() const {
    const MVSourceComposition* const composition = session.GetComposition();
    return composition ? GetViewMatrix(*composition, size) : MVMatrix();
}

MVPoint MVCanvasView::ViewToComposition(platform::Point point) const { return GetMatrix().inverse().map(point); }

platform::Point MVCanvasView::CompositionToView(MVPoint point) const {
    const MVPoint at = GetMatrix().map(point);
    return {std::round(at.x), std::round(at.y)};
}

bool MVCanvasView::HasMarks() const {
    const MVPlayback& playback = session.GetPlayback();
    const bool isVideo = playback.mode == MVPlaybackMode::RealTime || playback.mode == MVPlaybackMode::FromMemory;
    return !playback.IsPlaying() || !isVideo;
}

MVObject* MVCanvasView::FindSelectedObject(platform::Point at) const {
    for (MVObject* object : ListPresentObjectsWithFrame(*this)) {
        const bool isLocked = object->Has(MVObject::Locked);
        if (!isLocked && IsHit(*object, at, GetMatrix(), session.GetComposition()->currentTime)) return object;
    }
    return nullptr;
}

MVObject* MVCanvasView::HitTestObject(platform::Point at) const {
    const MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return nullptr;
    const int64_t time = composition->currentTime;
    // An edited path is always shown, but a text only with its object.
    MVObject* const open = FindOpenObject(*composition);
    const bool isText = composition->GetSelectionMode() == MVSelectionMode::Text;
    const auto isInFrame = [&](const MVObject* object) {
        return !object->Has(MVObject::Locked) && IsInFrame(*object, at, GetMatrix(), time);
    };
    if (open && isInFrame(open) && (!isText || composition->IsObjectThere(*open, time))) return open;
    MVObject* const selected = FindSelectedObject(at);
    if (selected && selected->Type() == MVNodeType::NullObject) return selected;  // it is painted over all others
    // The corner of a null object lies in the middle of its children.
    MVObject* const front = FindFrontObject(at, !selected);
    if (!front) {
        // In the timeline, a frame shows what is selected, wherever the time marker is.
        const std::vector<MVObject*> framed =
            session.showsStoryboard ? ListPresentObjectsWithFrame(*this) : ListObjectsWithFrame(*this);
        const auto found = std::ranges::find_if(framed, isInFrame);
        return found == framed.end() ? nullptr : *found;
    }
    // A selected title can be dragged although a transparent image covers it, but so can a title on a selected photo.
    return selected && GetArea(*front, time) >= GetArea(*selected, time) / 2 ? selected : front;
}

MVObject* MVCanvasView::FindClickedObject(platform::Point at) const {
    MVObject* const dragged = HitTestObject(at);
    if (!dragged || dragged == FindOpenObject(*session.GetComposition())) return dragged;
    MVObject* const front = FindFrontObject(at);
    return front ? front : dragged;
}

MVObject* MVCanvasView::FindFrontObject(platform::Point at, bool withNullObjects, bool withInside) const {
    const MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return nullptr;
    const MVMatrix toCanvas = GetMatrix();
    const int64_t time = composition->currentTime;
    std::vector<MVObject*> visible = composition->GetVisibleObjectsAt(time);  // ordered from back to front
    std::erase_if(visible, [=](const MVObject* object) {
        return object->Has(MVObject::Locked) || (!withNullObjects && object->Type() == MVNodeType::NullObject);
    });
    for (MVObject* object : visible) {
        if (IsOutlineHit(*object, at, toCanvas, time)) return object;
    }
    MVObject* beside = nullptr;
    for (MVObject* object : std::views::reverse(visible)) {
        if (!IsHit(*object, at, toCanvas, time) || !IsDrawn(*object, time)) continue;
        if (IsOnShape(*object, at, toCanvas, time, withInside)) return object;
        if (!beside) beside = object;
    }
    return beside;
}

bool IsDrawn(const MVObject& object, int64_t compositionTime) {
    constexpr double kNothing = 1e-9;                          // an area, in composition units
    if (object.Type() == MVNodeType::NullObject) return true;  // the canvas shows its outline
    const double time = object.GetLocalTime(compositionTime);
    const MVTransform& transform = object.GetTransform();
    const MVRectangle area = object.ClipBoundsToMasks(object.GetBoundsAtTime(time), time);
    return transform.GetOpacity().GetValueAtTime(time) > 0 && area.width() >= 0 && area.height() >= 0 &&
           area.width() + area.height() > 0 && std::abs(transform.GetWorldMatrix(time).determinant()) > kNothing;
}

bool MVCanvasView::ZoomAt(platform::Point at, double steps) {
    MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return false;
    const MVPoint under = ViewToComposition(at);
    composition->viewZoom = std::clamp(composition->viewZoom * (1 + steps * kZoomStep), kLeastZoom, kGreatestZoom);
    composition->viewOffset = composition->viewOffset + at - GetMatrix().map(under);
    session.Notify({MVChange::View});
    return true;
}
