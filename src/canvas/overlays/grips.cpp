/*
 * Paints square grips and curve handles around given centre points in the colours of the caller.
 */
#include "canvas/overlays/grips.h"

#include <cmath>

#include "gui/units.h"
#include "paint/paint_context.h"

using platform::Point;

namespace {

constexpr double kGripSize = UnitX(1) + 1;  // in points; odd, so that there is a middle point
constexpr double kHandleSize = UnitX(1.25) - 2;

}  // namespace

void PaintGrip(LPaintContext& context, Point at, LGuiColor edge, LGuiColor fill) {
    // Since the size is odd, the rounded centre is the middle of the square: with a size of 7, a
    // centre at 20.4 gives 20, and the square covers 17 to 23.
    const double x = std::round(at.x) - (kGripSize - 1) / 2, y = std::round(at.y) - (kGripSize - 1) / 2;
    context.FillRect(edge, x, y, kGripSize, kGripSize);
    context.FillRect(fill, x + 1, y + 1, kGripSize - 2, kGripSize - 2);
}

void PaintCurveHandle(LPaintContext& context, Point point, Point handle, LGuiColor color) {
    context.StrokeLine(SolidBrush(color), nullptr, point.x, point.y, handle.x, handle.y, 1);
    context.FillEllipse(SolidBrush(color), handle.x - kHandleSize / 2, handle.y - kHandleSize / 2, kHandleSize,
                        kHandleSize);
}
