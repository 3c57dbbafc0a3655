// Shows one colour of a palette or, in its split form, a new colour beside the one that it replaces.
#pragma once

#include <functional>

#include "gui/paint/paint_control.h"

class LColorSwatchControl : public LPaintControl {
public:
    static constexpr double kRoomForRing = 4;  // between the frame and the colour

    LColorSwatchControl() { isTabStop_ = true; }

    void SetColor(LGuiColorAlpha color);
    void SetColors(LGuiColorAlpha changed, LGuiColorAlpha former);  // switches to the split form
    LGuiColorAlpha GetColor() const { return color_; }
    void Select(bool select);

    std::function<void()> onClick;  // null if the swatch isn't clickable

protected:
    void Paint(LPaintContext& context) override;
    void OnLButtonUp(platform::Point at) override;
    bool OnKeyDown(LKey key) override;

private:
    void PaintSplit(LPaintContext& context);

    LGuiColorAlpha color_{255, 255, 255}, former_{255, 255, 255};
    bool isSplit_ = false, isSelected_ = false;
};
