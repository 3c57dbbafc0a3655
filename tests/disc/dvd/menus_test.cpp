/*
 * Builds menus in memory and checks how their buttons are linked, how RenderMenu() draws the
 * highlights, and how UpdateMenuVobHighlights() fails. Button areas are given in the pixels of the
 * 768 x 576 background, but the highlights are drawn for a video 720 pixels wide.
 */
#include "disc/dvd/menus.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "platform/loop.h"
#include "tests/support/scratch.h"

using namespace testing;

namespace {

constexpr char kProfile[] = "MenuTest";

class DvdMenus : public Test {
protected:
    DvdMenus() {
        WriteSetting(kProfile, "VOB_PAL", "1");
        menu.background = LImageBuffer(PixelBGRA32, 768, 576);
        menu.background.Fill(0xFF204060);
    }

    const platform::App app{"disc_tests"};
    LPlainTaskContext task;
    LDvdVtsWriter set{0};
    // A reference into `set`, which therefore has to be declared before it.
    LDvdMenuPgc& menu = set.AddMenu();
};

}  // namespace

TEST_F(DvdMenus, LeadFromOneButtonToTheNext) {
    for (int i = 0; i < 3; ++i) menu.AddButton({100, 100 * i, 200, 100 * i + 50});
    // Up and left, then down and right, as button numbers from 1. The ends are joined: button 1
    // leads up to 3, and button 3 leads down to 1.
    const int kNeighbours[][2] = {{3, 2}, {1, 3}, {2, 1}};
    for (size_t i = 0; i < 3; ++i) {
        const LDvdMenuButton& button = menu.buttons[i];
        EXPECT_THAT((std::array{button.up, button.left}), Each(kNeighbours[i][0]));
        EXPECT_THAT((std::array{button.down, button.right}), Each(kNeighbours[i][1]));
    }
    EXPECT_EQ(menu.buttons[0].area, (LRectangle{100, 2, 200, 52}));
}

TEST_F(DvdMenus, AreDrawnInThePixelsOfTheVideo) {
    menu.AddButton({100, 200, 300, 250});
    menu.AddButton({700, 300, 900, 340}).isDefault = true;  // reaches out of the image
    ASSERT_EQ(RenderMenu(task, menu, kProfile), LResult::Done);
    // Drawing again has to replace the clip of the first call instead of adding a second one.
    ASSERT_EQ(RenderMenu(task, menu, kProfile), LResult::Done) << "once more";
    ASSERT_EQ(menu.clips.size(), 1u);
    EXPECT_EQ(menu.clips[0].video->GetFormat().GetSize(), (LSize{768, 576}));
    EXPECT_EQ(menu.clips[0].video->GetDuration(), 500);
    EXPECT_EQ(menu.commands.before[0], (LDvdCommand{{0x71, 0, 0, 0x0C, 0x08, 0, 0, 0}}));
    EXPECT_EQ(menu.commands.before[1], (LDvdCommand{{0x46, 0, 0, 0, 0, 0x0C, 0, 0}}));

    const LSubtitleEntry& buttons = menu.clips[0].subtitles.at(0).entries.at(0);
    EXPECT_EQ(buttons.position, (LPoint{0, 200}));
    // Full width, and from the top of the first button at 200 to the bottom of the second at 340.
    ASSERT_EQ(buttons.image->GetSize(), (LSize{720, 140}));
    const auto at = [&](int x, int y) { return static_cast<int>(buttons.image->Row(y - 200)[x]); };
    // Scaled by 720/768, the sides at 100 and 300 become 93.75 and 281.25, and the button covers
    // columns 93 to 279. Its frame is two pixels wide and has the value 2, the inside has 1 and
    // the surroundings 0. The second button is cut off at the last column, 719, where its frame is
    // still drawn.
    EXPECT_THAT((std::array{at(92, 200), at(93, 200), at(94, 220), at(95, 202), at(277, 220), at(278, 249)}),
                ElementsAre(0, 2, 2, 1, 1, 2));
    EXPECT_THAT((std::array{at(279, 249), at(280, 249), at(93, 250), at(719, 339)}), ElementsAre(2, 0, 0, 2));
}

TEST_F(DvdMenus, FailWithoutTheirVideo) {
    const std::string folder = ScratchFolder();
    menu.AddButton({100, 200, 300, 250});
    // The menu now claims to have video, first without any file and then with a file of zeros.
    menu.units.emplace_back();
    EXPECT_EQ(UpdateMenuVobHighlights(task, folder, set), LResult::Failed);
    EXPECT_TRUE(WriteWholeFile(folder + "/VIDEO_TS.VOB", std::string(kVobPack, '\0')));
    EXPECT_EQ(UpdateMenuVobHighlights(task, folder, set), LResult::Failed) << "no navigation pack";
}
