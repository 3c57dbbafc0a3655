/*
 * Drives a list view with simulated clicks, keys and drags as well as direct calls, and checks the
 * rows, selection, commands and columns that result. A test first stores a build function that
 * makes the list; Drive then runs the steps against the window. Steps that change the list go
 * through user.onMain, while input and most checks stand outside it. TakeCommands empties the
 * record it returns, so each check covers just what happened since the one before.
 */
#include "controls/lists/list_view.h"

#include "controls/lists/list_layout_item.h"
#include "corelib/settings/settings.h"
#include "tests/controls/controls_window.h"

using platform::Driver;
using platform::Point;
using platform::Target;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int kList = 1, kSelected = 100, kOpened = 101, kMenu = 102, kDrag = 103, kHeaderMenu = 104;
// Must match the heights the list really uses, as click positions are computed from them.
constexpr double kRow = 24, kHeader = 24;

using Texts = std::vector<std::string>;

class ListViewTest : public ControlsTest {
protected:
    void BuildColumns(const std::vector<LListColumn>& columns, const LListFlags& flags = {}, const Texts& names = {}) {
        // Copies the arguments, as the function is only stored here and runs after the references,
        // some of them to temporaries, are gone.
        window.build = [=, this] {
            window.CreateListView(kList, columns, flags, {10, 10, 402, 250});
            window.SetControlCommandId(kList, kSelected, LControlEvent::SelectionChange);
            int serial = 0;
            for (const std::string& name : names) window.AddListViewRow(kList, {name, "Видео"}, ++serial);
        };
    }
    void Build(const Texts& names) { BuildColumns({{.title = "Имя"}, {.title = "Тип"}}, {.sortable = true}, names); }

    LListView& List() { return *window.GetListView(kList); }
    Texts Names() {
        Texts names;
        for (int row = 0; row < List().GetRowCount(); ++row) names.push_back(window.GetListItemText(kList, row));
        return names;
    }
    Texts Selected() {
        Texts names;
        // Gives the names in row order, not in the order of the clicks, so sorting the list can
        // turn the result around.
        for (const int row : window.GetSelectedListRows(kList)) names.push_back(window.GetListItemText(kList, row));
        return names;
    }
    // Aims at the middle of a row in the visible area: row 0 is at y = 24 + 12 = 36, row 2 at 84.
    // Once the list is scrolled, Row(0) is whatever row shows at the top. The default x lies in
    // the first column, right of a check box.
    static Target Row(int row, double x = 40) { return {.tag = kList, .at = Point{x, kHeader + (row + 0.5) * kRow}}; }
};

}  // namespace

TEST_F(ListViewTest, ASelectionStaysWithItsRows) {
    Build({"Кадр 10", "Кадр 9", "Море", "Берег", "Лес"});
    Drive([this](Driver& user) {
        user.click(Row(0));
        user.click(Row(2), 0, platform::Command);
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kSelected, kSelected));
        user.click({.tag = kList, .at = Point{40, kHeader / 2}});
        // Digits are compared as numbers: 9 comes before 10, though as plain text "10" would come
        // first.
        EXPECT_THAT(Names(), ElementsAre("Берег", "Кадр 9", "Кадр 10", "Лес", "Море"));
        user.onMain([&] {
            // Checked in the same call, before the event loop can run: the new row moves the
            // others down by one, and the selection has to follow immediately.
            List().InsertRow(0, {"Новый"});
            EXPECT_THAT(Selected(), ElementsAre("Кадр 10", "Море")) << "at once";
            List().ShowColumn(1, false);
            List().SortRows(0, false);
        });
        EXPECT_THAT(Selected(), ElementsAre("Море", "Кадр 10"));
        // Inserting and sorting change the indexes of the selected rows but not which rows are
        // selected, so no command is sent.
        EXPECT_THAT(window.TakeCommands(), IsEmpty());

        // All indexes refer to the order before the call: Новый, Море, Лес, Кадр 10, Кадр 9,
        // Берег. Deleting one after another from the front would hit the wrong rows, as Лес would
        // be row 1 once Новый is gone. Море was selected, hence the command.
        user.onMain([&] { List().DeleteRows({0, 1, 5}); });
        EXPECT_THAT(Names(), ElementsAre("Лес", "Кадр 10", "Кадр 9"));
        EXPECT_THAT(Selected(), ElementsAre("Кадр 10"));
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kSelected));
        user.onMain([&] { List().DeleteRows({1}); });
        EXPECT_THAT(window.TakeCommands(), IsEmpty()) << "nothing is selected any more";
    });
}

TEST_F(ListViewTest, TheProgramSelects) {
    Build({"а", "б", "в"});
    Drive([this](Driver& user) {
        user.onMain([&] {
            window.SelectListRow(kList, 1);
            window.SetListViewRowSelected(kList, 2, true);
            EXPECT_TRUE(window.IsListViewRowSelected(kList, 1));
            // With several rows selected this returns the lowest index: 1 for rows 1 and 2, then 2
            // once row 1 is deselected, and -1 for none.
            EXPECT_EQ(window.GetListViewSelection(kList), 1);
            window.SetListViewRowSelected(kList, 1, false);
            EXPECT_EQ(window.GetListViewSelection(kList), 2);
            window.SelectAllListViewRows(kList);
            EXPECT_THAT(Selected(), ElementsAre("а", "б", "в"));
            window.SelectListRow(kList, -1);
            EXPECT_EQ(window.GetListViewSelection(kList), -1);
        });
        // Selections made by the program are reported, too: select row 1, add row 2, remove row 1,
        // select all, clear.
        EXPECT_EQ(window.TakeCommands().size(), 5u);
    });
}

TEST_F(ListViewTest, TenThousandRows) {
    Texts names;
    // Names run downwards, so row 1 is "Кадр 9999" and row 3 is "Кадр 9997". The ascending sort
    // moves the selected rows to the far end and reverses their order.
    for (int i = 10000; i > 0; --i) names.push_back("Кадр " + std::to_string(i));
    Build(names);
    Drive([this](Driver& user) {
        user.click(Row(1));
        user.click(Row(3), 0, platform::Shift);
        user.onMain([&] { List().SortRows(0); });
        EXPECT_THAT(Selected(), ElementsAre("Кадр 9997", "Кадр 9998", "Кадр 9999"));
        // The view stays at the top and doesn't follow the selected rows to the end. At y = 30 the
        // point is inside the first row, which spans 24 to 48.
        EXPECT_EQ(List().indexAt({40, 30}), 0);
        user.onMain([&] { List().ScrollRows(5000); });
        user.wheel(Row(1), 0, -1);
        EXPECT_EQ(List().indexAt({40, 30}), 5002);
        // Index 5002 was found at y = 30, but this click is at y = 36 and hits index 5003, which
        // holds "Кадр 5004". The wheel stops between two row edges, so a row boundary lies between
        // these heights.
        user.click(Row(0));
        EXPECT_THAT(Selected(), ElementsAre("Кадр 5004"));
    });
}

// Rows added in one update appear together, even if the event loop runs in between.
TEST_F(ListViewTest, RowsThatAreAddedInAnUpdate) {
    Build({"а"});
    Drive([this](Driver& user) {
        // BeginUpdate and EndUpdate are in separate onMain calls so that the event loop gets a
        // turn between them.
        user.onMain([&] {
            List().BeginUpdate();
            window.AddListViewRow(kList, {"б"});
        });
        EXPECT_EQ(List().rowCount(), 1);
        EXPECT_EQ(window.GetListViewRowCount(kList), 2) << "the program sees them at once";
        user.onMain([&] { List().EndUpdate(); });
        EXPECT_EQ(List().rowCount(), 2);
    });
}

TEST_F(ListViewTest, ClicksAndReturnAreCommands) {
    Build({"а", "б", "в"});
    int chosen = -1;
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.SetControlCommandId(kList, kOpened, LControlEvent::DoubleClick);
            window.SetControlCommandId(kList, kMenu, LControlEvent::RightClick);
            window.SetControlCommandId(kList, kHeaderMenu, LControlEvent::HeaderRightClick);
            // Reads the selection while the menu command is being handled. A right click therefore
            // has to select its row before it sends the command.
            window.command = [&](int id) {
                if (id == kMenu) chosen = window.GetListViewSelection(kList);
            };
        });
        user.click(Row(1));
        user.click(Row(1), 0, 0, 2);
        // Row 6 is at y = 180, below the three rows. The double click there clears the selection,
        // which sends kSelected, but opens nothing.
        user.click(Row(6), 0, 0, 2);
        user.click({.tag = kList, .at = Point{40, kHeader / 2}}, 1);
        user.click(Row(2), 1);
        EXPECT_EQ(chosen, 2) << "the menu is that of the row";
        user.key("Return");
        // In order: the click selects row 1; the double click opens it without a new selection;
        // the one below the rows deselects; the header sends its own command and leaves the
        // selection alone; the right click selects row 2, then asks for the menu; Return opens the
        // selected row.
        EXPECT_THAT(window.TakeCommands(),
                    ElementsAre(kSelected, kOpened, kSelected, kHeaderMenu, kSelected, kMenu, kOpened));
    });
}

TEST_F(ListViewTest, WhatCellsDo) {
    BuildColumns({{.title = "Имя", .editable = true},
                  {.title = "Дорожка", .width = 12, .cell = LListColumn::PullDown},
                  {.title = "", .cell = LListColumn::Button}},
                 {.checkBoxes = true}, {"а", "б"});
    Texts told;
    Drive([&](Driver& user) {
        user.onMain([&] {
            const auto note = [&](const std::string& what) {
                // Takes a copy of the label, which is gone when the callback runs. The other
                // captures outlive the list's callbacks in this test.
                return [&, what](int row, int column) {
                    told.push_back(what + " " + std::to_string(row) + " " + window.GetListItemText(kList, row, column));
                };
            };
            List().onEditBegan = note("edit");
            List().onEdited = note("edited");
            List().onButtonPressed = note("pressed");
            List().menuFor = [](int, int) { return Texts{"Нет", "Звук"}; };
            // Copies note, a local of this onMain call, because items are chosen long after the
            // call has returned.
            List().onItemChosen = [=](int row, int column, int item) { note(std::to_string(item))(row, column); };
            List().edit(0, 0);
        });
        user.type("Закат\n");
        user.click(Row(1, 170));
        user.key("Down");
        user.key("Return");
        user.click(Row(0, 270));
        // The callbacks see the cell as it is at that moment: the old text when editing begins,
        // the new one when it ends, and the chosen item's text already in place. The button column
        // has no text, hence the trailing space.
        EXPECT_THAT(told, ElementsAre("edit 0 а", "edited 0 Закат", "0 1 Нет", "pressed 0 "));

        window.commands.clear();
        user.click(Row(1, 17));
        // No command id was set for this event, so the list's own id arrives. A click on the box
        // doesn't select the row either, or kSelected or a second command would show up.
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kList));
        EXPECT_TRUE(List().GetRow(1)->checked);
        user.onMain([&] { List().GetRow(0)->hasCheckBox = false; });
        user.click(Row(0, 17));
        EXPECT_FALSE(List().GetRow(0)->checked);
    });
}

TEST_F(ListViewTest, AMissingPictureKeepsItsPlace) {
    // Makes the list's cell method public, so that the test can look at what a cell would show
    // without a window.
    struct Probe : LListView {
        using LListView::cell;
        using LListView::LListView;
    };
    const auto list = platform::makeRef<Probe>(std::vector<LListColumn>{{.title = "Имя"}, {.title = "Тип"}});
    list->AddRow({"а", "б"}, 0, 1);
    EXPECT_FALSE(list->cell(list->GetRow(0), 0).image);
    // An id that yields no picture still takes index 0. The 4 × 4 picture added next gets index 1,
    // the number that Cell(1) is given below.
    list->SetImages({99999});
    uint8_t pixels[4 * 4 * 4] = {};
    list->AddImage(platform::Image({pixels, 4, 4, 16}));
    list->AddRow({"в"});
    EXPECT_EQ(list->cell(list->GetRow(0), 0).image.size(), (platform::Size{4, 4}));
    // Just the first column is filled up with an empty picture; other columns show one only if
    // their cell names it.
    EXPECT_FALSE(list->cell(list->GetRow(0), 1).image);
    EXPECT_TRUE(list->cell(list->GetRow(1), 0).image) << "its text stands below the others";
    list->GetRow(0)->Cell(1).image = 1;
    EXPECT_EQ(list->cell(list->GetRow(0), 1).image.size(), (platform::Size{4, 4}));
}

// Columns

TEST_F(ListViewTest, ColumnsShareTheRoom) {
    BuildColumns({{.title = "Имя", .stretches = true},
                  {.title = "Тип", .width = 12},
                  {.title = "Длина"},
                  {.title = "Автор", .stretches = true}});
    Drive([this](Driver& user) {
        user.onMain([&] { window.SetControlRect(kList, {10, 10, 602, 250}); });
        const auto widths = [this] {
            std::vector<double> all;
            for (int i = 0; i < 4; ++i) all.push_back(List().column(i).width);
            return all;
        };
        // Columns without a width get 80, and a width of 12 becomes 96. The two that stretch
        // divide what is left equally.
        EXPECT_THAT(widths(), ElementsAre(188, 96, 80, 188));
        EXPECT_EQ(List().column(1).minWidth, 84);

        const auto resize = [&](int column, double width) {
            platform::Column settings = List().column(column);
            settings.width = width;
            List().setColumn(column, settings);
        };
        user.onMain([&] {
            // Removes widths stored by an earlier run, which would otherwise decide the checks
            // below.
            DeleteSettingSection("Widths");
            resize(2, 90.5);
            List().ShowColumn(1, false);
            List().SaveColumnWidths("Widths");
            // Settings are numbered from 1 over the visible columns. With column 1 hidden, column
            // 2 is the second, and three visible columns never reach ColumnWidth4.
            EXPECT_EQ(ReadSettingDouble("Widths", "ColumnWidth2", 0), 90.5) << "the second that shows";
            // Moves the width away from the saved one, so that loading has something to restore.
            resize(2, 80);
            List().LoadColumnWidths("Widths");
        });
        EXPECT_EQ(List().column(2).width, 90.5);
        EXPECT_FALSE(SettingExists("Widths", "ColumnWidth4"));
    });
}

TEST_F(ListViewTest, NarrowLayoutsHideColumns) {
    Build({"а"});
    Drive([this](Driver& user) {
        user.onMain([&] {
            LListViewLayoutItem item(&window, kList, {});
            item.HideColumnFrom(1, 1);
            // The levels go up and down across the limit, so the column must also come back, at
            // 2.0 after 1.0. A level equal to the limit hides it.
            for (const double level : {1.5, 1.0, 2.0, 0.3}) {
                item.Measure(level);
                item.Place({10, 10, 300, 100});
                EXPECT_EQ(List().column(1).hidden, level <= 1) << level;
            }
            EXPECT_EQ(window.GetControlRect(kList), (platform::Rect{10, 10, 300, 100}));
        });
    });
}

// Drags

TEST_F(ListViewTest, RowsAreDraggedAway) {
    struct Files {
        std::vector<int> rows;
    };
    Build({"а", "б", "в"});
    LDropTarget bin;
    std::vector<int> dropped;
    Drive([&](Driver& user) {
        user.onMain([&] {
            const auto target = platform::makeRef<LListView>(std::vector<LListColumn>{{.title = "Корзина"}});
            window.AddControl(2, target, {10, 280, 200, 100});
            bin.Accept<Files>([&](const Files& files, Point) { dropped = files.rows; });
            bin.AttachToControl(window, 2);
            window.SetControlCommandId(kList, kDrag, LControlEvent::DragStart);
            window.command = [&](int id) {
                // The payload is made when the drag starts, from the rows selected at that time.
                // The drop target accepts it by its type, Files.
                if (id == kDrag) StartDrag(List(), Files{window.GetSelectedListRows(kList)});
            };
            window.SetListViewRowSelected(kList, 0, true);
            window.SetListViewRowSelected(kList, 2, true);
        });
        // Drops the two commands that the program's selections have just sent.
        window.commands.clear();
        // Starts on a row that is already selected. If pressing it selected that row alone, row 0
        // would be missing from the drop.
        user.drag(Row(2), {.tag = 2});
        EXPECT_THAT(dropped, ElementsAre(0, 2));
        EXPECT_THAT(Selected(), ElementsAre("а", "в")) << "the drag selects nothing";
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kDrag));
    });
}

TEST_F(ListViewTest, RowsAreDraggedWithinTheList) {
    Build({"а", "б", "в"});
    std::vector<int> places;
    int drags = 0;
    Drive([&](Driver& user) {
        user.onMain([&] {
            List().onRowDragBegan = [&] { ++drags; };
            List().onRowsDropped = [&](int row, Point) { places.push_back(row); };
        });
        user.drag(Row(0), Row(2));
        // Places lie between 0 and the row count: below the last row it is 3, after all rows, and
        // over the header it is 0.
        user.drag(Row(0), Row(7));
        user.drag(Row(1), {.tag = kList, .at = Point{40, 5}});
        user.press(Row(1));
        user.moveTo(Row(2));
        // Escape comes while the button is still down. The release that follows must not count as
        // a drop, though the drag itself has been counted.
        user.key("Escape");
        user.releaseButton();
    });
    EXPECT_THAT(places, ElementsAre(2, 3, 0)) << "and none after Escape";
    EXPECT_EQ(drags, 4);
}
