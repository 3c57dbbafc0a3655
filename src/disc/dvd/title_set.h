// The titles and menus of a DVD: filled by the driver and the encoder, described by the IFO files.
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

constexpr int kDvdWidth = 720;  // pixels that aren't square; frames are as high as they are here
constexpr LSize GetDvdFrameSize(bool isPal, bool isWide) {
    return isPal ? LSize{isWide ? 1024 : 768, 576} : LSize{isWide ? 853 : 640, 480};
}

using LDvdPalette = std::array<LGuiColor, 16>;  // of menus and subtitles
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

// A button of a menu. Buttons, titles, menus and chapters count from 1; 0: none.
struct LDvdMenuButton : MVDiscMenuItem {
    bool isDefault = false;                     // chosen when the menu comes up
    int up = 0, down = 0, left = 0, right = 0;  // its neighbours
    int targetTitle = 0, targetMenu = 0, targetChapter = 0;
    LDvdCommand command = {};  // leads there
    LRectangle highlight;      // where it is in the video
};

// A menu, whose buttons are placed in square pixels. Without a background it is only a chain of commands.
class LDvdMenuPgc : public LDvdPgcBase, public MVDiscMenuPage {
public:
    static constexpr size_t kMostButtons = 36;

    // The button keeps its address when others are added. The neighbours of all buttons change.
    LDvdMenuButton& AddButton(const LRectangle& area, const std::string& text = {}, LImageBuffer image = {});
    bool Render(LImageBuffer& target, LSize size) const override;

    std::deque<LDvdMenuButton> buttons;
    int64_t start = 0;  // milliseconds in the menu's VOB, which all menus of a title share
};

class LDvdVtsWriter : public LDvdPgcBase {
public:
    explicit LDvdVtsWriter(int number = 1) : number(number) {}

    LDvdMenuPgc& AddMenu();  // has the set's palette, and keeps its address when others are added

    // Writes "VTS_01_0.IFO" and its copy. The whole set must be encoded by then.
    [[nodiscard]] bool WriteIfo(const std::string& folder);

    int number;  // 1 to 99; 0 for the menus of the whole disc
    std::deque<LDvdMenuPgc> menus;
    std::deque<LDvdMenuPgc> chains;  // without an image: they only carry commands
    bool isEncoded = false;          // its VOB files are there already: they are only read again
    bool skipsUnopened = false;      // leaves out clips that have only a path
    uint32_t ifoSectors = 0;
};
