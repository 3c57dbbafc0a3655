// A slider whose groove shows the colours that it can reach.
#pragma once

#include <functional>
#include <vector>

#include "gui/paint/paint_control.h"

std::vector<LGradientStop> GetHueStops();  // the circle of colours, from red to red

// A white ring that stands out on any colour.
inline constexpr double kColorMarkSize = 14;
void DrawColorMark(LPaintContext& context, platform::Point centre,
                   platform::Size size = {kColorMarkSize, kColorMarkSize});

class LColorTrackBar : public LPaintControl {
public:
    void SetRange(double minimum, double maximum);  // moves it to the minimum; an empty one can't be moved
    void SetValue(double value);
    double GetValue() const { return value_; }
    void SetStops(std::vector<LGradientStop> stops);

    std::function<void()> onChange;  // by the user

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
