// The titles and menus of a DVD. The caller and the encoder fill them, and the IFO files describe them.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "corelib/base/color.h"
#include "disc/authoring/menu_page.h"
#include "disc/authoring/video_object.h"
#include "disc/dvd/commands.h"
#include "media/vobu_table.h"

// The stored width; these pixels aren't square. GetDvdFrameSize returns the size in square pixels.
constexpr int kDvdWidth = 720;
constexpr LSize GetDvdFrameSize(bool isPal, bool isWide) {
    return isPal ? LSize{isWide ? 1024 : 768, 576} : LSize{isWide ? 853 : 640, 480};
}

using LDvdPalette = std::array<LGuiColor, 16>;  // the colours of menus and subtitles
constexpr LDvdPalette kDefaultDvdPalette = {
    {{0, 0, 255}, {255, 255, 0}, {0, 255, 0}, {255, 0, 0}, {0, 255, 255}, {255, 0, 255}, {0, 0, 0}, {255, 255, 255}}};

// A video with its program chain.
class LDvdPgcBase : public MVDiscVideoObject {
public:
    LDvdCommands commands;
    LDvdPalette palette = kDefaultDvdPalette;

    // Results of encoding
    LVobuTable units;
    uint64_t vobBytes = 0;
    bool hasAudio = false;
};

// A button of a menu. Buttons, titles, menus and chapters count from 1; 0 stands for none.
struct LDvdMenuButton : MVDiscMenuItem {
    bool isDefault = false;                     // true if the button is selected when the menu appears
    int up = 0, down = 0, left = 0, right = 0;  // the buttons to which the arrow keys lead
    int targetTitle = 0, targetMenu = 0, targetChapter = 0;
    LDvdCommand command = {};  // goes to the target
    LRectangle highlight;      // the area of the button in the video
};

// A menu. The positions of its buttons are in square pixels. Without a background, it is only a chain of commands.
class LDvdMenuPgc : public LDvdPgcBase, public MVDiscMenuPage {
public:
    static constexpr size_t kMostButtons = 36;

    // The reference stays valid when more buttons are added. Adding a button changes the neighbours of all buttons.
    LDvdMenuButton& AddButton(const LRectangle& area, const std::string& text = {}, LImageBuffer image = {});
    bool Render(LImageBuffer& target, LSize size) const override;

    std::deque<LDvdMenuButton> buttons;
    int64_t start = 0;  // in milliseconds, in the VOB that all menus of a title share
};

class LDvdVtsWriter : public LDvdPgcBase {
public:
    explicit LDvdVtsWriter(int number = 1) : number(number) {}

    // The menu gets the palette of the set; the reference stays valid when more menus are added.
    LDvdMenuPgc& AddMenu();

    // Writes "VTS_01_0.IFO" and its backup. The whole set must have been encoded before.
    [[nodiscard]] bool WriteIfo(const std::string& folder);

    int number;  // from 1 to 99; 0 for the menus of the whole disc
    std::deque<LDvdMenuPgc> menus;
    std::deque<LDvdMenuPgc> chains;  // chains without an image, which only contain commands
    bool isEncoded = false;          // true if the VOB files already exist, and only need to be scanned
    bool skipsUnopened = false;      // leaves out clips that have a path but no opened video
    uint32_t ifoSectors = 0;
};
