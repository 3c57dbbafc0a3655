/*
 * Checks the geometry of the toolbar without a window: LayOutToolBar() turns contents and a width
 * into rectangles, and an empty rectangle means that the part isn't shown. Describe() shortens
 * such a layout to a string, so whole rows can be compared at a glance. Two of the tests sweep
 * through widths one unit at a time, to catch rules that break at a single width.
 */
#include "controls/toolbar/toolbar_layout.h"

#include <gmock/gmock.h>

#include "corelib/text/format.h"

using Item = LToolBarContents::Item;
using platform::Rect;

namespace {

// The number is the width of the button, and the flag after it hides the item.
constexpr Item kButton{Item::Button, 70}, kHidden{Item::Button, 70, true}, kLine{Item::Separator}, kSpace{Item::Space};

// The row as text: B for a visible button,
// for a line, . for a hidden item, > for the button of the overflow menu.
std::string Describe(const std::vector<Item>& items, double width) {
    const LToolBarLayout layout = LayOutToolBar({.items = items}, width);
    std::string text;
    for (size_t i = 0; i < items.size(); ++i) {
        // Emptiness is tested first, so a space, which gets no area, also comes out as a dot:
        // button, line, space, line, button gives "B...B".
        text += layout.items[i].empty() ? '.' : items[i].kind == Item::Separator ? '|' : 'B';
    }
    return layout.menuButton.empty() ? text : text + '>';
}

}  // namespace

TEST(ToolBarLayout, LinesStandBetweenButtons) {
    // A line is shown when visible buttons stand on both sides of it. Of several in a row the
    // first stays, hidden items between them don't count, and a line next to a space goes. The
    // width of 1000 leaves room for all, so nothing is missing for lack of space.
    const struct {
        std::vector<Item> items;
        const char* shown;
    } cases[] = {
        {{kButton, kLine, kButton}, "B|B"},
        {{kLine, kButton, kLine, kLine, kButton, kLine}, ".B|.B."},
        {{kHidden, kLine, kButton, kLine, kHidden, kLine, kButton}, "..B|..B"},
        {{kButton, kLine, kSpace, kLine, kButton}, "B...B"},
        {{kLine, kHidden}, ".."},
        {{}, ""},
    };
    for (const auto& row : cases) EXPECT_EQ(Describe(row.items, 1000), row.shown);
}

// At any width, the visible items lie side by side within the row. The others are in the overflow menu, whose button
// is then visible.
TEST(ToolBarLayout, EveryButtonIsInTheRowOrInTheMenu) {
    const std::vector<std::vector<Item>> bars{
        {kButton, kButton, kLine, {Item::Button, 130}, kLine, kButton, kHidden, kButton},
        {kButton, kLine, kButton, kSpace, kButton, kLine, kButton},
    };
    for (const std::vector<Item>& items : bars) {
        for (double width = 0; width < 700; width += 1) {
            const LToolBarLayout layout = LayOutToolBar({.items = items}, width);
            double end = 0;
            bool isLeftOut = false;
            for (size_t i = 0; i < items.size(); ++i) {
                const Rect area = layout.items[i];
                // Lines and spaces may vanish without a trace; a button that isn't hidden has to
                // be reachable through the menu.
                isLeftOut |= area.empty() && items[i].kind == Item::Button && !items[i].hidden;
                if (area.empty()) continue;
                EXPECT_GE(area.x, end);
                end = area.right();
            }
            ASSERT_EQ(isLeftOut, !layout.menuButton.empty()) << width;
            ASSERT_LE(end, isLeftOut ? layout.menuButton.x : width) << width;
        }
    }
    EXPECT_EQ(Describe(bars[0], 170), "BB......>") << "no line before the menu";
    // Four buttons need 280, so one must go from a row of 260. It is the one just left of the
    // space, and the line before it goes too.
    EXPECT_EQ(Describe(bars[1], 260), "B...B|B>") << "the right end stays as long as it can";
}

TEST(ToolBarLayout, TabsGiveWayBeforeTheyOverlap) {
    // The visible titles add up to 60 + 40 + 90 + 75 = 265, more than the 150 where the sweep
    // starts, so both tight and roomy strips are covered.
    const LToolBarContents contents{.tabs = {{60}, {40}, {50, true}, {90}, {75}}, .shareIcons = 4};
    std::string icons;
    for (double width = 150; width <= 600; width += 1) {
        const LToolBarLayout layout = LayOutToolBar(contents, width);
        double end = 0;
        for (size_t i = 0; i < contents.tabs.size(); ++i) {
            const Rect tab = layout.tabs[i];
            ASSERT_EQ(tab.empty(), contents.tabs[i].hidden);
            if (tab.empty()) continue;
            ASSERT_GT(tab.x, end);
            end = tab.right();
        }
        ASSERT_LT(end, layout.help.x) << width;
        if (!layout.shareIcons.empty()) {
            ASSERT_LT(end, layout.shareIcons.back().x) << width;
        }
        const char state = layout.shareIcons.empty() ? '-' : '+';
        // Notes a state only when it changes. "-+" therefore means that the icons appear once as
        // the width grows and never flicker.
        if (icons.empty() || icons.back() != state) icons += state;
    }
    EXPECT_EQ(icons, "-+");
    EXPECT_GE(LayOutToolBar(contents, 600).tabs[1].w, 80) << "short titles have wide tabs";
}

// The space pushes the second button to the right, where it must still end before the help button.
// With no tab strip above, the row starts at y = 0.
TEST(ToolBarLayout, WithoutTabsHelpStandsBesideTheButtons) {
    const LToolBarLayout layout = LayOutToolBar({.hasTabStrip = false, .items = {kButton, kSpace, kButton}}, 300);
    EXPECT_EQ(layout.items[0].y, 0);
    EXPECT_LT(layout.items[2].right(), layout.help.x);
}
