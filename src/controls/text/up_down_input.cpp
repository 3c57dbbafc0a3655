/*
 * Joins a text field and a stepper into one number control. The field's text is the value:
 * GetValue parses it at each call, and the arrows hold a copy that is updated after each change.
 * Typing arrives in NumberField::changed, while the arrows and the Up and Down keys go through
 * StepTo. Both ways set edited_, and EditEnded then lets Correct bring the number into the range.
 * Events are sent by the outer control, not by the field.
 */
#include "controls/text/up_down_input.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "gui/keys.h"
#include "gui/windows/corrected_field.h"
#include "platform/window.h"

using platform::EditEnd;
using platform::Range;
using platform::Rect;

namespace {

constexpr double kGap = 3;  // between the field and its arrows
constexpr Range kAll{0, 1 << 30};

std::string TextOf(double value, int decimalPlaces) {
    // The inner call makes the format, "%.2f" for 2 places. Then 1.50 becomes "1.5", and 2.00
    // becomes "2." and then "2". Without decimal places no zeros are removed, or 10 would turn
    // into 1. A small negative number such as -0.001 ends as "-0", which is shown as "0".
    std::string text = FormatString(FormatString("%%.%df", decimalPlaces), value);
    if (decimalPlaces) text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text == "-0" ? "0" : text;
}

}  // namespace

class LUpDownInput::Arrows : public platform::Stepper {
public:
    explicit Arrows(LUpDownInput& owner) : owner_(owner) {}

protected:
    void stepped() override;

private:
    LUpDownInput& owner_;
};

class LUpDownInput::NumberField : public LTextInput {
public:
    explicit NumberField(LUpDownInput& owner) : owner_(owner) {}

    // Commands of the field are also those of the whole control.
    void SetCommand(LControlEvent event, int command) override {
        // Both need the command: the field because LInputControl::key asks it whether Commit is
        // bound, the owner because it sends the events.
        LTextInput::SetCommand(event, command);
        // The qualified call avoids LUpDownInput::SetCommand, which passes commands to this field
        // and would lead back here without end.
        owner_.LCommandControl::SetCommand(event, command);
    }

protected:
    void changed() override {
        // isChanged is for users of the field and stays set until they reset it. edited_ is
        // cleared at the end of each editing.
        owner_.edited_ = isChanged = true;
        owner_.arrows_->setValue(owner_.GetValue());
        owner_.Send(LControlEvent::Action);
    }
    void editEnded(EditEnd how) override { owner_.EditEnded(how); }

    bool key(const platform::KeyEvent& event) override {
        const LKey pressed = MakeKeyFromEvent(event);
        if (event.kind != platform::KeyEvent::Down || (pressed != LKey::Up && pressed != LKey::Down))
            return LTextInput::key(event);
        const double step = owner_.arrows_->step;
        // An empty field can stand for several values. The arrows know where to begin then.
        const double from = text().empty() ? owner_.arrows_->value() : owner_.GetValue();
        owner_.StepTo(from + (pressed == LKey::Up ? step : -step));
        return true;
    }

private:
    LUpDownInput& owner_;
};

void LUpDownInput::Arrows::stepped() {
    // Read before the focus moves: that can run commands of the field that loses it, and they may
    // set another value for these arrows.
    const double wanted = value();
    // Another field has kept the focus, or a command has moved it.
    if (!window()->setFocus(owner_.field_.get())) return;
    owner_.StepTo(wanted);
}

LUpDownInput::LUpDownInput(const LInputFlags& flags)
    : LCommandControl(kUnplacedControl),
      field_(platform::makeRef<NumberField>(*this)),
      arrows_(platform::makeRef<Arrows>(*this)) {
    field_->setAlign(flags.align);
    field_->setEditable(!flags.readOnly);
    insert(field_);
    insert(arrows_);
    // The default is whole numbers from 0 to 100. SetRange doesn't write into the field, so
    // SetValue has to put the first 0 there.
    SetRange(0, 100, 1, 0);
    SetValue(0);
}

LUpDownInput::~LUpDownInput() = default;

// The value

void LUpDownInput::SetRange(double minimum, double maximum, double step, int decimalPlaces) {
    arrows_->min = minimum;
    arrows_->max = maximum;
    arrows_->step = step;
    decimalPlaces_ = decimalPlaces;
    field_->rules.kind = decimalPlaces ? LInputRules::Decimal : LInputRules::WholeNumber;
    // The text stays as it is, even if its number is outside of the new range. GetValidValue
    // limits it when it is read.
    arrows_->setValue(GetValue());
}

double LUpDownInput::GetMinimum() const { return arrows_->min; }
double LUpDownInput::GetMaximum() const { return arrows_->max; }

// edited_ isn't set here, so a number from the program isn't corrected just because the user
// visits the field.
void LUpDownInput::SetValue(double value) {
    field_->setText(TextOf(value, decimalPlaces_));
    arrows_->setValue(value);
}

double LUpDownInput::GetValue() const { return ParseNumber(field_->text()).value_or(0); }
// In a range from 5 to 100, a typed 2 gives 5. If the minimum is above the maximum, the result is
// the minimum; std::clamp would be undefined then.
double LUpDownInput::GetValidValue() const { return std::max(GetMinimum(), std::min(GetValue(), GetMaximum())); }

void LUpDownInput::StepTo(double value) {
    // Everything is selected so that the whole number is replaced, and again afterwards so that
    // typing replaces the new one.
    field_->select(kAll);
    field_->replaceSelection(TextOf(value, decimalPlaces_));
    field_->select(kAll);
    arrows_->setValue(value);
    edited_ = true;
    // A command may remove this control from its window. The reference keeps it alive for the
    // lines after Send.
    const platform::Ref<LUpDownInput> alive(this);
    Send(LControlEvent::Action);
    if (SendIfBound(LControlEvent::Press)) field_->select(kAll);
}

// Moves a number outside of the range to its nearest end. This is done only after typing: on the way to 25, the number
// is 2 first.
void LUpDownInput::Correct() {
    // Both are read before SetValue rewrites the text. A text that isn't a number, such as "-",
    // counts as 0 and is replaced as well.
    const double typed = GetValue(), valid = GetValidValue();
    SetValue(valid);
    // No event is needed here, because changed or StepTo has already sent one for this number.
    if (typed == valid) return;
    if (LToolTip* tip = GetBubbleTip(*this)) {
        tip->ShowAtControl(*field_,
                           FormatString("Пожалуйста, введите номер между %d и %d", static_cast<int64_t>(GetMinimum()),
                                        static_cast<int64_t>(GetMaximum())));
    }
    TypingWasCorrected(*field_);
    Send(LControlEvent::Action);
}

// A field that the user hasn't changed stays as it is, since an empty one can stand for several values.
void LUpDownInput::EditEnded(EditEnd how) {
    const platform::Ref<LUpDownInput> alive(this);
    // The flag is cleared first, so a command that ends the editing again doesn't correct a second
    // time. Commit and FocusLost follow the correction, so their commands find the corrected
    // number.
    if (std::exchange(edited_, false)) Correct();
    if (how == EditEnd::Return) SendIfBound(LControlEvent::Commit);
    Send(LControlEvent::FocusLost);
}

// The view

LTextInput& LUpDownInput::Field() const { return *field_; }

platform::View* LUpDownInput::GetFieldView() const { return field_.get(); }

void LUpDownInput::SetCommand(LControlEvent event, int command) { field_->SetCommand(event, command); }

void LUpDownInput::setEnabled(bool enabled) {
    LCommandControl::setEnabled(enabled);
    field_->setEnabled(enabled);
    arrows_->setEnabled(enabled);
}

void LUpDownInput::setFont(const platform::Font& font) {
    LCommandControl::setFont(font);
    field_->setFont(font);
}

// The width is the present one; only the height comes from the field.
platform::Size LUpDownInput::naturalSize() const { return {bounds().w, field_->naturalSize().h}; }

void LUpDownInput::frameChanged() {
    const Rect all = bounds();
    const double width = arrows_->naturalSize().w;
    // With a width of 100 and arrows of 20, the field gets 77 and the arrows begin at 80. A
    // control narrower than its arrows gives the field no width instead of a negative one.
    field_->setFrame({0, 0, std::max(0.0, all.w - width - kGap), all.h});
    arrows_->setFrame({all.w - width, 0, width, all.h});
}

// Functions of LWindowControls

void LWindowControls::CreateUpDownInput(int id, const LInputFlags& flags, Rect at) {
    AddControl(id, platform::makeRef<LUpDownInput>(flags), at);
}

void LWindowControls::SetSpinRange(int id, double minimum, double maximum, double step, int decimalPlaces) {
    if (auto* input = FindControl<LUpDownInput>(id)) input->SetRange(minimum, maximum, step, decimalPlaces);
}

void LWindowControls::SetSpinValue(int id, double value) {
    if (auto* input = FindControl<LUpDownInput>(id)) input->SetValue(value);
}

int LWindowControls::GetSpinValue(int id) const {
    using Limits = std::numeric_limits<int>;
    // Limited before the cast, since converting a double that doesn't fit into an int is
    // undefined. Fractions are cut off: 2.7 gives 2.
    return static_cast<int>(std::clamp<double>(GetDecimalValue(id), Limits::min(), Limits::max()));
}

double LWindowControls::GetDecimalValue(int id) const {
    const auto* input = FindControl<LUpDownInput>(id);
    return input ? input->GetValidValue() : 0;
}

bool LWindowControls::IsSpinValueInRange(int id) const {
    const auto* input = FindControl<LUpDownInput>(id);
    // Compares the number as typed, before any correction. Without such a control the result is
    // false.
    return input && input->GetValue() == input->GetValidValue();
}
