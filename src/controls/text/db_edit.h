// A slider for a gain in whole decibels. It shows the value inside, green up to 0 dB, and red above.
#pragma once

#include "controls/command_control.h"
#include "platform/controls.h"

class LDBEdit : public LCommandControl<platform::Slider> {
public:
    LDBEdit();

    void SetRange(int minimum, int maximum);  // initially -36 to 12
    void SetValue(int decibels);
    int GetValue() const;

protected:
    ~LDBEdit() override;
    void draw(platform::Painter& painter, platform::Rect dirty) override;
    bool mouse(const platform::MouseEvent& event) override;
    void changed() override { Send(LControlEvent::Action); }

private:
    bool showsHand_ = false;  // true while the pointer is over the knob
};
