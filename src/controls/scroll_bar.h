// A scroll bar on its own, for what scrolls without a ScrollView. Its positions count what is scrolled, from the
// minimum to the maximum less what shows.
#pragma once

#include "controls/command_control.h"
#include "platform/controls.h"

class LScrollBar : public LCommandControl<platform::ScrollBar> {
public:
    LScrollBar();

    void SetRange(int minimum, int maximum);
    void SetThumbSize(int size);  // how much of the range shows
    void SetPosition(int position);
    int GetPosition() const;

protected:
    ~LScrollBar() override;
    void changed() override { Send(LControlEvent::Action); }

private:
    int minimum_ = 0, maximum_ = 100, thumb_ = 10;
};
