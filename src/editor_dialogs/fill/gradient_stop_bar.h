// The marker bar for the colours of an MVGradient.
#pragma once

#include "controls/painted/marker_bar.h"
#include "model/values/values.h"

class MVGradientStopBar : public LMarkerBarControl {
public:
    void SetGradientStops(const std::vector<MVGradientStopColor>& stops);
    std::vector<MVGradientStopColor> ToGradientStops() const;  // sorted by position
};
