// Fills as the user sees them: swatches in dialogs and panels, and the same image for what paints its own rows.
//
//   fill_.onClick = [this] { ChooseFill(); };
//   fill_.Attach(*this, kFill);  // in Build
//   fill_.SetFill({.kind = MVFill::Gradient, .gradient = gradient});
#pragma once

#include <functional>

#include "gui/paint/paint_control.h"
#include "model/values/values.h"

struct MVFill {
    enum Kind : int32_t { Solid = 0, Gradient = 1, None = 3 };  // as objects store it

    int32_t kind = Solid;
    MVColor color;
    MVGradient gradient;
    bool operator==(const MVFill&) const = default;
};

// A gradient without colours is black; nothing at all shows a checkerboard.
void PaintFill(LPaintContext& context, const MVFill& fill, platform::Rect area);

// What is pressed by a click or the space bar, and lights up under the mouse.
class MVSwatchButton : public LPaintControl {
public:
    MVSwatchButton() { isTabStop_ = true; }

    std::function<void()> onClick;

protected:
    void OnMouseEnter() override;
    void OnMouseLeave() override;
    void OnLButtonDown(platform::Point) override;
    bool OnKeyDown(LKey key) override;

    bool hovered_ = false;
};

class MVFillButton : public MVSwatchButton {
public:
    enum Use { Opens, Shows };  // Shows: Tab skips it, since another control does the same

    explicit MVFillButton(Use use = Opens) { isTabStop_ = use == Opens; }

    void SetFill(MVFill fill);
    void SetColor(const MVColor& color) { SetFill({.color = color}); }
    const MVFill& GetFill() const { return fill_; }

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseEnter() override;

private:
    MVFill fill_;
};

// Removes a fill.
class MVNoFillButton : public MVSwatchButton {
protected:
    void Paint(LPaintContext& context) override;
    void OnMouseEnter() override;
};

// An image in a frame, which it fills.
class MVImagePreview : public LPaintControl {
public:
    void SetImage(const platform::Image& image);  // an empty one leaves the frame alone
    bool HasImage() const { return image_.size().w > 0; }

protected:
    void Paint(LPaintContext& context) override;

private:
    platform::Image image_;
};
