/*
 * Draws a slider for whole decibels, with the value written on it and the part below 0 dB coloured
 * differently from the part above. The underlying control keeps a fractional value, which GetValue
 * rounds, and told_ holds the whole number that changed works with. SetValue sets both, while the
 * wheel moves the value and then calls changed itself. LWindowControls reaches the control by its
 * id.
 */
#include "controls/db_edit.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "gui/window_controls.h"
#include "paint/paint_context.h"
#include "platform/panels.h"
#include "platform/window.h"

using platform::Rect;
using platform::SystemColour;

namespace {

constexpr double kKnob = 8, kRadius = 5, kTextAt = 14, kFontSize = 11;
constexpr LGuiColor kQuiet{0xBF, 0xE3, 0xC0}, kLoud{0xF3, 0xB9, 0xB4};
constexpr double kWheelShare = 0.05;  // of the range, for a notch

LGuiBrush Ink(SystemColour colour) { return platform::Brush::solid(platform::systemColour(colour)); }

}  // namespace

LDBEdit::LDBEdit() : LCommandControl(kUnplacedControl) {
    setKnobThickness(kKnob);
    SetRange(-36, 12);
    SetValue(0);
}
LDBEdit::~LDBEdit() = default;

void LDBEdit::SetRange(int minimum, int maximum) {
    min = minimum;
    max = maximum;
    // Sets the value anew under the new limits, so that told_ follows if it had to move.
    SetValue(GetValue());
}

void LDBEdit::SetValue(int decibels) {
    setValue(decibels);
    told_ = GetValue();
}

int LDBEdit::GetValue() const { return static_cast<int>(std::lround(value())); }

void LDBEdit::changed() {
    if (std::exchange(told_, GetValue()) == told_) return;
    setValue(told_);  // the knob stands on whole values
    Send(LControlEvent::Action);
}

bool LDBEdit::mouse(const platform::MouseEvent& event) {
    if (event.kind != platform::MouseEvent::Wheel || !enabled()) return LCommandControl::mouse(event);
    // A notch is 5 % of the range in whole decibels, but at least 1: a range of 48 gives 2.4 and
    // so 2, one of 12 gives 0.6 and so 1.
    const double step = std::max(1.0, std::floor((max - min) * kWheelShare));
    setValue(value() + (event.dy > 0 ? step : event.dy < 0 ? -step : 0));
    changed();
    return true;
}

void LDBEdit::draw(platform::Painter& painter, Rect) {
    const Rect all = bounds();
    LPaintContext context(painter, all);
    LPathBuilder body;
    body.AddRoundRect(0, 0, all.w, all.h, kRadius);
    context.FillPath(Ink(SystemColour::Control), body);

    const double middle = knob().x + kKnob / 2, way = all.w - kKnob;
    // Where the knob's middle stands at 0 dB. From -36 to 12 that is 36 / 48 = 0.75 of the way, or
    // 79 for a width of 108. A range without 0 dB puts it at one end, and an empty range skips the
    // division.
    const double zero = max > min ? std::clamp(-min / (max - min), 0.0, 1.0) * way + kKnob / 2 : 0;
    if (enabled()) {
        context.ClipToPath(body);
        context.FillRect(kQuiet, 0, 0, std::min(middle, zero), all.h);
        if (middle > zero) context.FillRect(kLoud, zero, 0, middle - zero, all.h);
        context.ResetClip();
    }
    const bool focused = window() && window()->focus() == this && window()->isKey();
    LPathBuilder outline;
    const double width = focused ? 2 : 1;
    // Moved inwards by half the line's width, so that the whole line lies inside the control; the
    // radius shrinks with it.
    outline.AddRoundRect(width / 2, width / 2, all.w - width, all.h - width, kRadius - width / 2);
    context.StrokePath(Ink(focused ? SystemColour::FocusRing : SystemColour::Shadow), nullptr, outline, width);

    context.SetFont(LGuiFont::System(kFontSize));
    context.SetTextColor(
        FromNativeColor(platform::systemColour(enabled() ? SystemColour::Text : SystemColour::DisabledText)));
    context.DrawTextFormatted(FormatString("%ddB", GetValue()), {.valign = LDrawTextFormat::Middle}, kTextAt, 0,
                              all.w - kTextAt, all.h);
    context.FillRoundRect(Ink(enabled() ? SystemColour::Accent : SystemColour::LightGrey), middle - kKnob / 2, 0, kKnob,
                          all.h, 3);
}

// By id

void LWindowControls::CreateDBEdit(int id, Rect at) { AddControl(id, platform::makeRef<LDBEdit>(), at); }

void LWindowControls::SetDBEditValue(int id, int decibels) {
    if (auto* edit = FindControl<LDBEdit>(id)) edit->SetValue(decibels);
}

int LWindowControls::GetDBEditValue(int id) const {
    const auto* edit = FindControl<LDBEdit>(id);
    // A missing control reads as 0, just like one that stands at 0 dB.
    return edit ? edit->GetValue() : 0;
}
