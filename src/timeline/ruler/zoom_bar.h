// The bar below the rows that scrolls and zooms the visible part of the composition.
#pragma once

#include <functional>

#include "gui/windows/embedded_window.h"
#include "timeline/time_scale.h"

class LZoomBar : public LEmbeddedWindow {
public:
    explicit LZoomBar(MVTimeScale& scale) : scale_(scale) {}

    std::function<void()> onScaleChanged;
    std::function<int64_t()> getCurrentTime;  // the centre for zooming

    void ShowScale();  // call it after the scale or the duration has changed

    void Build() override;
    void Layout(platform::Rect area) override;
    void OnCommand(int id, int notifyCode) override;

private:
    void SetZoom(double share, int64_t centre);  // 0 shows the whole composition

    MVTimeScale& scale_;
};
