// Fills as users see them: swatches in dialogs and panels, and PaintFill for code that paints its own rows.
//
//   fill_.onClick = [this] { ChooseFill(); };
//   fill_.Attach(*this, kFill);  // in Build
//   fill_.SetFill({.kind = MVFill::Gradient, .gradient = gradient});
#pragma once

#include <functional>

#include "gui/paint/paint_control.h"
#include "model/values/values.h"

struct MVFill {
    enum Kind : int32_t { Solid = 0, Gradient = 1, None = 3 };  // the numbers that objects store

    int32_t kind = Solid;
    MVColor color;
    MVGradient gradient;
    bool operator==(const MVFill&) const = default;
};

// A gradient without stops is painted black, and a missing fill as a checkerboard.
void PaintFill(LPaintContext& context, const MVFill& fill, platform::Rect area);

// A button that reacts to a click or the space bar, and is highlighted under the pointer.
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
    enum Use { Opens, Shows };  // Shows: only displays the fill; the Tab key skips it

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

// The button that removes a fill.
class MVNoFillButton : public MVSwatchButton {
protected:
    void Paint(LPaintContext& context) override;
    void OnMouseEnter() override;
};

// Shows an image in a frame.
class MVImagePreview : public LPaintControl {
public:
    void SetImage(const platform::Image& image);  // an empty image leaves only the frame
    bool HasImage() const { return image_.size().w > 0; }

protected:
    void Paint(LPaintContext& context) override;

private:
    platform::Image image_;
};
