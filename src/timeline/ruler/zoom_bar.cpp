/*
 * Keeps a scroll bar, a zoom slider and three buttons in step with a time scale that it shares by
 * reference. ShowScale writes the scale into the controls. OnCommand goes the other way: it turns
 * a click or a new position into a change of the scale, then calls onScaleChanged. It doesn't
 * update the controls itself, so the handler of that callback has to see to it that ShowScale
 * runs.
 */
#include "timeline/ruler/zoom_bar.h"

#include <algorithm>
#include <cmath>

#include "controls/command_control.h"
#include "gui/paint/picture_ids.h"
#include "model/time_math.h"

namespace {

enum ControlId {
    kScrollBar = 7002,
    kZoomIn,
    kZoomOut,
    kZoomSlider,
    kShowAll,
    kScrolled = 7008,
    kZoomed,
};
// Positions are shares of the extent in whole steps: with an extent of 3,600,000, one step of the
// scroll bar is about 110.
constexpr int kRange = 32767;  // the range of the scroll bar and of the slider
constexpr double kSliderWidth = UnitX(15), kGap = 4;

}  // namespace

void LZoomBar::Build() {
    CreateScrollBar(kScrollBar);
    SetControlCommandId(kScrollBar, kScrolled);
    CreateButton(kShowAll, "", {.image = LPicture::ShowAll});
    CreateButton(kZoomOut, "", {.image = LPicture::ZoomOut});
    CreateTrackBar(kZoomSlider);
    FindControl<LCommandTable>(kZoomSlider)->takesFocusOnClick = false;
    SetTrackBarRange(kZoomSlider, 0, kRange);
    SetControlCommandId(kZoomSlider, kZoomed);
    CreateButton(kZoomIn, "", {.image = LPicture::ZoomIn});
    SetToolTip(kZoomIn, "Приблизить (+)");
    SetToolTip(kZoomOut, "Отдалить (-)");
    SetToolTip(kZoomSlider, "Масштаб");
    SetToolTip(kShowAll, "Показать всю область (*)");
    ShowScale();
}

// Controls are placed from right to left, so the calls stand in reverse order of what is seen. The
// scroll bar gets the width that is left, or 0 if nothing is.
void LZoomBar::Layout(platform::Rect area) {
    double right = area.right();
    const auto place = [&](int id, double width) {
        right -= width;
        SetControlRect(id, {right, area.y, width, area.h});
        right -= kGap;
    };
    place(kZoomIn, area.h);
    place(kZoomSlider, kSliderWidth);
    place(kZoomOut, area.h);
    place(kShowAll, area.h);
    SetControlRect(kScrollBar, {area.x, area.y + std::floor((area.h - 14) / 2), std::max(right - area.x, 0.0), 14});
}

void LZoomBar::ShowScale() {
    if (!IsCreated()) return;
    // An empty composition counts as 1 long, since the extent is a divisor below.
    const auto extent = static_cast<double>(std::max<int64_t>(scale_.extent, 1));
    const bool isWhole = scale_.GetSpan() >= scale_.extent;
    const double shown = isWhole ? 1 : static_cast<double>(scale_.GetSpan()) / extent;
    const double least = static_cast<double>(scale_.leastSpan) / extent;
    SetScrollBarRange(kScrollBar, 0, kRange);
    SetScrollBarThumbSize(kScrollBar, static_cast<int>(std::clamp(shown, 0.0, 1.0) * kRange));
    SetScrollBarPos(kScrollBar, static_cast<int>(static_cast<double>(scale_.start) / extent * kRange));
    // The inverse of SetZoom. If the least span is 0.01 of the extent and 0.1 is shown, log(0.1) /
    // log(0.01) is 0.5, the middle of the slider. A least share of 1 or more is caught first,
    // because log(1) would be a divisor of 0.
    SetTrackBarPos(kZoomSlider,
                   isWhole || least >= 1 ? 0 : static_cast<int>(std::log(shown) / std::log(least) * kRange));
    const bool canZoomIn = scale_.GetSpan() > scale_.leastSpan;
    EnableControl(kScrollBar, !isWhole);
    EnableControl(kZoomIn, canZoomIn);
    EnableControl(kZoomOut, !isWhole);
    EnableControl(kShowAll, !isWhole);
    EnableControl(kZoomSlider, canZoomIn || !isWhole);
}

void LZoomBar::OnCommand(int id, int notifyCode) {
    const int64_t now = getCurrentTime ? getCurrentTime() : 0;
    switch (id) {
        case kZoomIn: scale_.ZoomIn(now); break;
        case kZoomOut: scale_.ZoomOut(); break;
        case kShowAll: scale_.ShowAll(); break;
        case kZoomed: SetZoom(static_cast<double>(GetTrackBarPos(kZoomSlider)) / kRange, now); break;
        case kScrolled: {
            const double share = static_cast<double>(GetScrollBarPos(kScrollBar)) / kRange;
            // ScrollBy takes a distance, so the present start is subtracted from the wanted one.
            scale_.ScrollBy(RoundToInteger(share * static_cast<double>(scale_.extent)) - scale_.start);
            break;
        }
        // Returns at once, so foreign commands don't report a changed scale.
        default: return LEmbeddedWindow::OnCommand(id, notifyCode);
    }
    if (onScaleChanged) onScaleChanged();
}

// Zooming is exponential: equal steps of the slider zoom by the same factor. In an hour of film, a linear slider would
// jump from minutes to frames within one step.
void LZoomBar::SetZoom(double share, int64_t centre) {
    const double least =
        static_cast<double>(scale_.leastSpan) / static_cast<double>(std::max<int64_t>(scale_.extent, 1));
    // With an extent of 1,000,000 and a least share of 0.01, the middle of the slider gives 0.1, a
    // span of 100,000. The cap at 1 keeps a composition shorter than the least span from being
    // zoomed beyond its extent.
    const int64_t span = RoundToInteger(std::pow(std::min(least, 1.0), share) * static_cast<double>(scale_.extent));
    const int64_t start = centre - span / 2;
    scale_.Show(start, start + span);
}
