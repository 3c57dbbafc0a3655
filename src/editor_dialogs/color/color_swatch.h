// One colour of a palette, or a new colour beside the one that it replaces.
#pragma once

#include <functional>

#include "gui/paint/paint_control.h"

class LColorSwatchControl : public LPaintControl {
public:
    static constexpr double kRoomForRing = 4;  // inside its frame, around the colour

    LColorSwatchControl() { isTabStop_ = true; }

    void SetColor(LGuiColorAlpha color);
    void SetColors(LGuiColorAlpha changed, LGuiColorAlpha former);  // the split form
    LGuiColorAlpha GetColor() const { return color_; }
    void Select(bool select);

    std::function<void()> onClick;  // without it, it only shows the colour

protected:
    void Paint(LPaintContext& context) override;
    void OnLButtonUp(platform::Point at) override;
    bool OnKeyDown(LKey key) override;

private:
    void PaintSplit(LPaintContext& context);

    LGuiColorAlpha color_{255, 255, 255}, former_{255, 255, 255};
    bool isSplit_ = false, isSelected_ = false;
};
