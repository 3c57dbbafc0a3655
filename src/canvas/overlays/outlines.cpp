/*
 * Paints the marks around objects: frames with handles, hover corners, null objects and dashed
 * bounds. Quads come in the units of the composition and are mapped to the view before painting;
 * nothing is kept between calls. PaintSelection paints the frames first, then the motion paths and
 * last the handles, which thus stay on top.
 */
#include "canvas/overlays/outlines.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "canvas/motion_path.h"
#include "canvas/overlays/grips.h"
#include "gui/paint/pictures.h"
#include "gui/units.h"
#include "imaging/core/image_buffer.h"
#include "imaging/core/pixel_view.h"
#include "paint/image_painter.h"

using platform::Point;
using platform::Rect;

namespace {

constexpr LGuiColor kSelected{45, 155, 235}, kHandle{200, 200, 200}, kObjectBounds{200, 200, 200};
constexpr LGuiColor kHovered{255, 0, 0}, kNull{163, 73, 164};
constexpr LGuiColorAlpha kShade{60, 60, 60, 110};
constexpr double kDash = 3, kDashGap = 2;
constexpr double kAnchorSize = UnitX(1.5), kCrossSize = UnitX(2) + 1;
constexpr size_t kFewAnchors = 10;  // are painted one by one

// Goes through the centres of pixels, in the order of a rectangle's corners.
void AddOutline(LPathBuilder& outlines, const MVCanvasView& view, const MVQuad& quad) {
    const auto at = [&](int corner) {
        const Point point = view.CompositionToView(quad.corners[corner]);
        // A line of width 1 at x = 10 then covers 10 to 11 instead of halves of two pixels.
        return Point{point.x + 0.5, point.y + 0.5};
    };
    outlines.MoveTo(at(0));
    for (const int corner : {3, 2, 1}) outlines.LineTo(at(corner));
    outlines.Close();
}

// Paints only visible dashes, since the outline of a large object would have millions of them at a high zoom. Dashes
// below the composition aren't visible either.
void PaintVisibleDashes(LPaintContext& context, Point from, Point to, platform::Size canvas, const Rect& composition) {
    const Point way{to.x - from.x, to.y - from.y};
    double first = 0, last = 1;  // the visible part of the line, from 0 to 1
    const auto clip = [&](double start, double length, double side) {
        // A line parallel to these sides never crosses them: it is either outside, and last = 0
        // rejects it below, or not limited by them.
        if (length == 0 && (start < 0 || start > side)) last = 0;
        if (length == 0) return;
        // From -50 with a length of 200 on a canvas 100 wide, the shares are 0.25 and 0.75. The
        // braces matter: with them minmax returns values, without them references to temporaries
        // that are gone.
        const auto [enters, leaves] = std::minmax({-start / length, (side - start) / length});
        first = std::max(first, enters);
        last = std::min(last, leaves);
    };
    clip(from.x, way.x, canvas.w);
    clip(from.y, way.y, canvas.h);
    const double length = std::hypot(way.x, way.y);
    if (!(first < last && length > 0)) return;
    constexpr double kStep = kDash + kDashGap;
    // Goes back to a multiple of the step, so that the dashes keep their places on the line when
    // another part becomes visible: 52 becomes 50.
    const double begin = std::floor(first * length / kStep) * kStep, end = last * length;
    const auto at = [&](double distance) {
        const double share = distance / length;
        return Point{from.x + share * way.x, from.y + share * way.y};
    };
    const bool isUpright = way.x == 0 || way.y == 0;  // the usual case; rectangles are painted faster than strokes
    LPathBuilder turned;
    for (int i = 0; begin + i * kStep < end; ++i) {
        const Point start = at(begin + i * kStep), stop = at(std::min(begin + i * kStep + kDash, end));
        // A dash with both ends in the rectangle lies wholly in it. One that crosses its edge is
        // painted whole.
        if (composition.contains(start) && composition.contains(stop)) continue;
        if (isUpright) {
            // The side may run left or up, so the smaller coordinates are the corner. Across the
            // line the extent is 0 and becomes a thickness of 1.
            context.FillRect(kObjectBounds, std::round(std::min(start.x, stop.x)),
                             std::round(std::min(start.y, stop.y)),
                             std::max(std::round(std::abs(stop.x - start.x)), 1.0),
                             std::max(std::round(std::abs(stop.y - start.y)), 1.0));
        } else {
            turned.MoveTo({start.x + 0.5, start.y + 0.5});  // through the centres of pixels
            turned.LineTo({stop.x + 0.5, stop.y + 0.5});
        }
    }
    if (!isUpright) context.StrokePath(SolidBrush(kObjectBounds), nullptr, turned, 1);
}

void PaintAnchor(LPaintContext& context, Point at, LGuiColor color) {
    const auto paint = [&](LGuiColorAlpha ink, double width) {
        LPathBuilder ring;
        // The diameters differ by twice the width, so the band between the two ellipses is as
        // thick as the width.
        for (const double size : {kAnchorSize + width, kAnchorSize - width}) {
            ring.AddEllipse(at.x + 0.5 - size / 2, at.y + 0.5 - size / 2, size, size);
        }
        // Centred on the same half point as the ring. With a width of 3, a bar begins 1 further
        // out on each side than with 1, so the shade leaves a rim around the colour.
        const double length = kCrossSize + width - 1, along = (length - 1) / 2, across = (width - 1) / 2;
        context.FillPath(SolidBrush(ink), ring);
        context.FillRect(ink, at.x - along, at.y - across, length, width);
        context.FillRect(ink, at.x - across, at.y - along, width, length);
    };
    paint(kShade, 3);  // makes the dashes visible on any background
    paint(color, 1);
}

// Paints many anchor points: the first one into an image, which is copied to the others.
class AnchorStamp {
public:
    // The image has `scale` pixels for each point, and the painter is scaled alike, so PaintAnchor
    // works in points here too.
    explicit AnchorStamp(double scale)
        : image_(PixelBGRA32, static_cast<int>(kSide * scale), static_cast<int>(kSide * scale), LAlpha::Premultiplied) {
        image_.Erase();
        LImagePainter painter(image_);
        painter->Scale(scale, scale);
        PaintAnchor(painter.Context(), {kMiddle, kMiddle}, kHandle);
    }
    void Paint(LPaintContext& context, Point at) const {
        context.DrawPixels(ViewPixels(image_), at.x - kMiddle, at.y - kMiddle, kSide, kSide);
    }

private:
    // The length of the shaded bars in PaintAnchor, kCrossSize + 3 - 1. Around kMiddle they reach
    // from 0 to kSide; a wider shade needs a larger side.
    static constexpr double kSide = kCrossSize + 2, kMiddle = (kSide - 1) / 2;
    LImageBuffer image_;
};

// The colour is the ink of an anchor, but only the fill of a grip.
void PaintHandle(LPaintContext& context, Point at, int grip, LGuiColor color) {
    grip == MVHandle::Anchor ? PaintAnchor(context, at, color) : PaintGrip(context, at, kSelected, color);
}

}  // namespace

void PaintSelection(LPaintContext& context, const MVCanvasView& view, const std::vector<MVObject*>& objects) {
    std::vector<MVQuad> frames;
    for (const MVObject* object : objects) {
        LPathBuilder outline;  // one for each, since rectangles are stroked much faster than other paths
        AddOutline(outline, view, frames.emplace_back(GetFrame(view, *object)));
        context.StrokePath(SolidBrush(kSelected), nullptr, outline, 1);
    }
    PaintMotionPaths(context, view);

    const std::vector<MVObject*> withHandles = ListObjectsWithHandles(view);
    std::optional<AnchorStamp> stamp;  // at other scales, lines are fitted to the pixels of the window
    if (withHandles.size() > kFewAnchors && view.scale == std::floor(view.scale)) stamp.emplace(view.scale);
    // Needs both lists in the same order: an object out of turn would hold `next` back, and none
    // after it would get handles. frames[i] belongs to objects[i].
    for (size_t i = 0, next = 0; i < objects.size() && next < withHandles.size(); ++i) {
        if (objects[i] != withHandles[next]) continue;
        ++next;
        for (int grip = 0; grip <= MVHandle::Anchor; ++grip) {
            const Point at = PlaceHandle(view, {objects[i], grip}, frames[i]);
            if (grip == MVHandle::Anchor && stamp) {
                stamp->Paint(context, at);
            } else {
                PaintHandle(context, at, grip, kHandle);
            }
        }
    }
    if (withHandles.size() != 1) return;
    const platform::Image picture = LoadResourceImage(LPicture::TurnHandle);
    const Point at = PlaceHandle(view, {withHandles[0], MVHandle::Turn});
    const Point anchor = PlaceHandle(view, {withHandles[0], MVHandle::Anchor});
    context.PushTransform();
    context.Translate(std::round(at.x), std::round(at.y));
    // With y growing downwards, a handle straight to the right of the anchor gives atan2(d, 0),
    // which is 90 degrees.
    context.Rotate(std::atan2(at.x - anchor.x, anchor.y - at.y) * 180 / std::numbers::pi);  // 0 above the anchor
    context.DrawImage(picture, -picture.size().w / 2, -picture.size().h / 2);
    context.PopTransform();
}

void PaintFrameAround(LPaintContext& context, const MVCanvasView& view, const std::vector<MVObject*>& objects) {
    // Needs at least one object, as an empty list would leave the infinities in place.
    MVPoint first = {HUGE_VAL, HUGE_VAL}, last = {-HUGE_VAL, -HUGE_VAL};
    const MVMatrix toCanvas = view.GetMatrix();
    for (const MVObject* object : objects) {
        for (const MVPoint& corner : TransformQuad(toCanvas, GetFrame(view, *object)).corners) {
            first = {std::min(first.x, corner.x), std::min(first.y, corner.y)};
            last = {std::max(last.x, corner.x), std::max(last.y, corner.y)};
        }
    }
    // Rounds the edges and not the width: 10.4 to 20.6 becomes 10 to 21, which is 11 wide.
    const double left = std::round(first.x), top = std::round(first.y);
    context.FrameRect(SolidBrush(kSelected), nullptr, left + 0.5, top + 0.5, std::round(last.x) - left,
                      std::round(last.y) - top, 1);
}

void PaintHoveredHandle(LPaintContext& context, const MVCanvasView& view, const MVHandle& handle) {
    if (!handle || handle.grip > MVHandle::Anchor) return;
    const std::vector<MVObject*> withHandles = ListObjectsWithHandles(view);  // the selection may have changed
    // Compares only pointers, before anything is read from the object.
    if (std::ranges::find(withHandles, handle.object) == withHandles.end()) return;
    PaintHandle(context, PlaceHandle(view, handle), handle.grip, kSelected);
}

void PaintHovered(LPaintContext& context, const MVCanvasView& view, const MVObject& object) {
    const MVSourceComposition& composition = *view.session.GetComposition();
    const int64_t time = composition.currentTime;
    if (!composition.IsObjectThere(object, time)) return;
    const MVQuad quad = TransformQuad(view.GetMatrix(), object.GetQuadAtTime(object.GetLocalTime(time)));
    const auto length = [&](int from, int to) {
        const MVPoint side = quad.corners[to] - quad.corners[from];
        return std::hypot(side.x, side.y);
    };
    const double height = length(0, 1), width = length(0, 3);
    if (!(height > 0 && width > 0)) return;
    // A fifth of the longer side, but below at most half of the side it lies on, so that two arms
    // meet without overlapping. At 200 by 50 the arms are 40 and 25 long.
    const double arm = 0.2 * std::max(width, height);
    LPathBuilder corners;
    for (int i = 0; i < 4; ++i) {
        for (const int next : {(i + 1) % 4, (i + 3) % 4}) {
            const double side = length(i, next);
            const MVPoint from = quad.corners[i];
            corners.MoveTo(from);
            corners.LineTo(from + (quad.corners[next] - from) * (std::min(arm, side / 2) / side));
        }
    }
    context.StrokePath(SolidBrush(kHovered), nullptr, corners, 2);
}

void PaintNullObjects(LPaintContext& context, const MVCanvasView& view) {
    const MVSourceComposition& composition = *view.session.GetComposition();
    for (const MVObject* object : composition.GetVisibleObjects()) {
        if (object->Type() != MVNodeType::NullObject) continue;
        // A selected one is painted even at times when it isn't there.
        if (!object->selected && !composition.IsObjectThere(*object, composition.currentTime)) continue;
        LPathBuilder outline;
        AddOutline(outline, view, object->GetQuadAtTime(object->GetLocalTime(composition.currentTime)));
        if (object->selected) context.FillPath(HatchBrush(kNull), outline);
        context.StrokePath(SolidBrush(kNull), nullptr, outline, 1);
    }
}

void PaintObjectBounds(LPaintContext& context, const MVCanvasView& view) {
    const MVSourceComposition& composition = *view.session.GetComposition();
    // The composition is 1 high with its centre at 0: at an aspect of 2, x goes from -1 to 1.
    const double right = composition.GetAspect() / 2;
    const auto isInside = [=](MVPoint p) { return std::abs(p.x) <= right && std::abs(p.y) <= 0.5; };
    const Point corner = view.CompositionToView({-right, -0.5}), opposite = view.CompositionToView({right, 0.5});
    // One point smaller on each side, so that dashes along the very edge still count as visible.
    const Rect covered{corner.x + 1, corner.y + 1, opposite.x - corner.x - 2, opposite.y - corner.y - 2};
    for (const MVObject* object : composition.GetVisibleObjectsAt(composition.currentTime)) {
        const MVQuad quad = object->GetQuadAtTime(object->GetLocalTime(composition.currentTime));
        // With all corners inside, no point between them is outside.
        if (std::ranges::all_of(quad.corners, isInside) || !IsDrawn(*object, composition.currentTime)) continue;
        for (int i = 0; i < 4; ++i) {
            PaintVisibleDashes(context, view.CompositionToView(quad.corners[i]),
                               view.CompositionToView(quad.corners[(i + 1) % 4]), view.size, covered);
        }
    }
}
