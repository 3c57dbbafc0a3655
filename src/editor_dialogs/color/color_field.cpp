/*
 * Paints a colour field and its strip as stacked gradients, and turns mouse and keyboard input
 * into new colours. GetColorAxes tells which channels the field changes; the gradients and the
 * input have to agree with it. User input ends in Change, which repaints and tells the owner. Show
 * takes a colour from outside without telling anyone, so a handler of onChange may call it without
 * causing a loop.
 */
#include "editor_dialogs/color/color_field.h"

#include <algorithm>

#include "controls/painted/tell.h"
#include "editor_dialogs/color/color_bar.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

namespace {

constexpr double kStripWidth = 24, kGap = 16;
constexpr double kMargin = kColorMarkSize / 2;  // room for the marks at the edges
constexpr platform::Size kStripMark{kStripWidth + 6, 10};
constexpr double kReach = 8;  // presses this close to the strip belong to it

constexpr LGuiColor kBlack{0, 0, 0}, kWhite{255, 255, 255};
constexpr LGuiColorAlpha kNothing{0, 0, 0, 0};

// Meant for red, green and blue: the colour starts as black, so only the given channel is lit.
LGuiColor FullChannel(LColorChannel channel) {
    LAdjustedColor color;
    color.SetChannel(channel, 255);
    return color.GetColor();
}

LGuiBrush Gradient(Point from, Point to, const std::vector<LGradientStop>& stops) {
    LGuiBrush brush = LinearGradientBrush(from, to, stops);
    brush.premultiplied = true;  // interpolates premultiplied colours; otherwise white would fade through grey
    return brush;
}

class Layers {
public:
    Layers(LPaintContext& context, Rect area) : painter_(context.Native()), area_(area) {}

    void Fill(LGuiColorAlpha color) { painter_.fill(area_, SolidBrush(color)); }
    void Across(const std::vector<LGradientStop>& stops) {
        painter_.fill(area_, Gradient({area_.x, 0}, {area_.right(), 0}, stops));
    }
    void Across(LGuiColorAlpha left, LGuiColorAlpha right) { Across({{left, 0}, {right, 1}}); }
    void Down(const std::vector<LGradientStop>& stops) {
        painter_.fill(area_, Gradient({0, area_.y}, {0, area_.bottom()}, stops));
    }
    void Down(LGuiColorAlpha top, LGuiColorAlpha bottom) { Down({{top, 0}, {bottom, 1}}); }

    // Adds colours with the blend mode Difference: for channels that are still 0, it equals the sum.
    void AddDown(LGuiColor top) {
        painter_.setBlend(platform::Painter::Difference);
        Down(top, kBlack);
        painter_.setBlend(platform::Painter::Over);
    }

private:
    platform::Painter& painter_;
    const Rect area_;
};

// The alpha of a layer that stands for the missing part of a share: a saturation of 75 leaves
// 0.25, which is 63.75 and rounds to 64.
uint8_t Missing(const LAdjustedColor& color, LColorChannel channel) {
    return static_cast<uint8_t>((1 - color.GetShare(channel)) * 255 + 0.5);
}

}  // namespace

LColorAxes GetColorAxes(LColorChannel strip) {
    using enum LColorChannel;
    switch (strip) {
        case Hue: return {strip, Saturation, Value};
        case Saturation: return {strip, Hue, Value};
        case Value: return {strip, Hue, Saturation};
        case Red: return {strip, Green, Blue};
        case Green: return {strip, Red, Blue};
        default: return {strip, Green, Red};
    }
}

void PaintColorField(LPaintContext& context, const LAdjustedColor& color, LColorChannel strip, Rect area) {
    using enum LColorChannel;
    Layers layers(context, area);
    switch (strip) {
        case Hue:
            // White fades out to the right and black grows downwards, which matches HSVToRGB: for
            // a red hue, the centre is (255, 128, 128) halved to (128, 64, 64), the colour for
            // half saturation and half value.
            layers.Fill(HSVToRGB({color.GetShare(Hue), 1, 1}));
            layers.Across(kWhite, kNothing);
            layers.Down(kNothing, kBlack);
            break;
        case Saturation:
            layers.Across(GetHueStops());
            // One gradient both whitens and darkens. At the depth d, its white has the weight (1 -
            // d) * (1 - saturation) and the hue below keeps (1 - d) * saturation, so their sum
            // falls to 0 at the bottom, as the value does.
            layers.Down({kWhite, Missing(color, Saturation)}, kBlack);
            break;
        case Value:
            layers.Across(GetHueStops());
            layers.Down(kNothing, kWhite);
            // Black comes last so that it darkens the white as well as the hues.
            layers.Fill({kBlack, Missing(color, Value)});
            break;
        default: {
            const LColorAxes axes = GetColorAxes(strip);
            LAdjustedColor left, right;
            // Both ends hold the strip's channel and leave the vertical one at 0, as AddDown
            // needs. With red at 200 on the strip, they are (200, 0, 0) and (200, 255, 0), and
            // AddDown adds blue from 255 at the top.
            for (LAdjustedColor* side : {&left, &right}) side->SetChannel(strip, color.GetChannel(strip));
            right.SetChannel(axes.across, 255);
            layers.Across(left.GetColor(), right.GetColor());
            layers.AddDown(FullChannel(axes.up));
        }
    }
}

void PaintColorStrip(LPaintContext& context, const LAdjustedColor& color, LColorChannel strip, Rect area) {
    using enum LColorChannel;
    Layers layers(context, area);
    const double hue = color.GetShare(Hue), value = color.GetShare(Value);
    switch (strip) {
        case Hue: return layers.Down(GetHueStops());
        case Saturation: return layers.Down(HSVToRGB({hue, 1, 1}), HSVToRGB({0, 0, value}));
        case Value: return layers.Down(kWhite, kBlack);
        default: layers.Down(FullChannel(strip), kBlack);
    }
}

// The control

void LColorPickerBox::Show(const LAdjustedColor& color, LColorChannel strip) {
    if (color == color_ && strip == strip_) return;
    color_ = color;
    strip_ = strip;
    Invalidate();
}

// Parts other than Strip get the field's rectangle. In a box that is too small, sizes stop at 0,
// and callers test for empty areas before they divide or paint.
Rect LColorPickerBox::GetArea(Part part) const {
    const double height = std::max(0.0, GetHeight() - 2 * kMargin);
    const double right = GetWidth() - kMargin, left = right - kStripWidth;
    if (part == Strip) return {left, kMargin, kStripWidth, height};
    return {kMargin, kMargin, std::max(0.0, left - kGap - kMargin), height};
}

// Hues increase downwards, all other channels upwards.
void LColorPickerBox::OnMouseMove(Point at) {
    const Rect area = GetArea(dragged_);
    if (dragged_ == Nothing || area.empty()) return;
    // A drag can leave the area and give shares below 0 or above 1; SetChannel limits them.
    const double x = (at.x - area.x) / area.w, y = 1 - (at.y - area.y) / area.h;
    const LColorAxes axes = GetColorAxes(strip_);
    LAdjustedColor color = color_;
    if (dragged_ == Strip) {
        color.SetShare(strip_, strip_ == LColorChannel::Hue ? 1 - y : y);
    } else {
        color.SetShare(axes.across, x);
        color.SetShare(axes.up, y);
    }
    Change(color);
}

void LColorPickerBox::OnLButtonDown(Point at) {
    // The part is chosen once per press, so a drag that strays into the other part still changes
    // the first one.
    dragged_ = at.x >= GetArea(Strip).x - kReach ? Strip : Field;
    SetCapture();
    OnMouseMove(at);
}

void LColorPickerBox::OnLButtonUp(Point) {
    ReleaseMouseCapture();
    dragged_ = Nothing;
}

// The arrow keys move the mark in the field; Page Up and Page Down move the mark on the strip.
bool LColorPickerBox::OnKeyDown(LKey key) {
    const LColorAxes axes = GetColorAxes(strip_);
    const int down = strip_ == LColorChannel::Hue ? 1 : -1;
    LAdjustedColor color = color_;
    // One degree, percent or 8-bit step, limited at both ends: a hue of 360 stays there instead of
    // wrapping to 0.
    const auto step = [&](LColorChannel channel, int by) { color.SetChannel(channel, color.GetChannel(channel) + by); };
    switch (key.code) {
        case LKey::Left: step(axes.across, -1); break;
        case LKey::Right: step(axes.across, 1); break;
        case LKey::Up: step(axes.up, 1); break;
        case LKey::Down: step(axes.up, -1); break;
        case LKey::PageUp: step(strip_, -down); break;
        case LKey::PageDown: step(strip_, down); break;
        default: return false;
    }
    Change(color);
    return true;
}

// The colour is stored before onChange runs, so the handler can read it with GetColor. Equal
// colours stop here, which keeps a drag beyond the edge quiet.
void LColorPickerBox::Change(const LAdjustedColor& color) {
    if (color == color_) return;
    color_ = color;
    Invalidate();
    Tell(*this, onChange);
}

void LColorPickerBox::Paint(LPaintContext& context) {
    platform::Painter& painter = context.Native();
    const Rect field = GetArea(Field), strip = GetArea(Strip);
    if (field.empty() || strip.empty()) return;
    for (const Rect& area : {field, strip}) {
        // Keeps the rounded clip from cutting off the outline and the marks, which are drawn
        // later.
        painter.save();
        painter.clip(look::rounded(area), true);
        (area == field ? PaintColorField : PaintColorStrip)(context, color_, strip_, area);
        painter.restore();
        look::drawOutline(painter, area, look::rgb(0x000000, 0.15F));
    }
    if (ShowsFocus()) look::drawOutline(painter, field, look::kAccentLight, 2);

    // The inverse of OnMouseMove: a share of 0.75 on the vertical axis lies a quarter of the
    // height below the top.
    const LColorAxes axes = GetColorAxes(strip_);
    DrawColorMark(context, {field.x + color_.GetShare(axes.across) * field.w,
                            field.y + (1 - color_.GetShare(axes.up)) * field.h});
    const double share = color_.GetShare(strip_);
    const double y = strip.y + (strip_ == LColorChannel::Hue ? share : 1 - share) * strip.h;
    DrawColorMark(context, {strip.x + strip.w / 2, y}, kStripMark);
}
