/*
 * Tests a combo box as a text field and as a list, with keys and mouse. Combo logs when its list
 * opens and closes, when a row is picked and when editing ends, so the tests can check the order
 * of these. The fixture puts one such box with five rows into a window. drive() empties the log
 * before it runs a script, so what happened during the setup doesn't count.
 */
#include <gmock/gmock.h>

#include "platform/textcontrols.h"
#include "tests/platform/recorder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

struct Combo : ComboBox {
    explicit Combo(Log& log) : ComboBox({10, 10, 200, 27}), log(log) { tag = 1; }

    void willOpen() override { log.push_back("opens"); }
    void willClose() override { log.push_back("closes"); }
    void rowPicked() override { log.push_back("picked " + text() + " " + std::to_string(row())); }
    // Notes whether the list is still open, because it has to close before the editing ends.
    void editEnded(EditEnd) override { log.push_back(listOpen() ? "ended while open" : "ended"); }

    Log& log;
};

// The box is 200 wide, and x = 181 is on its arrow.
const Target kText{.tag = 1}, kArrow{.tag = 1, .at = Point{181, 12}};

class ComboBoxes : public testing::Test {
protected:
    App app{"test"};
    Log log;
    const Ref<TestWindow> window = makeRef<TestWindow>();
    const Ref<Combo> combo = makeRef<Combo>(log);

    void SetUp() override {
        // The separator counts as a row but can't be picked: "Times" is row 3 and "Ёлочка" is row
        // 4.
        combo->setRows({"Arial", "Arial Black", ComboBox::kSeparator, "Times", "Ёлочка"});
        window->content()->insert(combo);
        window->show();
    }
    void drive(const std::function<void(Driver&)>& script) {
        log.clear();
        EXPECT_EQ(runDriven(script), 0);
    }
};

}  // namespace

TEST_F(ComboBoxes, TheArrowOpensTheListAndARowIsPicked) {
    drive([&](Driver& user) {
        user.click(kText);
        EXPECT_FALSE(combo->listOpen());
        user.click(kArrow);
        EXPECT_TRUE(combo->listOpen());
        user.pick("Times");
        user.click(kArrow);
        user.click(kArrow);  // closes it again
        EXPECT_FALSE(combo->listOpen());
    });
    EXPECT_THAT(log, ElementsAre("opens", "closes", "picked Times 3", "opens", "closes"));
    // Picking a row is an edit like typing, so it can be undone.
    combo->undo();
    EXPECT_EQ(combo->text(), "");
}

TEST_F(ComboBoxes, OnePressMayGoFromTheArrowToARow) {
    drive([](Driver& user) {
        user.press(kArrow);
        // Below the box, which is 27 high, and on the second row of the open list.
        user.moveTo({.tag = 1, .at = Point{50, 65}});
        user.releaseButton();
    });
    EXPECT_THAT(log, ElementsAre("opens", "closes", "picked Arial Black 1"));
}

TEST_F(ComboBoxes, KeysWalkThroughTheListPastItsLines) {
    combo->setRow(1);
    drive([&](Driver& user) {
        user.click(kText);
        // Below row 1 there are just rows 3 and 4, as 2 is the separator. Four times Down is more
        // than enough to reach row 4, where the walk stops, and Up then leads to row 3.
        for (const char* key : {"Down", "Down", "Down", "Down", "Up", "Return"}) user.key(key);
        EXPECT_EQ(combo->text(), "Times");
        user.key("Down");
        // Closes the list without picking, so "picked" is missing from the log here.
        user.key("Escape");
        user.key("Down");
        user.key("PageDown");
        user.key("Return");
    });
    EXPECT_THAT(
        log, ElementsAre("opens", "closes", "picked Times 3", "opens", "closes", "opens", "closes", "picked Ёлочка 4"));
}

TEST_F(ComboBoxes, TypedTextIsCompletedAndCanBeTypedOn) {
    drive([&](Driver& user) {
        user.click(kText);
        user.type("ёл");
        EXPECT_EQ(combo->text(), "Ёлочка");
        // The completed part is selected, so that the next letter replaces it: 4 letters from
        // position 2. Positions count letters, not bytes, of which these letters have two each in
        // UTF-8.
        EXPECT_EQ(combo->selection(), (Range{2, 4}));
        EXPECT_EQ(combo->row(), 4);

        user.key("Backspace");
        EXPECT_EQ(combo->text(), "Ёл") << "what is deleted stays deleted";
        user.type("ь");
        EXPECT_EQ(combo->text(), "Ёль");
        // No row begins with "Ёль", so no row is current.
        EXPECT_EQ(combo->row(), -1);

        user.key("Ctrl+A");
        user.type("arial");
        EXPECT_EQ(combo->text(), "Arial") << "a whole row, not the beginning of a longer one";

        user.click(kArrow);
        user.type(" b");
        EXPECT_EQ(combo->text(), "Arial Black") << "also while the list is open";
        EXPECT_TRUE(combo->listOpen());
    });
}

TEST_F(ComboBoxes, TheListGoesWithTheFocusAndWithItsField) {
    drive([&](Driver& user) {
        user.click(kArrow);
        user.onMain([&] { window->setFocus(nullptr); });
        user.click(kArrow);
        // Removing the box has to close its list and end its editing, just as losing the focus
        // does.
        user.onMain([&] { combo->remove(); });
    });
    EXPECT_THAT(log, ElementsAre("opens", "closes", "ended", "opens", "closes", "ended"));
}

TEST_F(ComboBoxes, RowsMayComeWhenTheListOpens) {
    struct Late : ComboBox {
        using ComboBox::ComboBox;
        // The rows set here have to appear in the list that is about to open.
        void willOpen() override { setRows({"поздно"}); }
    };
    const auto late = makeRef<Late>(Rect{10, 50, 100, 27});
    late->tag = 2;
    window->content()->insert(late);
    drive([&](Driver& user) {
        user.click({.tag = 2, .at = Point{90, 10}});
        user.pick("поздно");
    });
    EXPECT_EQ(late->row(), 0);
}
