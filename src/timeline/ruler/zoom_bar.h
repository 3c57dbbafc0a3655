// Below the rows: scrolls through the time of the composition, and shows more or less of it.
#pragma once

#include <functional>

#include "gui/windows/embedded_window.h"
#include "timeline/time_scale.h"

class LTimelinePanel : public LEmbeddedWindow {
public:
    explicit LTimelinePanel(MVTimeScale& scale) : scale_(scale) {}

    std::function<void()> onScaleChanged;
    std::function<int64_t()> getCurrentTime;  // zooming goes towards it

    void ShowScale();  // after it has changed, or what there is to show

    void Build() override;
    void Layout(platform::Rect area) override;
    void OnCommand(int id, int notifyCode) override;

private:
    void SetZoom(double share);  // 0: everything shows

    MVTimeScale& scale_;
};
