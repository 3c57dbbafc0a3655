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
    // The first icon is at the right end.
    {9316, LPicture::Linkedin, "Поделиться Morvane на LinkedIn"},
    {9311, LPicture::Twitter, "Поделиться Morvane на Twitter"},
    {9310, LPicture::ShareOnFacebook, "Поделиться Morvane на Facebook"},
    {9320, LPicture::LikeOnFacebook, "Поставить лайк Tessaly Software в Facebook"},
}};

LMenu MakeShareMenu(bool iconsShown);

// Called by the main window's OnCommand. Opens the page of the network, or shows and hides the icons. Returns false for
// other commands. `page` is the program's own web page, without "http://". The addresses of the networks can be changed
// in the settings ("ServiceHosts").
bool HandleShareCommand(int command, LTabbedToolBar& toolBar, const std::string& page);
