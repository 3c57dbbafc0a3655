/*
 * Drives a list or tree with a simulated mouse and keyboard and compares the log that its
 * callbacks write. The rows come from a tree of nodes that the tests change directly, after which
 * they tell the view through reload or removed. The fixture puts one view into a window, and drive
 * empties the log, runs a script and returns the lines it caused. Other tests call the view's
 * methods themselves and check selection, geometry or the rows that show.
 */
#include <QToolTip>

#include <gmock/gmock.h>

#include "corelib/text/format.h"
#include "tests/platform/outline_source.h"
#include "tests/platform/recorder.h"

using namespace platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr double kRow = 24, kHeader = 24;

// Turns each callback of the view into a line of the log. The tag lets the scripts find the view
// by number.
struct List : OutlineView {
    List(Log& log, NodeSource& source, Rect frame) : OutlineView(source, frame), log(log), source(source) { tag = 1; }

    std::string name(Row row) { return source.at(row).texts[0]; }
    // Callbacks that use this call it last, after changing the source, because told may close the
    // window and with it destroy the view.
    void note(const std::string& what) {
        log.push_back(what);
        if (told) told();
    }

    // Rows are listed by index, as in "selected 0 2"; an empty selection gives just "selected".
    void selectionChanged() override {
        std::string rows;
        for (const int row : selection()) rows += " " + std::to_string(row);
        note("selected" + rows);
    }
    void sortChanged(int column, bool ascending) override {
        note(FormatString("sort %d %s", column, ascending ? "up" : "down"));
    }
    void expandedChanged(Row row, bool expanded) override { note((expanded ? "open " : "close ") + name(row)); }
    // The view only reports the click. The new state shows because it is stored here, in the
    // source.
    void checked(Row row, int, bool on) override {
        source.at(row).checked = on;
        note((on ? "check " : "uncheck ") + name(row));
    }
    void pushed(Row row, int column) override { note(FormatString("push %s %d", name(row), column)); }
    void fillMenu(Row row, int column, Menu& menu) override {
        log.push_back(FormatString("menu %s %d", name(row), column));
        for (const char* title : {"Нет", "Дорожка 1", "Дорожка 2"}) {
            menu.items.push_back(makeRef<MenuItem>());
            menu.items.back()->title = title;
        }
    }
    void menuPicked(Row row, int column, MenuItem& item) override {
        note(FormatString("picked %s %d %s", name(row), column, item.title));
    }
    void editBegan(Row row, int column) override { log.push_back(FormatString("edit %s %d", name(row), column)); }
    void editEnded(Row row, int column, const std::string& text) override {
        source.at(row).texts[static_cast<size_t>(column)] = text;
        note("text " + text);
    }
    bool dragRows(const std::vector<Row>& rows, std::vector<DragItem>& out) override {
        // With a refusal, the same movement of the mouse selects the rows it passes.
        if (!drags) return false;
        std::string names;
        for (const Row row : rows) names += name(row);
        out.push_back({{{"test/rows", names}}});
        return true;
    }
    void dragRowsEnded(Point, int operation) override { note(FormatString("dragged %d", operation)); }

    Log& log;
    NodeSource& source;
    std::function<void()> told;  // called after each line of the log that may be followed by a command
    bool drags = false;
};

// The view keeps references to the log and the source, so both stand before it and before the
// window, and are destroyed after them.
class Lists : public testing::Test {
protected:
    App app{"test"};
    Log log;
    NodeSource source;
    const Ref<TestWindow> window = makeRef<TestWindow>(Rect{50, 60, 420, 300});
    // One pixel of border on each side leaves 300 for the columns.
    const Ref<List> list = makeRef<List>(log, source, Rect{10, 10, 302, 200});

    void SetUp() override {
        list->setColumns({{.title = "Имя", .stretches = true, .editable = true}, {.title = "Тип"}});
        window->content()->insert(list);
        window->show();
    }
    void fill(const std::vector<std::string>& names) {
        for (const std::string& name : names) source.root.add({name, "Видео"});
        list->reload();
    }
    // Fills the tree: "Природа" contains "Море" (with "Волны" and "Берег") and "Лес"; "Город" is empty.
    void plant() {
        Node& nature = source.root.add({"Природа"});
        Node& sea = nature.add({"Море"});
        sea.add({"Волны"});
        sea.add({"Берег"});
        nature.add({"Лес"});
        source.root.add({"Город"});
        list->reload();
    }
    // Aims at the middle of a row, so row 1 gives 24 + 1.5 * 24 = 60. The index may lie beyond the
    // last row, to hit the empty space below.
    Target row(int index, double x = 40) const { return {.tag = 1, .at = Point{x, kHeader + (index + 0.5) * kRow}}; }
    Target header(double x) const { return {.tag = 1, .at = Point{x, kHeader / 2}}; }
    Log drive(const std::function<void(Driver&)>& script) {
        log.clear();
        EXPECT_EQ(runDriven(script), 0);
        // Returns a copy, so later callbacks don't change what the caller compares.
        return log;
    }
    std::vector<std::string> shown() const {
        std::vector<std::string> names;
        for (int i = 0; i < list->rowCount(); ++i) names.push_back(list->name(list->rowAt(i)));
        return names;
    }
};

}  // namespace

// Selection

TEST_F(Lists, Clicks) {
    fill({"а", "б", "в", "г"});
    // The first flag allows several rows, the second allows none.
    list->setRules(true, true);
    EXPECT_THAT(
        drive([&](Driver& user) {
            user.click(row(1));
            user.click(row(3), 0, Shift);
            user.click(row(2), 0, Command);
            // The Command click has made row 2 the fixed end, so Shift now selects from 0 to 2 and
            // drops row 3.
            user.click(row(0), 0, Shift);
            user.click(row(1));
            user.click(row(6));
        }),
        ElementsAre("selected 1", "selected 1 2 3", "selected 1 3", "selected 0 1 2", "selected 1", "selected"));

    list->setRules(false, false);
    // Shift can't extend here and just moves the selection. The last two clicks would leave
    // nothing selected, so they change nothing and log nothing.
    EXPECT_THAT(drive([&](Driver& user) {
                    user.click(row(1));
                    user.click(row(2), 0, Shift);
                    user.click(row(2), 0, Command);
                    user.click(row(6));
                }),
                ElementsAre("selected 1", "selected 2"))
        << "one at most and one at least";
}

TEST_F(Lists, Keys) {
    fill({"а", "б", "в", "г", "д", "е", "ё", "ж", "з", "и"});
    list->setRules(true, true);
    window->setFocus(list.get());
    // Shift moves one end while the other stays at row 1: from 1 2 back to 1, then to 0 1. Seven
    // whole rows fit below the header, so a page moves by six, from 0 to 6, and then stops at the
    // last row. Ctrl+A leaves the moving end at row 3, from where Up goes to 2.
    const struct {
        const char *key, *selected;
    } steps[] = {{"Down", "0"},
                 {"Down", "1"},
                 {"Shift+Down", "1 2"},
                 {"Shift+Up", "1"},
                 {"Shift+Up", "0 1"},
                 {"PageDown", "6"},
                 {"PageDown", "9"},
                 {"Home", "0"},
                 {"End", "9"},
                 {"Shift+PageUp", "3 4 5 6 7 8 9"},
                 {"Ctrl+A", "0 1 2 3 4 5 6 7 8 9"},
                 {"Up", "2"}};
    std::vector<std::string> expected;
    for (const auto& step : steps) expected.push_back(std::string("selected ") + step.selected);
    EXPECT_EQ(drive([&](Driver& user) {
                  for (const auto& step : steps) user.key(step.key);
              }),
              expected);
    EXPECT_GE(list->rowRect(2).y, kHeader) << "the list follows";
}

TEST_F(Lists, TypingGoesToTheRowThatStartsSo) {
    fill({"Берег", "Закат", "Заря", "Лес"});
    window->setFocus(list.get());
    EXPECT_THAT(drive([&](Driver& user) {
                    // Case doesn't matter. The first letter goes to "Закат", and only the third
                    // leads on to "Заря".
                    user.type("заря");
                    user.onMain([&] { list->setTypeSelect(false); });
                    // With the search turned off, this letter must leave the selection alone.
                    user.type("л");
                }),
                ElementsAre("selected 1", "selected 2"));
}

TEST_F(Lists, ASelectionStaysWithItsRows) {
    fill({"а", "б", "в", "г"});
    list->setRules(true, true);
    list->select({1, 3}, false);
    auto& nodes = source.root.inside;
    log.clear();
    // Rows 1 and 3 are selected. After the swap they stand at 1 and 0, but they are the same
    // nodes, so no change is reported.
    std::swap(nodes[0], nodes[3]);
    list->reload();
    EXPECT_THAT(list->selection(), ElementsAre(0, 1));
    EXPECT_THAT(log, IsEmpty()) << "sorted, nothing more";

    // The source changes first, then the view hears the parent and the old index. This row wasn't
    // selected, so the log stays empty; the next one was, and leaves "selected 0".
    nodes.erase(nodes.begin() + 2);
    list->removed(nullptr, 2);
    EXPECT_THAT(log, IsEmpty());
    nodes.erase(nodes.begin());
    list->removed(nullptr, 0);
    EXPECT_THAT(shown(), ElementsAre("б", "а"));
    nodes.erase(nodes.begin());
    list->reload();
    // One row is left, so 7 is ignored. Selecting row 0 again in the next line is no change and
    // isn't logged.
    list->select({0, 7}, true);
    list->select({0}, false);
    list->deselect(0);
    EXPECT_THAT(log, ElementsAre("selected 0", "selected", "selected 0", "selected"));
}

// Trees

TEST_F(Lists, ATreeOpensAndCloses) {
    plant();
    EXPECT_THAT(drive([&](Driver& user) {
                    // The arrow opens the row without selecting it.
                    user.click(row(0, 15));  // the arrow of the row
                    user.key("Down");
                    // Right opens a closed row, and on an open one goes to its first child. Left
                    // closes an open row, otherwise it goes to the parent: from 3 to 1, close, to
                    // 0, close.
                    for (const char* key : {"Down", "Right", "Right", "Down", "Left", "Left", "Left", "Left"})
                        user.key(key);
                }),
                ElementsAre("open Природа", "selected 0", "selected 1", "open Море", "selected 2", "selected 3",
                            "selected 1", "close Море", "selected 0", "close Природа"));
    EXPECT_THAT(shown(), ElementsAre("Природа", "Город"));
}

TEST_F(Lists, WhatIsOpenStaysSo) {
    plant();
    const Row nature = list->rowAt(0), sea = source.child(nature, 0);
    // The parent is still closed, so nothing shows yet, but the view remembers it and shows the
    // rows inside once the parent opens.
    list->expand(sea, true);
    list->expand(nature, true);
    EXPECT_THAT(shown(), ElementsAre("Природа", "Море", "Волны", "Берег", "Лес", "Город"));
    list->select({3}, false);
    log.clear();
    list->expand(nature, false);
    EXPECT_THAT(log, ElementsAre("selected 0")) << "it stands for the rows in it";
    // Only the parent was closed; "Море" inside it has stayed open and comes back with its rows.
    list->expand(nature, true);
    source.root.add({"Люди"});
    list->reload();
    EXPECT_THAT(shown(), ElementsAre("Природа", "Море", "Волны", "Берег", "Лес", "Город", "Люди"));

    // Refers to the list inside the node, and is good only until the node itself is erased below.
    // From there on, sea must not be used either.
    auto& inSea = source.at(sea).inside;
    inSea.erase(inSea.begin());
    list->removed(sea, 0);
    inSea.clear();
    list->removed(sea, 0);
    source.at(nature).inside.erase(source.at(nature).inside.begin());
    list->removed(nature, 0);
    EXPECT_THAT(shown(), ElementsAre("Природа", "Лес", "Город", "Люди"));
    // The third row of the top level stands at index 3, since "Лес" shows between "Природа" and
    // "Город".
    EXPECT_EQ(list->indexOf(source.child(nullptr, 2)), 3);
}

// Columns

TEST_F(Lists, ColumnsKeepTheirNumbers) {
    fill({"а"});
    // The other column takes its width of 100 and a gap of 12, this one its own gap of 12, so 176
    // remain.
    EXPECT_EQ(list->column(0).width, 300 - 112 - 12) << "it takes the room that the other one leaves";
    list->moveColumn(1, 0);
    EXPECT_EQ(list->placeOf(0), 1);
    // A cell includes the gap of its column: 100 + 12 = 112, and 176 + 12 = 188 for the other.
    // Together they fill the 300.
    EXPECT_EQ(list->cellRect(0, 1), (Rect{1, kHeader + 1, 112, kRow}));
    EXPECT_EQ(list->cellRect(0, 0), (Rect{113, kHeader + 1, 188, kRow}));
    Column kind = list->column(1);
    kind.hidden = true;
    list->setColumn(1, kind);
    EXPECT_EQ(list->cellRect(0, 0), (Rect{1, kHeader + 1, 300, kRow}));
    EXPECT_EQ(list->cellRect(0, 1), Rect());
    // Of 202, the borders take 2 and the gap of the only visible column takes 12.
    list->setFrame({10, 10, 202, 200});
    EXPECT_EQ(list->column(0).width, 188);
}

TEST_F(Lists, ColumnsThatStretchShareTheRoom) {
    list->setColumns(
        {{.stretches = true}, {.width = 50}, {.width = 10, .maxWidth = 80, .stretches = true}, {.stretches = true}});
    for (const int column : {0, 3}) {
        Column settings = list->column(column);
        // The base from which the room is shared, not the width that it will have.
        settings.width = 40;
        list->setColumn(column, settings);
    }
    const auto widths = [&] {
        std::vector<double> all;
        for (int i = 0; i < 4; ++i) all.push_back(list->column(i).width);
        return all;
    };
    // Four gaps and the fixed 50 leave 300 - 48 - 50 = 202. The bases 40, 10 and 40 leave 112 to
    // share, about 37.3 each; rounding gives 78, 47 and 77, which sum to 202 again.
    EXPECT_THAT(widths(), ElementsAre(78, 50, 47, 77));
    list->setFrame({10, 10, 502, 200});
    // Now 402 are to be shared. The third column stops at its maximum of 80, and the other two
    // halve the remaining 322.
    EXPECT_THAT(widths(), ElementsAre(161, 50, 80, 161));
    list->setFrame({10, 10, 102, 200});
    // There is too little room even for the bases, so those that stretch shrink to 10 and the
    // fixed one keeps its width.
    EXPECT_THAT(widths(), ElementsAre(10, 50, 10, 10));
    list->setFrame({10, 10, 302, 200});
    EXPECT_THAT(widths(), ElementsAre(78, 50, 47, 77)) << "as before";
}

TEST_F(Lists, TheHeaderSortsAndSizes) {
    fill({"а"});
    EXPECT_THAT(drive([&](Driver& user) { user.click(header(40)); }), IsEmpty());
    list->setSortable(true);
    EXPECT_THAT(drive([&](Driver& user) {
                    user.click(header(40));
                    user.click(header(40));
                    user.click(header(250));
                    // The line stands at 1 + 176 + 12 = 189. Moving it left by 50 makes the column
                    // 126 wide and leaves 50 free at the right end.
                    user.drag(header(189), header(139));  // the line between the columns
                }),
                ElementsAre("sort 0 up", "sort 0 down", "sort 1 up"));
    EXPECT_EQ(list->column(0).width, 126);
    EXPECT_EQ(list->column(1).width, 100) << "the others stay as they are";
    list->setFrame({10, 10, 352, 200});
    EXPECT_EQ(list->column(0).width, 176) << "it grows from there";
}

// Cells

class Cells : public Lists {
protected:
    void SetUp() override {
        Lists::SetUp();
        list->setColumns({{.title = "Имя", .width = 60, .editable = true},
                          {.cell = Column::Check, .width = 20},
                          {.cell = Column::Push, .width = 60},
                          {.cell = Column::PullDown, .width = 80}});
        source.root.add({"а", "", "Обзор", "Дорожка 1"});
        source.root.add({"б", "", "Обзор", "Нет"});
        list->setRules(true, true);
        list->reload();
    }
    // Points inside the cells: with gaps of 12, the columns begin at 1, 73, 105 and 177, so the
    // check box has its middle at 89.
    static constexpr double kCheck = 89, kPush = 140, kMenu = 220;
};

TEST_F(Cells, TakeTheMouse) {
    EXPECT_THAT(drive([&](Driver& user) {
                    user.click(row(0, kCheck));
                    user.click(row(0, kCheck));
                    user.click(row(1, kPush));
                    // Released over another row than pressed, so neither box changes.
                    user.drag(row(0, kCheck), row(1, kCheck));
                    // The menu starts at the item that the cell shows, "Нет" in this row, so one
                    // Down reaches "Дорожка 1".
                    user.click(row(1, kMenu));
                    user.key("Down");
                    user.key("Return");
                }),
                ElementsAre("check а", "uncheck а", "push б 2", "menu б 3", "picked б 3 Дорожка 1"));
}

TEST_F(Cells, APushThatMeantTheRowSelectsIt) {
    EXPECT_THAT(drive([&](Driver& user) {
                    // The press leaves the button before the release, so it counts for the row
                    // instead.
                    user.drag(row(0, kPush), row(0, 30));
                    user.click(row(1, kPush), 0, Shift);
                }),
                ElementsAre("selected 0", "selected 0 1"));
}

TEST_F(Cells, TakeTheKeyboard) {
    window->setFocus(list.get());
    EXPECT_THAT(drive([&](Driver& user) {
                    user.key("Down");
                    user.key("Space");
                    // Right passes the check box and stops at the button, which Space pushes; the
                    // next Right reaches the menu. Its cell shows "Дорожка 1", so Down goes to the
                    // second track.
                    for (const char* key : {"Right", "Right", "Space", "Right", "Space", "Down", "Return"})
                        user.key(key);
                }),
                ElementsAre("selected 0", "check а", "push а 2", "menu а 3", "picked а 3 Дорожка 2"));
}

TEST_F(Cells, AnyCommandMayCloseTheWindow) {
    // Each of these ends in a callback that closes the window while the view is still handling the
    // event.
    const std::function<void(Driver&)> commands[] = {
        [&](Driver& user) { user.click(row(1)); },
        [&](Driver& user) { user.click(header(30)); },
        [&](Driver& user) { user.click(row(0, kCheck)); },
        [&](Driver& user) { user.click(row(0, kPush)); },
        [&](Driver& user) {
            user.click(row(0, kMenu));
            user.key("Down");
            user.key("Return");
        },
        [&](Driver& user) { user.key("Down"); },
        [&](Driver& user) { user.drag(row(0), row(1)); },
        [&](Driver& user) {
            user.key("F2");
            user.type("x\n");
        },
    };
    // Its list has the same tag as the ones made below, and the scripts must find those.
    window->close();
    for (const auto& command : commands) {
        const auto closing = makeRef<TestWindow>();
        auto closed = makeRef<List>(log, source, Rect{10, 10, 280, 180});
        closed->setColumns({list->column(0), list->column(1), list->column(2), list->column(3)});
        closed->setSortable(true);
        closed->drags = true;
        closed->reload();
        closed->select({0}, false);
        closing->content()->insert(closed);
        closing->show();
        closing->setFocus(closed.get());
        // Set only now, since the select above already logs a line and would have closed the
        // window too early.
        closed->told = [&] { closing->close(); };
        const Weak<List> link(closed);
        // Leaves the window as the holder of the view. When the script is over, the view must be
        // gone, although closing still holds the window.
        closed = {};
        drive(command);
        EXPECT_FALSE(link) << "held after command " << &command - commands;
    }
}

// Editing

TEST_F(Lists, ACellIsEditedInPlace) {
    fill({"Закат", "Море"});
    struct Closing : Button {
        using Button::Button;
        void clicked() override { FAIL() << "pressed by a key that was meant for the cell"; }
    };
    const auto closing = makeRef<Closing>(Rect{320, 40, 80, 24}, Button::Push);
    // The Return that ends an edit must not reach this button, although it answers to Return
    // anywhere in the window.
    closing->keyEquivalent = Button::Return;
    window->content()->insert(closing);
    window->setFocus(list.get());
    EXPECT_THAT(drive([&](Driver& user) {
                    user.key("Down");
                    user.key("F2");
                    user.type("Заря\n");
                    EXPECT_EQ(window->focus(), list.get());
                    user.key("F2");
                    // Escape drops this text, but the end is reported all the same, with the old
                    // one. A click elsewhere keeps what was typed, and is logged before the new
                    // selection.
                    user.type("нет");
                    user.key("Escape");
                    user.key("F2");
                    user.type("Лес");
                    user.click(row(1));
                }),
                ElementsAre("selected 0", "edit Закат 0", "text Заря", "edit Заря 0", "text Заря", "edit Заря 0",
                            "text Лес", "selected 1"));
}

TEST_F(Lists, ASecondClickOnASelectedCellEditsIt) {
    fill({"Закат", "Море"});
    window->setFocus(list.get());
    drive([&](Driver& user) {
        user.click(row(0));
        EXPECT_FALSE(list->editing());
        user.click(row(0), 0, 0, 2);
        // Waits half a second, because an edit starts some time after the click and a missing one
        // can't be seen at once.
        EXPECT_FALSE(user.waitFor([&] { return list->editing(); }, 500)) << "a double click is something else";
        user.click(row(0));
        EXPECT_TRUE(user.waitFor([&] { return list->editing(); }));
        // Asking for another cell ends the running edit first, so its text is logged before the
        // selection moves to row 1.
        user.onMain([&] { list->edit(1, 0); });
        user.key("Escape");
    });
    EXPECT_THAT(log, ElementsAre("selected 0", "edit Закат 0", "text Закат", "selected 1", "edit Море 0", "text Море"));
}

TEST_F(Lists, AnEditEndsWithItsRow) {
    fill({"Закат", "Море"});
    list->edit(0, 0);
    log.clear();
    list->reload();
    // The row still exists after the reload, so the edit goes on.
    EXPECT_TRUE(list->editing());
    source.root.inside.erase(source.root.inside.begin());
    list->removed(nullptr, 0);
    EXPECT_FALSE(list->editing());
    EXPECT_EQ(window->focus(), list.get());
    // There is no line with a text: the row that could take it is gone.
    EXPECT_THAT(log, ElementsAre("selected"));
}

// Drags

TEST_F(Lists, RowsAreDraggedAway) {
    struct Bin : Recorder {
        using Recorder::Recorder;
        int dragEntered(const DragInfo&) override { return 1; }
        int dragMoved(const DragInfo&) override { return 1; }
        bool drop(const DragInfo& drag) override {
            note("dropped " + drag.data(0, "test/rows"));
            return true;
        }
    };
    const auto bin = makeRef<Bin>(log, "bin", Rect{330, 10, 80, 80}, 2);
    bin->acceptDrops({"test/rows"});
    window->content()->insert(bin);
    fill({"а", "б", "в"});
    list->setRules(true, true);
    list->select({0, 1}, false);
    EXPECT_THAT(drive([&](Driver& user) { user.drag(row(0), row(2)); }), ElementsAre("selected 0 1 2"))
        << "selects what it passes";

    list->drags = true;
    list->select({0, 1}, false);
    const Log all = drive([&](Driver& user) {
        // Row 1 belongs to the selection, so both selected rows travel. Row 2 in the next line
        // doesn't, so it is selected first and goes alone. Nothing takes it there, and the
        // operation is 0.
        user.drag(row(1), {.tag = 2});
        user.drag(row(2), {.tag = 0, .at = Point{5, 290}});
    });
    EXPECT_THAT(all, ElementsAre("bin: dropped аб", "dragged 1", "selected 2", "dragged 0"));
}

// Scrolling

TEST_F(Lists, ASelectionGoesOnBelowTheEdge) {
    fill({"а", "б", "в", "г", "д", "е", "ё", "ж", "з", "и", "й", "к"});
    list->setRules(true, true);
    drive([&](Driver& user) {
        user.press(row(1));
        // The list ends at 200. The pointer stays below it without moving, so the rows that follow
        // must be selected by scrolling alone, until all from 1 to 11 are in.
        user.moveTo({.tag = 1, .at = Point{40, 215}});
        EXPECT_TRUE(user.waitFor([&] { return list->selection().size() == 11; }));
        user.releaseButton();
    });
    // Without scrolling, the last row would end at 313.
    EXPECT_LT(list->rowRect(11).bottom(), 200);
}

TEST_F(Lists, OnlyRowsThatShowAreAsked) {
    struct Counting : NodeSource {
        Cell cell(Row row, int column) override {
            ++asked;
            return NodeSource::cell(row, column);
        }
        int asked = 0;
    } many;
    for (int i = 0; i < 10000; ++i) many.root.add({std::to_string(i)});
    const auto view = makeRef<ScrollView>(Rect{0, 0, 200, 200});
    const auto rows = makeRef<List>(log, many, Rect());
    rows->setColumns({{.stretches = true}});
    rows->reload();
    view->setDocument(rows);
    window->content()->insert(view);
    drive([](Driver& user) { user.wheel({.tag = 1, .at = Point{50, 100}}, 0, -1); });
    EXPECT_EQ(view->origin(), (Point{0, 48}));
    // The frame stays as large as the visible part instead of growing to 240000, as the view draws
    // just the rows at the current origin.
    EXPECT_EQ(rows->frame(), (Rect{0, 0, 200, 200}));
    // About eight rows fit, so even several paints stay far below 100, while asking for all rows
    // would take 10000.
    EXPECT_LT(many.asked, 100);
    rows->scrollToRow(9999);
    EXPECT_EQ(view->origin().y + view->visibleSize().h, 10000 * kRow);
    EXPECT_EQ(rows->indexAt({50, 190}), 9999);
}

TEST_F(Lists, ATipShowsWhatACellHides) {
    fill({"Очень длинное имя файла, для которого здесь никогда не хватит места"});
    drive([&](Driver& user) {
        user.moveTo(row(0));
        EXPECT_TRUE(user.waitFor([] { return QToolTip::isVisible(); }));
        // Qt's tips belong to the main thread. The tip is shared by the whole program, so it is
        // hidden before the next test.
        user.onMain([&] {
            EXPECT_EQ(QToolTip::text().toStdString(), source.root.inside[0]->texts[0]);
            QToolTip::hideText();
        });
    });
}
