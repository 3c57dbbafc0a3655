// A field for a number, with arrows beside it that step it up and down. The arrow keys do the same.
#pragma once

#include <string>

#include "controls/text/text_input.h"
#include "gui/windows/window_controls.h"
#include "platform/controls.h"

class LUpDownInput : public LCommandControl<platform::Control>, public LFieldHolder {
public:
    explicit LUpDownInput(const LInputFlags& flags = {});

    void SetRange(double minimum, double maximum, double step, int decimalPlaces);
    double GetMinimum() const;
    double GetMaximum() const;

    void SetValue(double value);   // as it is, also beyond the range
    double GetValue() const;       // what the field says; 0 when that is no number
    double GetValidValue() const;  // within the range

    LTextInput& Field() const;
    platform::View* GetFieldView() const override;

    void SetCommand(LControlEvent event, int command) override;
    void setEnabled(bool enabled) override;
    void setFont(const platform::Font& font) override;
    platform::Size naturalSize() const override;

protected:
    ~LUpDownInput() override;
    void frameChanged() override;

private:
    class NumberField;
    class Arrows;

    void StepTo(double value);  // by the user
    void Correct();
    void EditEnded(platform::EditEnd how);

    platform::Ref<NumberField> field_;
    platform::Ref<Arrows> arrows_;
    int decimalPlaces_ = 0;
    bool edited_ = false;  // by the user since they came
};
