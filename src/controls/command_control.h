// Sends the events of a control as commands to its window. All controls of the program derive from this.
//
//   class LSwitch : public LCommandControl<platform::Button> {
//       void clicked() override { Send(LControlEvent::Action); }
//   };
#pragma once

#include <utility>
#include <vector>

#include "gui/commands.h"
#include "gui/windows/window_view.h"
#include "platform/events.h"

class LCommandTable {
public:
    virtual void SetCommand(LControlEvent event, int command);  // controls with several parts pass it on to them
    int GetCommand(LControlEvent event, int otherwise = kNoCommand) const;

    bool takesFocusOnClick = true;  // false: only Tab moves the keyboard focus to the control

protected:
    ~LCommandTable() = default;

private:
    std::vector<std::pair<LControlEvent, int>> commands_;
};

template <class Native>
class LCommandControl : public Native, public LCommandTable {
public:
    using Native::Native;

    // The window handles the command before this returns, and may close. Without a command, Action sends the control's
    // id, and other events only let the window update its controls.
    void Send(LControlEvent event) {
        const int id = static_cast<int>(this->tag);
        SendCommandToWindow(*this, GetCommand(event, event == LControlEvent::Action ? id : kNoCommand));
    }

    bool SendIfBound(LControlEvent event) {  // true if the event was sent
        if (GetCommand(event) == kNoCommand) return false;
        Send(event);
        return true;
    }

protected:
    ~LCommandControl() override = default;

    bool acceptsFocus() const override {
        return Native::acceptsFocus() && (takesFocusOnClick || !platform::currentMouse());
    }

    void focusGained() override {
        Native::focusGained();
        Send(LControlEvent::FocusGained);
    }

    bool mouse(const platform::MouseEvent& event) override {
        const bool isRightClick = event.kind == platform::MouseEvent::Down && event.button == 1;
        return (isRightClick && SendIfBound(LControlEvent::RightClick)) || Native::mouse(event);
    }
};
