// Sharing the program: the icons on the toolbar's tab strip, their menu, and what their commands do.
#pragma once

#include <array>
#include <string>

#include "gui/paint/picture_ids.h"

class LMenu;
class LTabbedToolBar;

struct LShareIcon {
    int command, picture;
    const char* title;
};
inline constexpr std::array<LShareIcon, 4> kShareIcons{{
    // the first one stands at the right
    {9316, LPicture::Linkedin, "Поделиться Morvane на LinkedIn"},
    {9311, LPicture::Twitter, "Поделиться Morvane на Twitter"},
    {9310, LPicture::ShareOnFacebook, "Поделиться Morvane на Facebook"},
    {9320, LPicture::LikeOnFacebook, "Поставить лайк Tessaly Software в Facebook"},
}};

LMenu MakeShareMenu(bool iconsShown);

// For the main window's OnCommand: opens the page for it, or shows and hides the icons. False: another command. The
// page is the program's own, without "http://". Where the networks are, the settings may say ("ServiceHosts").
bool HandleShareCommand(int command, LTabbedToolBar& toolBar, const std::string& page);
