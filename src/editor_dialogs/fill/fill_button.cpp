/*
 * Paints fills as rounded swatches and gives the swatch buttons their reaction to pointer and
 * keyboard. The handlers of the base class keep a hover flag and request a repaint, and the Paint
 * methods of the derived buttons read that flag and the focus to choose an outline or picture. A
 * press of the mouse or the space bar ends in onClick. PaintFill turns the kind of a fill into a
 * brush, for the buttons as well as for other callers.
 */
#include "editor_dialogs/fill/fill_button.h"

#include <utility>

#include "controls/painted/tell.h"
#include "gui/paint/pictures.h"
#include "model/values/gradient_brush.h"
#include "platform/look.h"

using platform::Rect;
namespace look = platform::look;

namespace {

constexpr double kCorner = 3;
constexpr double kFocusWidth = 2;

Rect BoundsOf(const LPaintControl& control) { return {0, 0, control.GetWidth(), control.GetHeight()}; }

constexpr LKey kPress(' ');  // not Return, which closes the dialog

// Kinds other than None and Gradient, including numbers that the enum lacks such as 2, are painted
// with the solid colour. The gradient gets the edges of the area rather than its size, and a
// default colour replaces it if no brush can be made.
LGuiBrush BrushOf(const MVFill& fill, Rect area) {
    if (fill.kind == MVFill::None) return TransparencyBrush();
    if (fill.kind != MVFill::Gradient) return SolidBrush(fill.color.ToGuiColor());
    return CreateGradientBrush(fill.gradient, {area.x, area.y, area.right(), area.bottom()}, 255)
        .value_or(SolidBrush(LGuiColor{}));
}

}  // namespace

void PaintFill(LPaintContext& context, const MVFill& fill, Rect area) {
    context.Native().fill(look::rounded(area, kCorner), true, BrushOf(fill, area));
    look::drawOutline(context.Native(), area, look::kOutlineHover, 1, kCorner);
}

// Pressing

void MVSwatchButton::OnMouseEnter() {
    SetCursor(platform::Cursor::Hand);
    hovered_ = true;
    Invalidate();
}

void MVSwatchButton::OnMouseLeave() {
    hovered_ = false;
    Invalidate();
}

// Acts when the button goes down, without waiting for its release.
void MVSwatchButton::OnLButtonDown(platform::Point) {
    if (IsEnabled()) Tell(*this, onClick);
}

bool MVSwatchButton::OnKeyDown(LKey key) {
    // False tells the caller that the key wasn't used here.
    if (key != kPress) return false;
    Tell(*this, onClick);
    return true;
}

// The swatch

void MVFillButton::SetFill(MVFill fill) {
    fill_ = std::move(fill);
    Invalidate();
}

void MVFillButton::Paint(LPaintContext& context) {
    const Rect area = BoundsOf(*this);
    PaintFill(context, fill_, area);
    // Focus takes precedence over hovering: the outline is 2 wide with focus and 1 with the
    // pointer alone.
    if (ShowsFocus() || hovered_) {
        look::drawOutline(context.Native(), area, look::kAccentLight, ShowsFocus() ? kFocusWidth : 1, kCorner);
    }
}

void MVFillButton::OnMouseEnter() {
    // The tab stop also marks the use of the button. One that only shows a fill gets neither the
    // hand cursor nor the hover outline, but clicks on it still reach onClick.
    if (isTabStop_) MVSwatchButton::OnMouseEnter();
}

// No fill

void MVNoFillButton::Paint(LPaintContext& context) {
    const Rect area = BoundsOf(*this);
    look::drawPlate(context.Native(), area, look::Plate::Flat, {.hovered = hovered_, .focused = ShowsFocus()});
    context.DrawImageScaled(LoadResourceImage(hovered_ ? LPicture::NoFillHovered : LPicture::NoFill), area.x, area.y,
                            area.w, area.h);
}

void MVNoFillButton::OnMouseEnter() {
    GetView()->setToolTip("Удалить заливку");
    MVSwatchButton::OnMouseEnter();
}

// The preview

void MVImagePreview::SetImage(const platform::Image& image) {
    image_ = image;
    Invalidate();
}

void MVImagePreview::Paint(LPaintContext& context) {
    const Rect area = BoundsOf(*this);
    look::drawPlate(context.Native(), area, look::Plate::Field, {.enabled = HasImage()});
    // Inset by 1 on each side to keep the frame visible: in a control of 100 x 60 the image takes
    // 98 x 58.
    if (HasImage()) context.DrawImageScaled(image_, area.x + 1, area.y + 1, area.w - 2, area.h - 2);
}
