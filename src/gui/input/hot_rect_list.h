// Lets images and other passive controls work as links: they send a command when they are clicked, and another one when
// the pointer enters them.
#pragma once

#include <vector>

#include "gui/input/mouse_handler.h"
#include "gui/windows/window_table.h"

class LHotRectList : public LMouseHandler {
public:
    explicit LHotRectList(LWindow& window);

    void Add(int controlId, int clickCommand, int hoverCommand = 0);  // `hoverCommand` 0 sends nothing

protected:
    bool OnLButtonDown(platform::Point at) override;
    bool OnMouseMove(platform::Point at) override;

private:
    struct Area {
        int controlId, clickCommand, hoverCommand;
    };
    const Area* FindArea(platform::Point at) const;

    const LWindowId window_;
    std::vector<Area> areas_;
    int hovered_ = 0;  // the control under the pointer
};
