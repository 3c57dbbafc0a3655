// Makes commands of the clicks in a list, which handles them itself as well.
#pragma once

#include "gui/commands.h"
#include "gui/mouse_handler.h"
#include "gui/window_table.h"

class LListControlClickHandler : public LMouseHandler {
public:
    LListControlClickHandler(LWindow& window, int listId);

    int clickCommand = 0, doubleClickCommand = 0, rightClickCommand = 0;  // 0: none
    double headerHeight = 0;                                              // clicks there aren't the rows'

protected:
    bool OnLButtonDown(platform::Point at) override { return Post(clickCommand, at); }
    bool OnLButtonDblClk(platform::Point at) override { return Post(doubleClickCommand, at); }
    bool OnRButtonDown(platform::Point at) override { return Post(rightClickCommand, at); }

private:
    bool Post(int command, platform::Point at) const;

    const LWindowId window_;
    const int listId_;
};
