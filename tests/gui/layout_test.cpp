/*
 * Checks how layout tables divide an area among their cells, and how they change form as the width
 * shrinks. A test adds items to a table, places the table in a rectangle and compares where each
 * item landed; items that merely record their place stand in for controls. Tables built at random
 * check the general rules, that nothing overlaps or leaves the area, where the other tests work
 * out exact numbers. The tests of dialog buttons and control items use a real window, whose
 * controls the layout moves by id.
 */
#include <random>

#include <gtest/gtest.h>

#include "gui/commands.h"
#include "gui/layout/layout_items.h"
#include "gui/units.h"
#include "gui/windows/window.h"
#include "platform/loop.h"

using platform::Rect;

namespace platform {
// It stands in the namespace of Rect because GoogleTest finds PrintTo by argument-dependent
// lookup. A failed comparison then shows the four numbers.
void PrintTo(const Rect& r, std::ostream* to) { *to << r.x << ' ' << r.y << ' ' << r.w << ' ' << r.h; }
}  // namespace platform

namespace {

// Records where it was placed.
struct Piece : LGUILayoutItem {
    Piece(int pieceId, const LLayoutSize& itemSize) : LGUILayoutItem(itemSize), id(pieceId) {}
    void Place(Rect area) override { place = area; }
    void Show(bool show) override { shown = show; }
    bool IsShown() const override { return shown; }
    // Answers only to its own id, so that a search through a table can end in null.
    LGUILayoutItem* FindItem(int controlId) override { return controlId == id ? this : nullptr; }

    const int id;
    // Stays equal to Rect() until the piece is placed, which lets a test tell that it was passed
    // over.
    Rect place;
    bool shown = true;
};

// The table owns the piece, so the reference is good only while the table lives. Pieces that no
// test looks up share the id 0.
Piece& Add(LGUILayoutTable& table, const LLayoutSize& size, int id = 0) {
    return table.Add(std::make_unique<Piece>(id, size));
}

// The zero weights must be spelled out: an item that leaves them at their defaults stretches to
// fill its cell, as the first case of PlaceInACellThatIsTooLarge shows.
constexpr LLayoutSize Fixed(double width, double height = 10) { return {width, height, 0, 0}; }
constexpr LLayoutSize Growing(double width, double height = 10) { return {width, height, 100, 100}; }

}  // namespace

TEST(LayoutTest, WhatIsLeftGoesByWeight) {
    LGUILayoutTable table;
    Piece& grows = Add(table, Growing(50));
    Piece& stays = Add(table, Fixed(30));
    // The items need 50 + 30 of the 120 points. The 40 left over go to the only column with a
    // weight, which becomes 90 wide and pushes the other to 5 + 90 = 95.
    table.Place({5, 7, 120, 10});
    EXPECT_EQ(grows.place, (Rect{5, 7, 90, 10}));
    EXPECT_EQ(stays.place, (Rect{95, 7, 30, 10}));

    // Thirds of 100 points have no gaps or overlaps, and begin at whole points.
    LGUILayoutTable thirds;
    Piece* pieces[] = {&Add(thirds, Growing(0)), &Add(thirds, Growing(0)), &Add(thirds, Growing(0))};
    // The edges would be at 33.3 and 66.7. They are rounded down to 33 and 66, and each width is
    // the distance between two edges, so the last piece gets 34.
    thirds.Place({0, 0, 100, 10});
    EXPECT_EQ(pieces[0]->place, (Rect{0, 0, 33, 10}));
    EXPECT_EQ(pieces[1]->place, (Rect{33, 0, 33, 10}));
    EXPECT_EQ(pieces[2]->place, (Rect{66, 0, 34, 10}));
}

TEST(LayoutTest, SpansOnlyAddWhatTheyLack) {
    LGUILayoutTable table;
    Piece& first = Add(table, Fixed(20));
    Piece& second = Add(table, Fixed(30));
    table.NewRow();
    Piece& wide = Add(table, {.width = 80, .height = 10, .horizontalWeight = 0, .verticalWeight = 0, .columnSpan = 2});
    // The columns are 20 and 30 wide and the spanning item needs 80. The missing 30 goes to the
    // second column, which then runs from 20 to 80; its item of 30 sits at 20 + (60 - 30) / 2 =
    // 35.
    table.Place({0, 0, 80, 20});
    EXPECT_EQ(first.place, (Rect{0, 0, 20, 10}));
    EXPECT_EQ(second.place, (Rect{35, 0, 30, 10})) << "in the middle of its wider column";
    EXPECT_EQ(wide.place, (Rect{0, 10, 80, 10}));
}

TEST(LayoutTest, PlaceInACellThatIsTooLarge) {
    using Size = LLayoutSize;
    // The cell is 100 by 50. Without a maximum the item fills it. With a maximum of 40 by 20 it is
    // centred at (100 - 40) / 2 = 30 and (50 - 20) / 2 = 15, unless an alignment moves it to an
    // edge. With no horizontal weight it keeps its width of 20, and End puts it at 80, while its
    // height still fills the cell.
    const struct {
        LLayoutSize size;
        Rect place;
    } cases[] = {
        {{.width = 20, .height = 10}, {0, 0, 100, 50}},
        {{.width = 20, .height = 10, .maximumWidth = 40, .maximumHeight = 20}, {30, 15, 40, 20}},
        {{.width = 20,
          .height = 10,
          .horizontalAlign = Size::Start,
          .verticalAlign = Size::End,
          .maximumWidth = 40,
          .maximumHeight = 20},
         {0, 30, 40, 20}},
        {{.width = 20, .height = 10, .horizontalWeight = 0, .horizontalAlign = Size::End}, {80, 0, 20, 50}},
    };
    for (const auto& c : cases) {
        LGUILayoutTable table;
        Piece& piece = Add(table, c.size);
        table.NewRow();
        Add(table, Fixed(100, 0));  // makes the column as wide as the table
        table.Place({0, 0, 100, 50});
        EXPECT_EQ(piece.place, c.place);
    }
}

TEST(LayoutTest, WhatIsHiddenTakesNoRoom) {
    LGUILayoutTable table;
    Add(table, Fixed(20), 1);
    Piece& second = Add(table, Fixed(30), 2);
    table.FindItem(1)->visible = false;
    // The sizes are worked out anew here, after the change of visibility: the hidden 20 no longer
    // counts, which leaves 30.
    table.Measure(kFullLayout);
    EXPECT_EQ(table.size.width, 30);
    table.Place({0, 0, 30, 10});
    EXPECT_EQ(second.place.x, 0);
    EXPECT_EQ(table.FindItem(3), nullptr);
}

TEST(LayoutTest, LevelsOfWidths) {
    // Each level begins at its lower bound: 30.9 cells still give 0.3, and 31 give 0.6. Below the
    // first bound and above the last one the level stays the same.
    const struct {
        double cells, level;
    } cases[] = {{0, 0.3}, {30.9, 0.3}, {31, 0.6}, {61, 1}, {101, 1.25}, {126, 1.5}, {500, 1.5}};
    for (const auto& c : cases) EXPECT_EQ(GetLayoutLevel(c.cells * kCellWidth), c.level) << c.cells;
}

// As the width shrinks, first columns are hidden, then items are stacked, until the table fits.
TEST(LayoutTest, StepsDownUntilItFits) {
    LGUILayoutTable table;
    Piece& name = Add(table, Fixed(300));
    Piece& value = Add(table, Fixed(300));
    Piece& hint = Add(table, Fixed(300));
    table.HideColumnBelow(2, 0.6);
    table.StackFrom(0.3);

    // All three items need 900. At 700 the hint's column goes, which leaves 600. At 400 that is
    // still too much, so the other two are stacked and need 300. At 100 nothing more can be given
    // up: the item is squeezed to 100, though the table still reports a need of 300.
    const struct {
        double width;
        Rect value;
        bool hintShows;
        double needed;
    } cases[] = {{1000, {300, 0, 300, 10}, true, 900},
                 {700, {300, 0, 300, 10}, false, 600},
                 {400, {0, 10, 300, 10}, false, 300},
                 {100, {0, 10, 100, 10}, false, 300}};
    for (const auto& c : cases) {
        table.Place({0, 0, c.width, 20});
        if (c.width == 400) value.place.x -= 50;  // stacked items are centred
        EXPECT_EQ(value.place, c.value) << c.width;
        EXPECT_EQ(hint.shown, c.hintShows) << c.width;
        EXPECT_EQ(table.size.width, c.needed) << c.width;
        EXPECT_TRUE(name.shown);
    }
}

TEST(LayoutTest, OneOfTwoForms) {
    LGUILayoutTable table;
    auto wide = std::make_unique<LGUILayoutHBox>();
    auto narrow = std::make_unique<LGUILayoutVBox>();
    Add(*wide, Growing(200));
    Piece& second = Add(*wide, Growing(200));
    Add(*narrow, Growing(100));
    Piece& below = Add(*narrow, Growing(100));
    table.Add(std::make_unique<LGUILayoutLevelChoice>(0.6, std::move(wide), std::move(narrow)));
    // Each item of the wide form gets its 200 and half of the 200 left over, so the second begins
    // at 300. In the 300 points of the next call the stacked form is used, and its second item
    // begins below the first, at 10.
    table.Place({0, 0, 600, 20});
    EXPECT_EQ(second.place, (Rect{300, 0, 300, 20}));
    table.Place({0, 0, 300, 20});
    EXPECT_EQ(below.place, (Rect{0, 10, 300, 10}));

    LGUILayoutTable pairs;
    auto first = std::make_unique<Piece>(0, Growing(100)), kept = std::make_unique<Piece>(0, Growing(100));
    // Taken before the pointers are moved into the pair, which leaves both of them null.
    const Piece &goes = *first, &stays = *kept;
    pairs.Add(std::make_unique<LGUILayoutCollapsingPair>(0.6, std::move(first), std::move(kept), true));
    pairs.Place({0, 0, 600, 10});
    EXPECT_TRUE(goes.shown);
    // Both pieces would fit, as they need 200 of the 300 points. The first goes because of the
    // level of the width, not for lack of room.
    pairs.Place({0, 0, 300, 10});
    EXPECT_FALSE(goes.shown);
    EXPECT_TRUE(stays.shown);
}

namespace {

// A table of random items. Some span several cells or are tables themselves. With levels, inner tables choose
// simpler forms in narrow places.
class RandomTable {
public:
    // The seed decides the items, so a failure, which prints its seed, can be repeated.
    explicit RandomTable(unsigned seed, bool hasLevels = false) : random_(seed), hasLevels_(hasLevels) {
        Fill(table, 2);
    }

    LGUILayoutTable table;
    std::vector<const Piece*> pieces;

private:
    // The bound is included: Upto(4) gives 0 to 4, so Upto(4) == 0 holds about once in five times.
    int Upto(int most) { return static_cast<int>(random_() % static_cast<unsigned>(most + 1)); }
    double RandomLevel() { return GetLayoutLevel(Upto(150) * kCellWidth); }

    // Fills a grid of at most 5 by 5 cells from left to right and from the top down. The depth
    // falls by one with each inner table and stops the recursion at 0.
    void Fill(LGUILayoutTable& into, int depth) {
        const int columns = 1 + Upto(4), rows = 1 + Upto(4);
        // Marks the cells that an item already covers, including those it reaches in the next row.
        std::vector<bool> taken(static_cast<size_t>(columns * rows));
        const auto isFree = [&](int column, int row) { return !taken[static_cast<size_t>(row * columns + column)]; };
        for (int row = 0; row < rows; ++row) {
            into.NewRow();
            for (int column = 0; column < columns;) {
                if (!isFree(column, row)) {
                    // A cell covered from the row above still needs an entry of its own, or the
                    // items after it would land a column too far to the left. Cells covered within
                    // the same row get none, since the column moves on by the whole span.
                    into.AddSpacer({});
                    ++column;
                    continue;
                }
                LLayoutSize size{static_cast<double>(Upto(60)), static_cast<double>(Upto(30)), Upto(2) * 50,
                                 Upto(2) * 50};
                size.horizontalAlign = static_cast<LLayoutSize::Align>(Upto(2));
                size.verticalAlign = static_cast<LLayoutSize::Align>(Upto(2));
                while (Upto(3) == 0 && column + size.columnSpan < columns && isFree(column + size.columnSpan, row)) {
                    ++size.columnSpan;
                }
                // The cells below are still free: no item spans more than two rows, so only items
                // of this row can have reached down, and those lie further left.
                if (Upto(3) == 0 && row + 1 < rows) size.rowSpan = 2;
                for (int r = 0; r < size.rowSpan; ++r) {
                    for (int c = 0; c < size.columnSpan; ++c) {
                        taken[static_cast<size_t>((row + r) * columns + column + c)] = true;
                    }
                }
                column += size.columnSpan;
                if (depth > 0 && Upto(4) == 0) {
                    LGUILayoutTable& inner = into.AddTable(size);
                    inner.margins = {3, 2, 1, 4};
                    Fill(inner, depth - 1);
                    // Without levels the test stops at the flag and draws no random number. With
                    // them the sequence shifts, so one seed builds different tables in the two
                    // modes.
                    if (hasLevels_ && Upto(1)) inner.StackFrom(RandomLevel());
                    if (hasLevels_ && Upto(1)) inner.HideColumnBelow(Upto(2), RandomLevel());
                } else {
                    // Pieces of inner tables are collected too, so the tests compare all of them
                    // with each other, at whatever depth they lie.
                    pieces.push_back(&Add(into, size));
                }
            }
        }
    }

    std::mt19937 random_;
    const bool hasLevels_;
};

// The comparisons are strict, so neighbours that share an edge do not overlap: one that ends at 33
// and one that begins there are fine. Empty rectangles overlap nothing.
bool Overlap(const Rect& a, const Rect& b) {
    return !a.empty() && !b.empty() && a.x < b.right() && b.x < a.right() && a.y < b.bottom() && b.y < a.bottom();
}

}  // namespace

TEST(LayoutTest, RandomTablesNeverOverlapNorLeaveTheirArea) {
    for (unsigned seed = 0; seed < 500; ++seed) {
        RandomTable random(seed);
        random.table.Measure(kFullLayout);
        // The area is never smaller than what the table measured, so each piece must get at least
        // its own size. Seed 0 leaves no room to spare, and the others add up to 69 by 49 points.
        const Rect area{10, 20, random.table.size.width + seed % 70, random.table.size.height + seed % 50};
        random.table.Place(area);
        for (size_t i = 0; i < random.pieces.size(); ++i) {
            const Piece& piece = *random.pieces[i];
            const Rect& r = piece.place;
            ASSERT_GE(r.x, area.x) << seed;
            ASSERT_GE(r.y, area.y) << seed;
            ASSERT_LE(r.right(), area.right()) << seed;
            ASSERT_LE(r.bottom(), area.bottom()) << seed;
            ASSERT_GE(r.w, piece.size.width) << seed;
            ASSERT_GE(r.h, piece.size.height) << seed;
            ASSERT_EQ(r.x, std::floor(r.x)) << seed;
            for (size_t j = 0; j < i; ++j) ASSERT_FALSE(Overlap(r, random.pieces[j]->place)) << seed;
        }
    }
}

TEST(LayoutTest, NeitherDoThoseThatChangeWithTheirWidth) {
    for (unsigned seed = 0; seed < 2000; ++seed) {
        RandomTable random(seed, true);
        random.table.Measure(kFullLayout);
        const double width = random.table.size.width + seed % 1000;
        // The width must be set before the height is read, because inner tables that stack or hide
        // columns at this width change the height that the table needs.
        random.table.SetWidth(width);
        const Rect area{10, 20, width, random.table.size.height};
        random.table.Place(area);
        for (size_t i = 0; i < random.pieces.size(); ++i) {
            const Rect& r = random.pieces[i]->place;
            // A piece in a hidden column may have no area, and then there is nothing to check.
            if (r.empty()) continue;
            ASSERT_LE(r.right(), area.right()) << seed;
            ASSERT_LE(r.bottom(), area.bottom()) << seed;
            for (size_t j = 0; j < i; ++j) ASSERT_FALSE(Overlap(r, random.pieces[j]->place)) << seed;
        }
    }
}

// The buttons keep their width at the right; if there is too little room, they share it.
TEST(LayoutTest, ButtonsOfADialog) {
    const platform::App app("test");
    LWindow window;
    window.CreateNativeWindow({800, 100}, platform::Window::Titled);
    // The controls are added under the ids of the commands, by which the rectangles are read back
    // below.
    for (const int id : {kCommandOK, kCommandCancel, kCommandHelp}) {
        window.AddControl(id, platform::makeRef<platform::View>());
    }
    LGUILayoutTable table(&window);
    table.AddDialogButtons({.help = true});
    table.Place({0, 0, 800, 60});
    const double right = 800 - kDialogMargin, y = kButtonRowMargin;
    EXPECT_EQ(window.GetControlRect(kCommandOK), (Rect{right - kButtonMinWidth, y, kButtonMinWidth, kButtonHeight}));
    EXPECT_EQ(window.GetControlRect(kCommandCancel).right(), right - kButtonMinWidth - kButtonGap);
    EXPECT_EQ(window.GetControlRect(kCommandHelp), (Rect{kDialogMargin, y, kButtonHeight, kButtonHeight}));

    table.Place({0, 0, 200, 60});
    const Rect ok = window.GetControlRect(kCommandOK), cancel = window.GetControlRect(kCommandCancel);
    EXPECT_EQ(ok.right(), 200 - kDialogMargin);
    // The widths may differ by a point, as edges fall on whole points when the buttons share a
    // width.
    EXPECT_NEAR(ok.w, cancel.w, 1);
    EXPECT_EQ(cancel.right() + kButtonGap, ok.x);
    window.DestroyWindow();
}

// The choice depends on the width of its cell, not on the table's.
TEST(LayoutTest, AChoiceGoesByItsOwnWidth) {
    LGUILayoutTable table;
    auto& choice = table.Add(std::make_unique<LGUILayoutLevelChoice>(0.6));
    Add(table, Growing(0));
    auto wide = std::make_unique<Piece>(1, Growing(100));
    const Piece& first = *wide;
    choice.SetWide(std::move(wide));
    // With only a wide form the choice places nothing, even at a width that would call for that
    // form.
    table.Place({0, 0, 1200, 20});
    EXPECT_EQ(first.place, Rect()) << "one form is missing";
    Piece& narrow = Add(choice.AddNarrowHBox(nullptr), Growing(20), 2);
    choice.SetWide(std::make_unique<Piece>(3, Growing(50)));
    // The choice needs 100 and its neighbour 0, so each gets half of the remaining 1100, and the
    // choice is 650 wide. At 800 it gets 100 + 350 = 450, which is narrow enough for the other
    // form.
    table.Place({0, 0, 1200, 20});
    EXPECT_EQ(first.place, (Rect{0, 0, 650, 20})) << "the first one stays";
    table.Place({0, 0, 800, 20});
    EXPECT_EQ(narrow.place, (Rect{0, 0, 450, 20})) << "in a wide window";
    choice.FindItem(1)->visible = false;
    // The full layout counts the wide form alone. With that hidden, the 20 of the narrow form do
    // not show in the width.
    table.Measure(kFullLayout);
    EXPECT_EQ(table.size.width, 0);
}

TEST(LayoutTest, ItemsOfControls) {
    const platform::App app("test");
    LWindow window;
    window.CreateNativeWindow({600, 400}, platform::Window::Titled);
    // The pair item below is given only kNumber, yet it hides kArrows as well. The two ids stand
    // next to each other here.
    enum { kLine = 1, kNumber, kArrows, kLabel, kValue };
    for (const int id : {kLine, kNumber, kArrows, kLabel, kValue}) {
        window.AddControl(id, platform::makeRef<platform::View>());
    }
    LGUILayoutVBox rows(&window);
    rows.Add(std::make_unique<LGUILayoutLineItem>(&window, kLine, Growing(100, 50)));
    rows.Add(std::make_unique<LGUILayoutControlPairItem>(&window, kNumber, Growing(100, 50)));
    rows.AddHBox().AddLayoutControlPair({kLabel, Fixed(50)}, {kValue, Growing(50)}, {.down = true});
    rows.Place({0, 0, 600, 400});
    // Both items ask for a height of 50, but their controls get the height that belongs to their
    // kind.
    EXPECT_EQ(window.GetControlRect(kLine).h, kButtonHeight);
    EXPECT_EQ(window.GetControlRect(kNumber).h, UnitY(1.29));
    EXPECT_EQ(window.GetControlRect(kValue).x, 50 + UnitX(1.25));
    rows.FindItem(kNumber)->Show(false);
    EXPECT_TRUE(window.FindControl(kNumber)->hidden() && window.FindControl(kArrows)->hidden());

    // A copy places the same controls.
    const std::unique_ptr<LGUILayoutItem> copy = rows.Clone();
    std::vector<int> ids;
    copy->CollectIds(ids);
    // The copy lists kNumber but not the second control of its pair.
    EXPECT_EQ(ids, (std::vector<int>{kLine, kNumber, kLabel, kValue}));
    std::vector<LGUILayoutItem*> found;
    copy->CollectItems(kLabel, found);
    ASSERT_EQ(found.size(), 1U);
    EXPECT_NE(found[0], rows.FindItem(kLabel));
    copy->Place({0, 0, 300, 400});
    EXPECT_EQ(window.GetControlRect(kLine).w, 300);
}

TEST(LayoutTest, AlignedItemsKeepTheirSize) {
    auto piece = std::make_unique<Piece>(1, LLayoutSize{.width = 40,
                                                        .height = 10,
                                                        .horizontalWeight = 0,
                                                        .verticalWeight = 0,
                                                        .horizontalAlign = LLayoutSize::End});
    const Piece& inner = *piece;
    LGUILayoutTable table;
    table.Add(std::make_unique<LGUILayoutAlignItem>(std::move(piece)));
    // The piece has no weight and stays 40 by 10. End puts it at 100 - 40 = 60, and by default it
    // is centred vertically, at (50 - 10) / 2 = 20.
    table.Place({0, 0, 100, 50});
    EXPECT_EQ(inner.place, (Rect{60, 20, 40, 10}));
}
