// Pull-down lists and combo boxes.
#include <random>

#include "controls/lists/combo_box.h"
#include "controls/lists/pull_down_list.h"
#include "gui/paint/picture_ids.h"
#include "tests/controls/controls_window.h"

using platform::Driver;
using platform::Point;
using testing::ElementsAre;

namespace {

constexpr int kList = 1, kCombo = 2, kOther = 3;
constexpr int kSteps = 2000;

using Texts = std::vector<std::string>;

// Asks the caller for each text, so the list type needs nothing but GetCount.
template <class List>
Texts TextsOf(const List& list, const std::function<std::string(int)>& text) {
    Texts texts;
    for (int i = 0; i < list.GetCount(); ++i) texts.push_back(text(i));
    return texts;
}

// Stores how to build the controls; they come into being when a test drives the window. A test
// that makes its own list can do without them.
class ListsTest : public ControlsTest {
protected:
    ListsTest() {
        window.build = [this] {
            window.CreatePullDownList(kList, {10, 10, 150, 24});
            window.CreateComboBox(kCombo, {10, 50, 150, 24});
            window.CreateUpDownInput(kOther, {}, {10, 90, 150, 24});
        };
    }
};

}  // namespace

// Compares with a plain vector. Titles repeat, and separators are anywhere.
TEST_F(ListsTest, PullDownListUnderRandomEdits) {
    const auto list = platform::makeRef<LPullDownList>();
    Texts expected;
    int chosen = -1;
    // A fixed seed gives the same edits on every run, so a failing step can be repeated.
    std::mt19937 random(1);
    for (int step = 0; step < kSteps; ++step) {
        const int count = static_cast<int>(expected.size());
        // An empty list gives 0, which avoids a division by zero; the cases below must then cope
        // with an index that has no item.
        const int at = count ? static_cast<int>(random() % static_cast<unsigned>(count)) : 0;
        const std::string title = std::to_string(random() % 5);
        switch (random() % 5) {
            case 0:
                // The returned index counts items alone. Separators added before don't shift it.
                EXPECT_EQ(list->AddItem(title), count);
                expected.push_back(title);
                break;
            case 1:
                EXPECT_EQ(list->InsertItem(at, title), at);
                expected.insert(expected.begin() + at, title);
                // An item inserted at or before the chosen one pushes it down: with 2 chosen,
                // inserting at 2 makes it 3. With nothing chosen, -1 is below every index and
                // stays.
                if (chosen >= at) ++chosen;
                break;
            case 2:
                if (!count) break;
                list->DeleteItem(at);
                expected.erase(expected.begin() + at);
                // Deleting the chosen item chooses the one before it, or the new first one: 3
                // becomes 2, and 0 stays 0. Only an emptied list ends up with -1.
                if (chosen == at) {
                    chosen = expected.empty() ? -1 : std::max(0, at - 1);
                } else if (chosen > at) {
                    --chosen;
                }
                break;
            // The expected texts stay as they are, because a separator must change neither the
            // indexes nor the selection.
            case 3: list->AddSeparator(); break;
            case 4:
                list->Select(at);
                // Selecting index 0 in an empty list has to leave nothing chosen.
                chosen = count ? at : -1;
                break;
        }
        // Stops at the first difference, since every later step builds on the same state.
        ASSERT_EQ(TextsOf(*list, [&](int i) { return list->GetItem(i)->title; }), expected);
        ASSERT_EQ(list->GetSelection(), chosen);
    }
}

TEST_F(ListsTest, ComboBoxHoldsEveryTextOnce) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            EXPECT_EQ(window.AddComboItem(kCombo, "10", 7), 0);
            EXPECT_EQ(window.AddComboItem(kCombo, "20"), 1);
            // The text is already there, so its index comes back, nothing is added and the data
            // stays 7 rather than 8.
            EXPECT_EQ(window.AddComboItem(kCombo, "10", 8), 0);
            EXPECT_EQ(window.GetComboItemData(kCombo, 0), 7);
            window.FindControl<LComboBox>(kCombo)->AddSeparator();
            EXPECT_EQ(window.AddComboItem(kCombo, "40"), 2) << "the separator doesn't count";
            EXPECT_EQ(window.InsertComboItem(kCombo, 0, "5"), 0);
            EXPECT_EQ(window.GetEditText(kCombo), "5") << "nothing was chosen before";
            // The items are now 5, 10, 20 and 40, so index 3 is "40", with the separator left out
            // of the count.
            window.SetComboSelection(kCombo, 3);
        });
        EXPECT_EQ(window.GetEditNumber(kCombo), 40);
        EXPECT_EQ(window.GetComboSelection(kCombo), 3);

        user.click({.tag = kCombo, .at = Point{20, 12}});
        user.key("Ctrl+A");
        user.type("30");
        // Leaving the field adds the typed text as a new item at the end and selects it.
        user.key("Tab");
        EXPECT_EQ(window.FindComboItem(kCombo, "30"), 4);
        EXPECT_EQ(window.GetComboSelection(kCombo), 4);
        // Unlike a pull-down list, the combo box chooses no neighbour for a deleted item. The
        // selection becomes -1 while the text stays in the field.
        user.onMain([&] { window.DeleteComboItem(kCombo, 4); });
        EXPECT_EQ(window.GetComboItemCount(kCombo), 4);
        EXPECT_EQ(window.GetComboSelection(kCombo), -1);
        EXPECT_EQ(window.GetEditText(kCombo), "30");
    });
}

TEST_F(ListsTest, NumericComboBox) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.SetComboNumeric(kCombo);
            // The program may set text that a user couldn't type. The number is read from the
            // digits in front, so 12 is found with or without the rest of the unit.
            window.SetControlText(kCombo, "12 кбит/с");
        });
        user.click({.tag = kCombo, .at = Point{20, 12}});
        user.key("End");
        user.type("x");
        EXPECT_EQ(window.GetEditText(kCombo), "12 кбит/с");
        user.key("Backspace");
        EXPECT_EQ(window.GetEditText(kCombo), "12 кбит/") << "what makes it shorter is always welcome";
        EXPECT_EQ(window.GetEditNumber(kCombo), 12);
    });
}

// The limits of other fields hold here, too.
TEST_F(ListsTest, ComboBoxesHaveLimits) {
    Drive([&](Driver& user) {
        user.onMain([&] { window.SetMaxTextLength(kCombo, 3); });
        user.click({.tag = kCombo, .at = Point{20, 12}});
        user.type("abcdef");
        EXPECT_EQ(window.GetEditText(kCombo), "abc");
        user.onMain([&] {
            // Empties the field first, so that it is the filter, not the limit of three, that
            // refuses the next letter.
            window.SetControlText(kCombo, "");
            window.SetEditFilter(kCombo, [](const std::string&) { return false; });
        });
        user.type("z");
        EXPECT_EQ(window.GetEditText(kCombo), "");
    });
}

TEST_F(ListsTest, ItemsWithPicturesAndLines) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            EXPECT_EQ(window.AddComboItemWithImage(kCombo, "Новый", LPicture::NewProject, 0, 3), 0);
            // The same text with another picture is still the same item, so index 0 is returned
            // again.
            EXPECT_EQ(window.AddComboItemWithImage(kCombo, "Новый", LPicture::Play), 0);
            window.SetComboItemData(kCombo, 0, 5);
            EXPECT_EQ(window.GetComboItemData(kCombo, 0), 5);

            window.AddPullDownItems(kList, {"Один", "Два"});
            // The separator goes behind the item with this index. Item 7 doesn't exist, so the
            // second call adds nothing and three entries remain.
            window.InsertPullDownSeparator(kList, 0);
            window.InsertPullDownSeparator(kList, 7);
            // A reference, not a copy: the size is read again after the separators have been
            // removed.
            const auto& items = window.FindControl<LPullDownList>(kList)->menu->items;
            ASSERT_EQ(items.size(), 3U);
            EXPECT_TRUE(items[1]->isSeparator());
            // Item indexes skip separators: "Два" is item 1, though it is the third entry in the
            // menu.
            EXPECT_EQ(window.GetPullDownItemText(kList, 1), "Два");
            window.ClearPullDownSeparators(kList);
            EXPECT_EQ(items.size(), 2U);
        });
    });
}

TEST_F(ListsTest, ById) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.SetPullDownSelection(kList, 0);
            EXPECT_EQ(window.GetPullDownSelection(kList), -1) << "it is empty";
            window.AddPullDownItems(kList, {"25 кадров", "30 кадров"});
            EXPECT_EQ(window.AddPullDownListItem(kList, "60 кадров", 600), 2);
            window.SelectPullDownText(kList, "30 кадров");
            EXPECT_EQ(window.GetPullDownNumber(kList), 30);
            window.SelectPullDownText(kList, "другое");
            // A text that isn't in the list selects the first item instead of keeping "30 кадров".
            EXPECT_EQ(window.GetPullDownText(kList), "25 кадров");
            EXPECT_EQ(window.FindPullDownItemByData(kList, 600), 2);
            EXPECT_EQ(window.GetPullDownItemData(kList, 5), 0) << "no such item";

            // The id belongs to a combo box. The pull-down calls must bear that, just as they bear
            // an id that no control has, and answer with -1 or an empty text.
            window.SetPullDownSelection(kCombo, 1);
            EXPECT_EQ(window.GetPullDownItemCount(kCombo), -1) << "another kind of control";
            EXPECT_EQ(window.GetPullDownText(99), "");
        });
    });
}

TEST_F(ListsTest, FontsInTheirOwnLetters) {
    Drive([&](Driver& user) {
        user.onMain([&] { window.FillFontFamilyList(kList); });
        const auto* const list = window.FindControl<LPullDownList>(kList);
        // The checks below read item 1, so a shorter list ends the test here.
        ASSERT_GT(list->GetCount(), 1);
        EXPECT_EQ(list->GetItem(1)->family, list->GetItem(1)->title);
        // Neighbours may compare as equal, but the first must not sort behind the second.
        EXPECT_LE(platform::collate(list->GetItem(0)->title, list->GetItem(1)->title, false, true), 0);
    });
}
