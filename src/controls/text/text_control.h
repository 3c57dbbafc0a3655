// The base of all controls for typing text. It sends clicks into the text as events.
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
    // Waits for a second click. Without one the event is sent, unless the click has selected something.
    platform::Timer click_{[this] {
        if (!this->selection().length) this->Send(LControlEvent::Click);
    }};
};
