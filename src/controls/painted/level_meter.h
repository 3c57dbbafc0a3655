// Shows the current level of each channel of a sound, as bars below a scale in decibels.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "gui/paint/paint_control.h"

class LLevelMeterControl : public LPaintControl {
public:
    static constexpr int8_t kSilence = -127, kNoSignal = -128;

    void SetLevels(std::span<const int8_t> decibels);  // for each channel; paints only the changed parts
    void ResetLevels();                                // shows silence

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override { Invalidate(); }
    void OnMouseMove(platform::Point at) override;

private:
    double PlaceOf(int decibels) const;  // along the bars
    platform::Rect GetBars() const;
    void DrawScale(LPaintContext& context) const;
    void DrawBars(LPaintContext& context) const;

    std::vector<int8_t> levels_{kSilence};
};
