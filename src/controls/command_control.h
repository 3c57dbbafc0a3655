// What every control of the program has beside its looks: it tells its window what happens to it.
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
    virtual void SetCommand(LControlEvent event, int command);  // composed controls tell their parts
    int GetCommand(LControlEvent event, int otherwise = kNoCommand) const;

protected:
    ~LCommandTable() = default;

private:
    std::vector<std::pair<LControlEvent, int>> commands_;
};

template <class Native>
class LCommandControl : public Native, public LCommandTable {
public:
    using Native::Native;

    // The window's handler runs before this returns, and may close the window. An Action without a command sends the
    // control's id, another event only has the window refresh its controls.
    void Send(LControlEvent event) {
        const int id = static_cast<int>(this->tag);
        SendCommandToWindow(*this, GetCommand(event, event == LControlEvent::Action ? id : kNoCommand));
    }

    bool SendIfBound(LControlEvent event) {  // true: it was
        if (GetCommand(event) == kNoCommand) return false;
        Send(event);
        return true;
    }

protected:
    ~LCommandControl() override = default;

    void focusGained() override {
        Native::focusGained();
        Send(LControlEvent::FocusGained);
    }

    bool mouse(const platform::MouseEvent& event) override {
        const bool isRightClick = event.kind == platform::MouseEvent::Down && event.button == 1;
        return (isRightClick && SendIfBound(LControlEvent::RightClick)) || Native::mouse(event);
    }
};
