// A field for a number, with buttons that increase and decrease it. The arrow keys do the same.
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

    void SetValue(double value);   // may be outside of the range
    double GetValue() const;       // the typed number; 0 if it isn't a number
    double GetValidValue() const;  // limited to the range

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

    void StepTo(double value);  // for changes by the user
    void Correct();
    void EditEnded(platform::EditEnd how);

    platform::Ref<NumberField> field_;
    platform::Ref<Arrows> arrows_;
    int decimalPlaces_ = 0;
    bool edited_ = false;  // true if the user has changed the number since the field got the focus
};
