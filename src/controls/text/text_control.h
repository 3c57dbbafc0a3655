// What all texts that people type have in common: clicks into them are events of their own.
#pragma once

#include "controls/command_control.h"
#include "platform/loop.h"

template <class Native>
class LTextControl : public LCommandControl<Native> {
public:
    using LCommandControl<Native>::LCommandControl;

protected:
    ~LTextControl() override = default;

    bool mouse(const platform::MouseEvent& event) override {
        if (event.kind == platform::MouseEvent::Down && event.button == 0 && this->enabled()) {
            click_.stop();
            if (event.clicks == 2) {
                this->SendIfBound(LControlEvent::DoubleClick);
            } else if (this->GetCommand(LControlEvent::Click) != kNoCommand) {
                click_.start(platform::doubleClickTime());
            }
        }
        return LCommandControl<Native>::mouse(event);
    }

private:
    // Whether a click stays alone, and selects nothing, is known only when the time for a second one is over.
    platform::Timer click_{[this] {
        if (!this->selection().length) this->Send(LControlEvent::Click);
    }};
};
