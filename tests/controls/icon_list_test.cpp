/*
 * Checks how items are laid out in a grid and how a painted list of them answers the mouse and the
 * keyboard. The grid cases need no window: they build an LIconGrid from group sizes and compare
 * indexes. The list cases share a fixture whose build callback fills the list with five items. A
 * script then plays the user, and the outcome is read from the selected flags and from the
 * commands the window received. Taking the commands empties them, so a later check sees only what
 * came since.
 */
#include "controls/painted/icon_list.h"

#include "tests/controls/controls_window.h"

using platform::Driver;
using platform::Point;
using platform::Rect;
using testing::ElementsAre;

TEST(IconGrid, ArrowKeysGoToTheNeighbourThatIsSeen) {
    // Three columns. A group of four items with a title, an empty group with a title, and one of two items.
    const LIconGrid grid({{4, true}, {0, true}, {2, false}}, {100, 50}, 350);
    ASSERT_EQ(grid.GetColumnCount(), 3);
    // 350 / 100 gives three columns, so the rows are 0 1 2, then 3, then 4 5. Sideways moves stay
    // in their row: 2 does not go on to 3. Down from 2 finds nothing below and takes 3, the last
    // of the short row; down from 3 passes the empty group and reaches 4. Up from the first row
    // and down from the last change nothing.
    const struct {
        int from, right, down, to;
    } kCases[] = {
        {0, 1, 0, 1}, {0, -1, 0, 0}, {2, 1, 0, 2}, {3, 1, 0, 3},  // a short row ends with its last item
        {0, 0, 1, 3}, {2, 0, 1, 3},  {3, 0, 1, 4}, {5, 0, -1, 3}, {4, 0, -1, 3}, {1, 0, -1, 1}, {5, 0, 1, 5},
    };
    for (const auto& [from, right, down, to] : kCases) {
        EXPECT_EQ(grid.GetNeighbour(from, right, down), to) << from << ' ' << right << ' ' << down;
    }
    for (int i = 0; i < 6; ++i) {
        const Rect cell = grid.GetCell(i);
        EXPECT_EQ(grid.ItemAt({cell.x + 1, cell.bottom() - 1}), i);
        EXPECT_LE(cell.right(), 350);
        EXPECT_LE(cell.bottom(), grid.GetHeight());
    }
    // Item 3 is alone in its row, so the place to its right belongs to no item.
    EXPECT_EQ(grid.ItemAt({grid.GetCell(3).right() + 5, grid.GetCell(3).y + 5}), -1);
    // A width of 150 reaches into the second column but not the third, which starts at 200 or
    // later. A height of 60 goes past the first row, 50 high, to item 3.
    EXPECT_THAT(grid.GetItemsIn({0, grid.GetCell(0).y, 150, 60}), ElementsAre(0, 1, 3));
}

TEST(IconGrid, HasOneColumnWithoutRoom) {
    // Dividing the width by the cell would give 0 / 0 or 40 / 0 for the first size and less than
    // one column for the second. The count must still be 1. GetItemsIn has only to return, as its
    // result is not looked at.
    for (const platform::Size cell : {platform::Size{0, 0}, platform::Size{500, 10}}) {
        for (const double width : {0.0, 40.0}) {
            const LIconGrid grid({{3, false}}, cell, width);
            EXPECT_EQ(grid.GetColumnCount(), 1);
            grid.GetItemsIn({0, 0, 1000, 1000});
        }
    }
}

namespace {

enum Id { kList = 5, kSelected = 10, kClicked, kDragged };

class IconListTest : public ControlsTest {
protected:
    explicit IconListTest(LPaintListControl::Selection selection = LPaintListControl::Several) : list(selection) {
        window.build = [this] {
            list.selectionCommand = kSelected;
            list.Attach(window, kList);
            window.SetControlRect(kList, {0, 0, 340, 200});
            list.AddGroup(7, "Примеры");
            int icon = 0;
            for (const char* name : {"Снег", "Полёт", "Лес", "Поляна", "Луг"}) list.AddItem(name, icon++, 0, 7);
        };
    }

    // Remainder and integer division give column and row. Item 4 is in column 1 of row 1, so its
    // point is 60 + 108 = 168 across and 80 + 102 = 182 down, inside the 200 high list while that
    // is not scrolled.
    static platform::Target At(int item) {  // there are three in a row
        return {.tag = kList, .at = Point{60 + item % 3 * 108.0, 80 + item / 3 * 102.0}};
    }
    std::vector<int> Selected() const {
        std::vector<int> selected;
        for (int i = 0; i < list.GetItemCount(); ++i) {
            if (list.GetItem(i).selected) selected.push_back(i);
        }
        return selected;
    }

    LPaintListControl list;
};

class FileListTest : public IconListTest {
protected:
    FileListTest() : IconListTest(LPaintListControl::Ranges) {}
};

}  // namespace

TEST_F(IconListTest, SelectsByMouse) {
    Drive([&](Driver& user) {
        user.click(At(1));
        user.click(At(2), 0, platform::Command);
        EXPECT_THAT(Selected(), ElementsAre(1, 2));
        // A plain click on a selected item changes nothing and sends no command, hence three
        // kSelected below for four clicks. Shift then takes item 1 out: in this mode it toggles
        // one item and selects no range.
        user.click(At(1));
        EXPECT_THAT(Selected(), ElementsAre(1, 2)) << "they might have been dragged";
        user.click(At(1), 0, platform::Shift);
        EXPECT_THAT(Selected(), ElementsAre(2));
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kSelected, kSelected, kSelected));

        user.onMain([&] {
            list.dragCommand = kDragged;
            list.clickCommand = kClicked;
        });
        // Item 2 is selected already, so the press sends no kSelected.
        user.drag(At(2), At(0));
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kClicked, kDragged));

        // The press is on the empty place after item 4. The frame drawn to item 1 spans 168 to 320
        // across and 80 to 190 down, which meets 1, 2 and 4 and leaves out 0 and 3 on the left.
        user.press({.tag = kList, .at = Point{320, 190}});
        user.moveTo(At(1));
        user.releaseButton();
        EXPECT_THAT(Selected(), ElementsAre(1, 2, 4)) << "drawn around";
    });
}

TEST_F(FileListTest, SelectsRanges) {
    Drive([&](Driver& user) {
        user.click(At(1));
        user.click(At(3), 0, platform::Shift);
        EXPECT_THAT(Selected(), ElementsAre(1, 2, 3));
        // The range counts from the last plain click, on item 1, so 1 to 3 gives way to 0 to 1 and
        // does not grow to 0 to 3.
        user.click(At(0), 0, platform::Shift);
        EXPECT_THAT(Selected(), ElementsAre(0, 1));
        user.click(At(4), 0, platform::Command);
        user.onMain([&] { list.dragCommand = kDragged; });
        user.drag(At(1), At(3));
        EXPECT_THAT(Selected(), ElementsAre(0, 1, 4)) << "all of them are dragged";
        // With no drag, a plain click here cuts the selection down to its item, where the other
        // mode keeps it.
        user.click(At(1));
        EXPECT_THAT(Selected(), ElementsAre(1));
    });
}

TEST_F(IconListTest, SelectsByKeyboard) {
    Drive([&](Driver& user) {
        user.key("Tab");
        // The first Down only enters the list, and the path is 0, 1, 4. Had it gone to 3, Right
        // and Down would both have stayed there.
        for (const char* key : {"Down", "Right", "Down"}) user.key(key);
        EXPECT_THAT(Selected(), ElementsAre(4));
        EXPECT_GT(list.GetVisibleArea().y, 0) << "it scrolls there";
        // Case is ignored and the letters add up: "пол" fits items 1 and 3 and finds 1, then
        // "поля" fits 3 alone.
        user.type("пол");
        EXPECT_EQ(list.GetSelectedItem(), 1);
        user.type("я");
        EXPECT_EQ(list.GetSelectedItem(), 3);
        user.onMain([&] { list.clickCommand = kClicked; });
        window.commands.clear();
        user.key("Return");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kClicked));
    });
}

TEST_F(IconListTest, ItemsGoToTheirGroups) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            list.SelectItem(1);
            // Group 8 was not added, so the item is refused and the count stays at 5. The next one
            // names no group and goes before the groups, which moves the selected item from 1 to
            // 2.
            EXPECT_EQ(list.AddItem("Ничей", 0, 0, 8), -1);
            EXPECT_EQ(list.GetItemCount(), 5);
            EXPECT_EQ(list.AddItem("Без группы", 0), 0) << "that comes first";
            EXPECT_EQ(list.GetSelectedItem(), 2);
            list.LoadIcons({-1, 312});
            EXPECT_EQ(list.AddImage({}), 2) << "a missing image keeps its number";
            list.AddGroup(9, "Ещё пустая");
        });
        user.settle();  // until the list has been painted
        // The group was empty when the list was painted and must still take an item. Items 0 to 5
        // are there already, so this one is 6.
        user.onMain([&] { EXPECT_EQ(list.AddItem("В ней", 0, 0, 9), 6); });
    });
}

TEST_F(IconListTest, CommandsAndGroupsOfAnyNumber) {
    constexpr int kMenu = 77;
    Drive([&](Driver& user) {
        user.onMain([&] {
            list.AddGroup(0, "Свои");
            // 0 is a group number like any other and does not mean "no group": the item without a
            // group goes to index 0, the one in group 0 behind the six others.
            EXPECT_EQ(list.AddItem("Без группы", -1), 0);
            EXPECT_EQ(list.AddItem("Мой", -1, 0, 0), 6);
            // Clear removes the items but leaves the groups, so group 7 can be filled again.
            // Nothing is selected afterwards, hence no drag image until the right click below.
            list.Clear();
            for (const char* name : {"Снег", "Лес"}) list.AddItem(name, -1, 0, 7);
            window.SetControlCommandId(kList, kMenu, LControlEvent::RightClick);
            EXPECT_FALSE(list.GetDragImage().image);
        });
        window.TakeCommands();
        user.click(At(1), 1);
        EXPECT_THAT(window.TakeCommands(), testing::Contains(kMenu));
        user.onMain([&] {
            const LDragImage dragged = list.GetDragImage();
            EXPECT_GT(dragged.image.size().w, 90);
            EXPECT_TRUE((Rect{0, 0, dragged.image.size().w, dragged.image.size().h}).contains(dragged.pointer));
        });
    });
}
