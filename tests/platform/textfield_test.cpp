/*
 * Drives single-line text fields the way a user would and compares the callbacks they make, in
 * order, with a list. Field turns callbacks into log entries, and a test's script clicks, types
 * and presses keys through a Driver while the fixture's window is shown. An edit gives "began" at
 * its first change, "changed" with the new text at each accepted one and one of the words in kEnds
 * when it ends. Selections count UTF-16 units, whereas the text itself is UTF-8. Where no input is
 * needed, the field is called directly.
 */
#include <QClipboard>
#include <QGuiApplication>

#include <gmock/gmock.h>

#include "corelib/text/format.h"
#include "platform/clipboard.h"
#include "platform/textcontrols.h"
#include "tests/platform/recorder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

constexpr const char* kEnds[] = {"focus lost", "return", "tab", "back tab"};  // in the order of EditEnd

struct Field : TextField {
    Field(Log& log, Rect frame, int64_t id, bool password = false) : TextField(frame, password), log(log) { tag = id; }

    bool accepts(Change& change) override { return !filter || filter(change); }
    void editBegan() override { log.push_back("began"); }
    void changed() override { log.push_back("changed " + text()); }
    void refused(const std::string& error) override { log.push_back("refused: " + error); }
    void editEnded(EditEnd how) override {
        log.push_back(kEnds[static_cast<int>(how)]);
        // The handler runs last, so the end is already logged even if it closes the window.
        if (ended) ended();
    }
    bool mayPaste() override { return pastes; }

    Log& log;
    std::function<bool(Change&)> filter;
    std::function<void()> ended;
    bool pastes = true;
};

class TextFields : public testing::Test {
protected:
    App app{"test"};
    Log log;
    const Ref<TestWindow> window = makeRef<TestWindow>();
    // add() runs while the fixture is being built, so log and window must be declared above this
    // member.
    const Ref<Field> field = add(1, {10, 10, 200, 24});

    Ref<Field> add(int64_t tag, Rect frame, bool password = false) {
        auto made = makeRef<Field>(log, frame, tag, password);
        window->content()->insert(made);
        return made;
    }
    void SetUp() override { window->show(); }
    void drive(const std::function<void(Driver&)>& script) {
        // Drops what the preparation logged, so the expected lists hold just the script's entries.
        log.clear();
        EXPECT_EQ(runDriven(script), 0);
    }
};

// Accepts only digits.
bool digits(TextField::Change& change) {
    // The message is set in either case and matters just for a refusal. Empty text passes, as it
    // has no character that isn't a digit.
    change.error = "только цифры";
    return change.after.find_first_not_of("0123456789") == std::string::npos;
}

}  // namespace

TEST_F(TextFields, AnEditBeginsWithTheFirstChangeAndEndsOnceWhenTheFocusLeaves) {
    add(2, {10, 50, 200, 24});
    drive([](Driver& user) {
        user.click({.tag = 1});
        user.type("Да");
        // Tab leaves the first field after its change. Each Shift+Tab then leaves an unchanged
        // field, first the second one and then the first, so those ends have no "began" before
        // them.
        user.key("Tab");
        user.key("Shift+Tab");
        user.key("Shift+Tab");
    });
    EXPECT_THAT(log, ElementsAre("began", "changed Д", "changed Да", "tab", "back tab", "back tab"))
        << "it ends changed or not";
}

// The edit ends first, so that the command of the pressed button finds the new text.
TEST_F(TextFields, AnEditEndsBeforeThePressThatCausedItGoesOn) {
    const auto button = window->add(log, "button", {10, 50, 50, 20}, 2);
    button->focusable = true;
    drive([](Driver& user) {
        user.click({.tag = 1});
        user.type("5");
        user.click({.tag = 2});
    });
    EXPECT_THAT(log, ElementsAre("began", "changed 5", "button: enter", "focus lost", "button: focus", "button: down1",
                                 "button: up1"));
}

TEST_F(TextFields, NoEditEndsWhenTheWindowLosesTheKeyboard) {
    const auto other = makeRef<TestWindow>();
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.type("5");
        user.onMain([&] { other->show(); });
        // The desktop may hand the keyboard over later, so the script waits before it goes on.
        EXPECT_TRUE(user.waitFor([&] { return other->isKey(); }));
        user.onMain([&] { window->show(); });
        EXPECT_TRUE(user.waitFor([&] { return window->isKey(); }));
        user.type("6");
        user.onMain([&] { window->setFocus(nullptr); });
    });
    EXPECT_THAT(log, ElementsAre("began", "changed 5", "changed 56", "focus lost"));
}

TEST_F(TextFields, ReturnEndsTheEditAndSelectsTheText) {
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.type("Имя\n");
        // With the whole text selected, the 9 replaces it and starts another edit.
        EXPECT_EQ(field->selection(), (Range{0, 3}));
        EXPECT_EQ(window->focus(), field.get());
        user.type("9");
    });
    EXPECT_THAT(log, ElementsAre("began", "changed И", "changed Им", "changed Имя", "return", "began", "changed 9"));
}

TEST_F(TextFields, AHandlerMayCloseTheWindow) {
    field->ended = [&] { window->close(); };
    drive([](Driver& user) {
        user.click({.tag = 1});
        user.type("1\n");
    });
    EXPECT_EQ(log.back(), "return");
}

TEST_F(TextFields, RefusedTextLeavesTheOldOneAndItsUndoList) {
    field->filter = digits;
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.type("12");
        user.type("x");
        EXPECT_EQ(log.back(), "refused: только цифры");
        EXPECT_EQ(field->text(), "12");
        EXPECT_EQ(field->selection(), (Range{2, 0}));
        user.type("3");
        user.key("Backspace");
        log.clear();
        // Undo goes from 12 back to 123 and then to empty text, because the typed digits form one
        // step; the third undo has nothing left. Redo then gives 123 and 12, without a trace of
        // the x.
        for (const char* key : {"Ctrl+Z", "Ctrl+Z", "Ctrl+Z", "Ctrl+Shift+Z", "Ctrl+Shift+Z"}) user.key(key);
    });
    EXPECT_THAT(log, ElementsAre("changed 123", "changed ", "changed 123", "changed 12"));
}

TEST_F(TextFields, AcceptedTextMayBeCorrected) {
    field->filter = [](TextField::Change& change) {
        change.after = upper(change.after);
        // Erasing single bytes is right here, since "-" is ASCII and never part of a longer UTF-8
        // character.
        std::erase(change.after, '-');
        return true;
    };
    field->setText("АБ");
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.key("Home");
        user.key("Right");
        // The caret is at 1, behind А. The я moves it to 2, and the dash is typed and erased
        // again, which leaves text and caret as they were and so logs no change.
        user.type("я-");
    });
    EXPECT_EQ(field->text(), "АЯБ");
    EXPECT_EQ(field->selection(), (Range{2, 0})) << "the caret stays where it was typed";
    EXPECT_THAT(log, ElementsAre("began", "changed АЯБ")) << "nothing is left of the dash";
}

TEST_F(TextFields, PositionsCountUtf16UnitsAndNeverHalveACharacter) {
    field->setText("a😀b");
    window->setFocus(field.get());
    EXPECT_EQ(field->selection(), (Range{0, 4}));
    // The emoji takes units 1 and 2. A range that touches half of it grows to {1, 2}, and a caret
    // between the halves goes back to 1. Ranges are also cut to the text, 0 to 4: {-5, 3} keeps
    // its length but starts at 0, and {3, 99} shrinks to the b.
    for (const auto& [asked, got] : std::vector<std::pair<Range, Range>>{{{3, 1}, {3, 1}},
                                                                         {{1, 1}, {1, 2}},
                                                                         {{2, 1}, {1, 2}},
                                                                         {{2, 0}, {1, 0}},
                                                                         {{-5, 3}, {0, 3}},
                                                                         {{3, 99}, {3, 1}},
                                                                         {{99, 1}, {4, 0}}}) {
        field->select(asked);
        EXPECT_EQ(field->selection(), got) << asked.start << ", " << asked.length;
    }
    field->select({2, 1});
    field->replaceSelection("ё");
    EXPECT_EQ(field->text(), "aёb");
    field->undo();
    EXPECT_EQ(field->text(), "a😀b");
    EXPECT_EQ(field->selection(), (Range{1, 2}));
}

TEST_F(TextFields, PasteIsOneLineOfAnyLength) {
    std::string copied;
    // One step in a hundred adds a line break and the others a letter, which gives 100 breaks and
    // 9,900 letters. Each break becomes one space, so 10,000 units are pasted, and the break at
    // the end is dropped.
    for (int i = 0; i < 10'000; ++i) copied += i % 100 ? "я" : "\r\n";
    setClipboardText(copied + "\n");
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.key("Ctrl+V");
        EXPECT_EQ(field->selection(), (Range{10'000, 0}));
        EXPECT_EQ(field->text().substr(0, 5), " яя");
        user.key("Ctrl+Z");
        EXPECT_EQ(field->text(), "");

        field->pastes = false;
        user.key("Ctrl+V");
        user.key("Shift+Insert");
        EXPECT_EQ(field->text(), "");
    });
}

// On X desktops, the middle button pastes the text that is selected in any program.
TEST_F(TextFields, TheMiddleButtonPastesLikeTheMenu) {
    QClipboard& clipboard = *QGuiApplication::clipboard();
    const bool known = clipboard.supportsSelection();
    const auto secret = add(2, {10, 50, 200, 24}, true);
    secret->setText("тайна");
    drive([&](Driver& user) {
        user.onMain([&] {
            if (known) clipboard.setText("раз\nдва", QClipboard::Selection);
        });
        // A double click selects the password. If that reached the selection clipboard, the middle
        // click below would paste it instead of "раз два".
        user.click({.tag = 2}, 0, 0, 2);
        user.click({.tag = 1});
        user.click({.tag = 1}, 2);
        EXPECT_EQ(field->text(), known ? "раз два" : "") << "and no password has come between";
        user.key("Ctrl+Z");
        EXPECT_EQ(field->text(), "");
    });
}

TEST_F(TextFields, ADoubleClickSelectsAWordOrAWholeNumber) {
    drive([&](Driver& user) {
        // The click hits the first word, and the typed 7 replaces what it selected: sign, point
        // and comma belong to the number, but a space ends the word.
        for (const auto& [text, after] : {std::pair{"-18.50", "7"}, {"1,5", "7"}, {"один два", "7 два"}}) {
            user.onMain([&, text = text] { field->setText(text); });
            user.click({.tag = 1, .at = Point{12, 12}}, 0, 0, 2);
            user.type("7");
            EXPECT_EQ(field->text(), after);
        }
    });
}

TEST_F(TextFields, APasswordIsNeverCopied) {
    const auto secret = add(2, {10, 50, 200, 24}, true);
    setClipboardText("before");
    drive([&](Driver& user) {
        user.click({.tag = 2});
        user.type("тайна");
        user.key("Ctrl+A");
        user.key("Ctrl+C");
        user.key("Ctrl+X");
        EXPECT_EQ(user.tree({}).find("тайна"), std::string::npos);
    });
    EXPECT_EQ(secret->text(), "тайна");
    EXPECT_EQ(clipboardText(), "before");
}

TEST_F(TextFields, TheProgramsOwnChangesAreSilent) {
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.type("1");
        log.clear();
        // The three calls turn "1" into "100 %" and then into "20 %" without a single entry.
        user.onMain([&] {
            field->setText("100 %");
            field->select({0, 3});
            field->replaceSelection("20");
        });
        user.onMain([&] { field->setEnabled(false); });
        user.type("x");
        user.click({.tag = 1});
    });
    EXPECT_THAT(log, ElementsAre("focus lost")) << "a field that is switched off ends its edit first";
    EXPECT_EQ(field->text(), "20 %");
}
