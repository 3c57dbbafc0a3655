// A single scroll bar, for panes that scroll without a ScrollView. Its largest position is the maximum less the size of
// the thumb.
#pragma once

#include "controls/command_control.h"
#include "platform/controls.h"

class LScrollBar : public LCommandControl<platform::ScrollBar> {
public:
    LScrollBar();

    void SetRange(int minimum, int maximum);
    void SetThumbSize(int size);  // the visible part of the range
    void SetPosition(int position);
    int GetPosition() const;

protected:
    ~LScrollBar() override;
    void changed() override { Send(LControlEvent::Action); }

private:
    int minimum_ = 0, maximum_ = 100, thumb_ = 10;
};
