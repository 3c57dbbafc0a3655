/*
 * Checks a tree of five items in a window: their order, what selecting and deleting do, and
 * renaming by keyboard. The fixture builds the tree and keeps pointers to four of its items, which
 * the tests pass back to the window. Changes to the selection arrive as the command kSelected,
 * read with TakeCommands().
 */
#include "controls/lists/tree_view.h"

#include "tests/controls/controls_window.h"

using platform::Driver;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int kTree = 1, kSelected = 100;

class TreeViewTest : public ControlsTest {
protected:
    TreeViewTest() {
        window.build = [this] {
            window.CreateTreeView(kTree, {.editable = true}, {10, 10, 200, 200});
            window.SetControlCommandId(kTree, kSelected, LControlEvent::SelectionChange);
            // The items are added out of order on purpose. They are shown sorted, with numbers
            // compared by value: "Море 9" comes before "Море 10", though plain text order would
            // reverse them.
            nature = window.AddTreeItem(kTree, nullptr, "Природа");
            town = window.AddTreeItem(kTree, nullptr, "Город");
            sea = window.AddTreeItem(kTree, nature, "Море 10");
            window.AddTreeItem(kTree, nature, "Море 9");
            wave = window.AddTreeItem(kTree, sea, "Волна");
        };
    }
    // Lists the rows that are visible now, so items inside closed branches are missing. The cast
    // relies on the rows of this tree being LListItem objects.
    std::vector<std::string> Shown() {
        std::vector<std::string> names;
        LTreeView& tree = *window.GetTreeView(kTree);
        for (int i = 0; i < tree.rowCount(); ++i) names.push_back(static_cast<const LListItem*>(tree.rowAt(i))->Text());
        return names;
    }

    LListItem *nature = nullptr, *town = nullptr, *sea = nullptr, *wave = nullptr;
};

}  // namespace

TEST_F(TreeViewTest, SelectingOpensTheWay) {
    Drive([this](Driver& user) {
        EXPECT_THAT(Shown(), ElementsAre("Город", "Природа"));
        // The count includes closed branches: five items, though two rows are shown.
        EXPECT_EQ(window.GetTreeItemCount(kTree), 5);
        // Both ancestors of the item must open for its row to appear. Selecting from the program
        // sends the command just as a click would.
        user.onMain([&] { window.SelectTreeItem(kTree, wave); });
        EXPECT_THAT(Shown(), ElementsAre("Город", "Природа", "Море 9", "Море 10", "Волна"));
        EXPECT_EQ(window.GetSelectedTreeItem(kTree), wave);
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kSelected)) << "dialogs fill their lists by it";

        // The selected item goes along with its parent, so the selection becomes null and that is
        // reported too. Neither pointer may be used after this.
        user.onMain([&] { EXPECT_TRUE(window.DeleteTreeItem(kTree, sea)); });
        EXPECT_THAT(Shown(), ElementsAre("Город", "Природа", "Море 9"));
        EXPECT_EQ(window.GetSelectedTreeItem(kTree), nullptr);
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kSelected));
        EXPECT_FALSE(window.DeleteTreeItem(kTree, nullptr));
        EXPECT_EQ(window.AddListViewRow(kTree, {"а"}), -1) << "it is no list";
    });
}

TEST_F(TreeViewTest, ItemsAreRenamedInPlace) {
    std::string name;
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.GetTreeView(kTree)->onEdited = [&](LListItem& item) { name = item.Text(); };
            window.SelectTreeItem(kTree, town);
            // The keys below go to the control with the focus, and F2 edits its selected item. The
            // line break at the end of the typed text finishes the editing.
            window.SetDefaultControl(kTree);
        });
        user.key("F2");
        user.type("Деревня\n");
    });
    EXPECT_EQ(name, "Деревня");
}
