/*
 * Paints a slider over a gradient and turns the pointer's position into a value. Dragging maps x
 * to a share of the groove and then to the range; painting goes the opposite way, and both use the
 * same groove, so that the mark stays under the pointer. Setters only repaint, while a drag also
 * calls onChange.
 */
#include "editor_dialogs/color/color_bar.h"

#include <algorithm>

#include "controls/painted/tell.h"
#include "editor_dialogs/color/color_model.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

namespace {

constexpr double kGrooveHeight = 10;
constexpr LGuiColor kNoStops{255, 0, 0};

}  // namespace

std::vector<LGradientStop> GetHueStops() {
    constexpr int kSectors = 6;
    std::vector<LGradientStop> stops;
    // Makes seven stops, as red is needed at both ends; i = 2 gives the hue 1/3, green. Between
    // two neighbours only one of red, green and blue changes, and does so linearly, so a linear
    // gradient shows the hues in between correctly.
    for (int i = 0; i <= kSectors; ++i) {
        const double hue = static_cast<double>(i) / kSectors;
        stops.push_back({HSVToRGB({hue, 1, 1}), hue});
    }
    return stops;
}

void DrawColorMark(LPaintContext& context, Point centre, platform::Size size) {
    constexpr double kWidth = 2, kShadow = 3;
    const Rect area{centre.x - size.w / 2, centre.y - size.h / 2, size.w, size.h};
    const double radius = std::min(size.w, size.h) / 2;
    // The dark, translucent ring comes first and is wider, so that an edge of it remains around
    // the white one.
    look::drawOutline(context.Native(), area, look::rgb(0x000000, 0.35F), kShadow, radius);
    look::drawOutline(context.Native(), {area.x + 0.5, area.y + 0.5, area.w - 1, area.h - 1}, {1, 1, 1}, kWidth,
                      radius - 0.5);
}

void LColorTrackBar::SetRange(double minimum, double maximum) {
    // The same range again keeps the value, instead of moving it to the minimum.
    if (minimum == minimum_ && maximum == maximum_) return;
    minimum_ = minimum;
    maximum_ = maximum;
    value_ = minimum;
    Invalidate();
}

void LColorTrackBar::SetValue(double value) {
    if (std::exchange(value_, value) != value) Invalidate();
}

void LColorTrackBar::SetStops(std::vector<LGradientStop> stops) {
    if (stops == stops_) return;
    stops_ = std::move(stops);
    Invalidate();
}

Rect LColorTrackBar::GetGroove() const {
    const double top = (GetHeight() - kGrooveHeight) / 2;
    // Leaves half a mark free at each end, so that the mark fits at both extremes: a width of 114
    // gives a groove from 7 to 107.
    return {kColorMarkSize / 2, top, std::max(0.0, GetWidth() - kColorMarkSize), kGrooveHeight};
}

// The value changes only when the pointer moves.
void LColorTrackBar::OnLButtonDown(Point) {
    dragging_ = true;
    // Keeps the moves coming while the pointer is outside the control.
    SetCapture();
}

void LColorTrackBar::OnLButtonUp(Point) {
    ReleaseMouseCapture();
    dragging_ = false;
}

void LColorTrackBar::OnMouseMove(Point at) {
    const Rect groove = GetGroove();
    if (!dragging_ || groove.w <= 0 || maximum_ <= minimum_) return;
    // In a groove from 7 to 107, x = 32 gives 0.25, which is 25 in a range from 0 to 100.
    // Positions beyond the ends count as the ends.
    const double share = std::clamp((at.x - groove.x) / groove.w, 0.0, 1.0);
    const double value = minimum_ + share * (maximum_ - minimum_);
    if (value == value_) return;
    SetValue(value);
    // Comes after the new value is set, so that the handler can read it.
    Tell(*this, onChange);
}

void LColorTrackBar::Paint(LPaintContext& context) {
    const Rect groove = GetGroove();
    if (groove.w <= 0) return;
    const double radius = groove.h / 2;
    // The rounded ends lie outside the groove, but the gradient spans only the groove itself: the
    // centre of the mark is on the colour of its value.
    const Rect whole{groove.x - radius, groove.y, groove.w + 2 * radius, groove.h};
    const LGuiBrush brush =
        stops_.empty() ? SolidBrush(kNoStops) : LinearGradientBrush({groove.x, 0}, {groove.right(), 0}, stops_);
    context.Native().fill(look::rounded(whole, radius), true, brush);
    look::drawOutline(context.Native(), whole, look::rgb(0x000000, 0.15F), 1, radius);
    // An empty range has no place for the mark, and the division below would be by zero.
    if (maximum_ <= minimum_) return;
    const double share = (value_ - minimum_) / (maximum_ - minimum_);
    DrawColorMark(context, {groove.x + share * groove.w, GetHeight() / 2});
}
