// The large field for choosing a colour with the mouse, with a strip beside it. The strip changes one channel; the
// field changes the two others, horizontally and vertically.
#pragma once

#include <functional>

#include "editor_dialogs/color/color_model.h"
#include "gui/paint/paint_control.h"

struct LColorAxes {
    LColorChannel strip, across, up;
};
LColorAxes GetColorAxes(LColorChannel strip);

// Each place shows the colour that a click there selects.
void PaintColorField(LPaintContext& context, const LAdjustedColor& color, LColorChannel strip, platform::Rect area);
void PaintColorStrip(LPaintContext& context, const LAdjustedColor& color, LColorChannel strip, platform::Rect area);

class LColorPickerBox : public LPaintControl {
public:
    LColorPickerBox() { isTabStop_ = true; }

    void Show(const LAdjustedColor& color, LColorChannel strip);
    const LAdjustedColor& GetColor() const { return color_; }

    std::function<void()> onChange;  // called after the user has changed the colour

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override;
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point at) override;
    void OnCaptureLost() override { dragged_ = Nothing; }
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override { return OnKeyDown(key); }

private:
    enum Part { Nothing, Field, Strip };
    platform::Rect GetArea(Part part) const;
    void Change(const LAdjustedColor& color);

    LAdjustedColor color_;
    LColorChannel strip_ = LColorChannel::Hue;
    Part dragged_ = Nothing;
};
