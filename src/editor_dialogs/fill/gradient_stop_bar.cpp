/*
 * Turns gradient stops into markers and back, with no state beyond the bar's own markers.
 */
#include "editor_dialogs/fill/gradient_stop_bar.h"

void MVGradientStopBar::SetGradientStops(const std::vector<MVGradientStopColor>& stops) {
    std::vector<LMarkerBarMarker> markers;
    for (const MVGradientStopColor& stop : stops) markers.push_back({stop.position, stop.ToGuiColor()});
    SetMarkers(std::move(markers));
}

std::vector<MVGradientStopColor> MVGradientStopBar::ToGradientStops() const {
    std::vector<MVGradientStopColor> stops;
    for (const LMarkerBarMarker& marker : GetMarkers()) {
        // The cast comes before the division, since whole numbers would give 0 for every alpha
        // below 255. So 51 becomes 0.2.
        stops.push_back({MVColor::FromGuiColor(marker.color), static_cast<float>(marker.position),
                         static_cast<float>(marker.color.alpha) / 255});
    }
    return stops;
}
