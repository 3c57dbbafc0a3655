/*
 * A slider for whole decibels that shows its value as text inside the bar. The base class keeps
 * the value and the knob; this code adds the wheel, the cursor and the painting, which colours the
 * parts below and above 0 dB differently. Windows create it and reach its value by id.
 */
#include "controls/text/db_edit.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "gui/windows/window_controls.h"
#include "platform/look.h"

using platform::Rect;
namespace look = platform::look;

namespace {

constexpr double kKnob = 8, kKnobRadius = 3, kTextGap = 6, kFontSize = 11;
constexpr platform::Colour kQuiet = look::rgb(0xBFE3C0), kLoud = look::rgb(0xF3B9B4);
constexpr double kWheelShare = 0.05;  // the part of the range for one notch of the wheel

}  // namespace

LDBEdit::LDBEdit() : LCommandControl(kUnplacedControl) {
    step = 1;
    setKnobThickness(kKnob);
    SetRange(-36, 12);
    SetValue(0);
}
LDBEdit::~LDBEdit() = default;

void LDBEdit::SetRange(int minimum, int maximum) {
    min = minimum;
    max = maximum;
    update();
}

void LDBEdit::SetValue(int decibels) { setValue(decibels); }
int LDBEdit::GetValue() const { return static_cast<int>(value()); }

bool LDBEdit::mouse(const platform::MouseEvent& event) {
    const bool isOverKnob = enabled() && !event.held && knob().contains(fromWindow(event.window));
    // The cursor is set only when the pointer enters or leaves the knob, not on each move.
    if (event.kind == platform::MouseEvent::Move && std::exchange(showsHand_, isOverKnob) != isOverKnob) {
        const platform::Cursor hand = platform::Cursor::OpenHand;
        setCursor(isOverKnob ? &hand : nullptr);
    }
    if (event.kind != platform::MouseEvent::Wheel || !enabled()) return LCommandControl::mouse(event);
    // The range from -36 to 12 gives 48 * 0.05 = 2.4, so 2 dB for a notch. Short ranges would
    // round down to 0, hence at least 1.
    const double by = std::max(1.0, std::floor((max - min) * kWheelShare)), before = value();
    const double turned = event.dy != 0 ? event.dy : event.dx;
    // Only the direction of the wheel counts, not how far it turned.
    SetValue(static_cast<int>(before + (turned > 0 ? by : turned < 0 ? -by : 0)));
    // At the end of the range nothing changes, so nothing is reported.
    if (value() != before) changed();
    return true;
}

void LDBEdit::draw(platform::Painter& painter, Rect) {
    const look::State state{.enabled = enabled(), .focused = platform::showsFocus(*this)};
    const Rect all = bounds();
    const double middle = knob().x + kKnob / 2;
    // The middle of the knob at 0 dB. With a width of 104 and -36 to 12, it is 0.75 * 96 + 4 = 76.
    // A range without 0 uses its nearer end.
    const double zero = max > min ? std::clamp(-min / (max - min), 0.0, 1.0) * (all.w - kKnob) + kKnob / 2 : 0;
    look::drawPlate(painter, all, look::Plate::Field, {.enabled = enabled()});
    if (enabled()) {
        painter.save();
        painter.clip(look::rounded({1, 1, all.w - 2, all.h - 2}, look::kRadius - 1), true);
        // The first colour ends at the knob or at 0 dB, whichever comes first; the second covers
        // what lies beyond 0 dB.
        painter.fill({0, 0, std::min(middle, zero), all.h}, platform::Brush::solid(kQuiet));
        if (middle > zero) painter.fill({zero, 0, middle - zero, all.h}, platform::Brush::solid(kLoud));
        painter.restore();
    }
    const std::string text = FormatString("%ddB", GetValue());
    const platform::Font font = platform::Font::system(kFontSize);
    const double width = platform::TextLayout(text, font).used().w;
    // The text stands before the knob if it fits with a gap on both sides, and otherwise behind
    // it. A width of 30 needs the knob at 50 or further.
    const bool fitsBefore = knob().x >= kKnob + width + 2 * kTextGap;
    const double textAt = (fitsBefore ? kKnob : knob().right()) + kTextGap;
    look::drawText(painter, text, {textAt, 0, all.w - textAt, all.h}, font, look::textOn(look::Plate::Field, state));
    painter.fill(look::rounded({middle - kKnob / 2, 0, kKnob, all.h}, kKnobRadius), true,
                 platform::Brush::solid(enabled() ? look::kAccent : look::kDisabledText));
    if (state.focused) look::drawOutline(painter, all, look::kAccentLight, 2);
}

// Functions of LWindowControls

void LWindowControls::CreateDBEdit(int id, Rect at) { AddControl(id, platform::makeRef<LDBEdit>(), at); }

void LWindowControls::SetDBEditValue(int id, int decibels) {
    if (auto* edit = FindControl<LDBEdit>(id)) edit->SetValue(decibels);
}

int LWindowControls::GetDBEditValue(int id) const {
    const auto* edit = FindControl<LDBEdit>(id);
    return edit ? edit->GetValue() : 0;
}
