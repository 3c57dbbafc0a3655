// Calculates the positions of everything on a toolbar, for painting, the mouse, and the menu of buttons that don't fit.
#pragma once

#include <vector>

#include "platform/geometry.h"

inline constexpr double kToolBarTabStripHeight = 26;
inline constexpr double kToolBarRowHeight = 59;
inline constexpr double kToolBarArrowWidth = 16;  // at the right end of buttons that open menus

struct LToolBarContents {
    struct Tab {
        double titleWidth = 0;
        bool hidden = false;
    };
    struct Item {
        enum Kind { Button, Separator, Space };  // Space: the following items are at the right end
        Kind kind = Button;
        double width = 0;  // of a button
        bool hidden = false;
    };

    bool hasTabStrip = true;
    int captionButtons = 0;
    std::vector<Tab> tabs;
    std::vector<Item> items;  // of the chosen tab
    int shareIcons = 0;
};

// Empty rectangles stand for invisible parts.
struct LToolBarLayout {
    std::vector<platform::Rect> captionButtons;  // the icons before the tabs
    std::vector<platform::Rect> tabs, items;
    std::vector<platform::Rect> shareIcons;  // from the right to the left; all of them or none
    platform::Rect help;
    platform::Rect menuButton;  // opens the menu of the buttons that don't fit
};

LToolBarLayout LayOutToolBar(const LToolBarContents& contents, double width);
