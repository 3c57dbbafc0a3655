// A slider whose track shows the colours that it selects.
#pragma once

#include <functional>
#include <vector>

#include "gui/paint/paint_control.h"

std::vector<LGradientStop> GetHueStops();  // all hues, from red to red

// Draws a white ring that is visible on any colour.
inline constexpr double kColorMarkSize = 14;
void DrawColorMark(LPaintContext& context, platform::Point centre,
                   platform::Size size = {kColorMarkSize, kColorMarkSize});

class LColorTrackBar : public LPaintControl {
public:
    // Also moves it to the minimum; with an empty range it can't be moved.
    void SetRange(double minimum, double maximum);
    void SetValue(double value);
    double GetValue() const { return value_; }
    void SetStops(std::vector<LGradientStop> stops);

    std::function<void()> onChange;  // called after the user has moved it

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override;
    void OnLButtonDown(platform::Point) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point) override;
    void OnCaptureLost() override { dragging_ = false; }

private:
    platform::Rect GetGroove() const;

    double minimum_ = 0, maximum_ = 100, value_ = 0;
    std::vector<LGradientStop> stops_;
    bool dragging_ = false;
};
