// Message boxes, lists of choices, and questions for a text.
#include "dialogs/command_link_dialog.h"
#include "dialogs/jpeg_quality.h"
#include "dialogs/message_box.h"
#include "dialogs/text_input_dialog.h"
#include "gui/input/menu_lock.h"
#include "gui/windows/embedded_window.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;

namespace {

// The choices of a command link dialog are numbered from kFirstLink on, so the second one is 201.
constexpr int kFirstLink = 200, kCheck = 104, kField = 102;

using PromptsTest = DialogsTest;

}  // namespace

// A dangerous action is confirmed only by its own button, not by Return.
TEST_F(PromptsTest, ConfirmedByItsOwnButtonAlone) {
    const struct {
        const char* key;  // null: a click on the second button
        bool confirmed;
    } cases[] = {{"Return", false}, {"Escape", false}, {nullptr, true}};
    for (const auto& c : cases) {
        // Starts with the opposite of the expected answer, so a call that sets nothing fails the
        // test.
        bool confirmed = !c.confirmed;
        Drive([&] { confirmed = ConfirmBox(&owner, "Навсегда.", "Удалить?", "Удалить"); },
              [&](Driver& user) { c.key ? user.key(c.key) : user.click({.tag = 2}); });
        EXPECT_EQ(confirmed, c.confirmed);
    }
}

// An empty second button doesn't change the number of the third one. The menu is disabled until the box closes, and
// the box is centred on the window that contains the page.
TEST_F(PromptsTest, MessageBoxOverAPage) {
    const auto menu = platform::makeRef<platform::Menu>();
    menu->items.push_back(platform::makeRef<platform::MenuItem>());
    SetMainMenu(menu);
    LEmbeddedWindow page;
    // The empty button is left out, but "Показать" keeps the number 3.
    LMessageBox box{.message = "Готово", .buttons = {"OK", "", "Показать"}, .checkText = "Больше не показывать"};
    int answer = 0;
    Drive(
        [&] {
            page.CreateAndFit(owner);
            answer = box.DoModal(&page);
        },
        [&](Driver& user) {
            user.onMain([&] {
                // The box is attached to the window that contains the page.
                EXPECT_EQ(owner.GetNativeWindow()->children().size(), 1U);
                EXPECT_FALSE(menu->items[0]->enabled);
            });
            // The check box comes after the three buttons, so its number is 4, whether or not the
            // second button is shown.
            user.click({.tag = 4, .at = platform::Point{8, 10}});
            user.click({.tag = 3});
        });
    EXPECT_EQ(answer, 3);
    EXPECT_TRUE(box.checked);
    EXPECT_TRUE(menu->items[0]->enabled);
    // The main menu isn't part of the fixture, so it is taken away again for the tests that
    // follow.
    SetMainMenu(nullptr);
}

// A question comes with the minimised window to which it belongs.
TEST_F(PromptsTest, BringTheirWindowBack) {
    LEmbeddedWindow page;
    std::string text;
    const std::function<void()> questions[] = {[&] { LMessageBox{.message = "Готово"}.DoModal(&page); },
                                               [&] { RunTextInputDialog(&page, {.title = "Имя"}, text); }};
    for (const auto& ask : questions) {
        Drive(
            [&] {
                page.CreateAndFit(owner);
                owner.GetNativeWindow()->minimise(true);
                EXPECT_FALSE(owner.IsVisible());
                ask();
            },
            [&](Driver& user) {
                user.onMain([&] { EXPECT_TRUE(owner.IsVisible()); });
                user.key("Return");
            });
    }
}

TEST_F(PromptsTest, Choices) {
    // A default of 0 or 99 matches no choice, so Return takes the first one, 10. If mayCancel is
    // false, Escape is ignored, and Tab and Return still reach the second choice. With two
    // choices, a second Down stays on the last one instead of starting over, so the answer is 20.
    const struct {
        int defaultChoice;
        bool mayCancel;
        std::vector<const char*> keys;  // none: the second choice is clicked
        int answer;
    } cases[] = {
        {0, true, {"Return"}, 10},
        {20, true, {"Return"}, 20},
        {99, true, {"Return"}, 10},
        {0, true, {}, 20},
        {0, true, {"Escape"}, -1},
        {0, false, {"Escape", "Tab", "Return"}, 20},
        {0, true, {"Down", "Down", "Return"}, 20},
        {20, true, {"Up", "Return"}, 10},
    };
    // One dialog serves all rows, so each row sets both fields that differ.
    LCommandLinkDialog dialog{
        .title = "Выбор", .message = "Что дальше?", .choices = {{10, "Первое", "Сначала"}, {20, "Второе", "Потом"}}};
    for (const auto& c : cases) {
        dialog.defaultChoice = c.defaultChoice;
        dialog.mayCancel = c.mayCancel;
        int answer = 0;
        Drive([&] { answer = dialog.DoModal(&owner); },
              [&](Driver& user) {
                  if (c.keys.empty()) user.click({.tag = kFirstLink + 1});
                  for (const char* key : c.keys) user.key(key);
              });
        EXPECT_EQ(answer, c.answer);
    }
}

// "Don't show this again" is stored whatever the answer is.
TEST_F(PromptsTest, ChoicesWithACheckBox) {
    // A dialog without choices can only be cancelled, which gives -1.
    LCommandLinkDialog dialog{.title = "Совет", .message = "Попробуйте", .checkText = kShowAgainText};
    Drive([&] { EXPECT_EQ(dialog.DoModal(&owner), -1); },
          [&](Driver& user) {
              user.click({.tag = kCheck, .at = platform::Point{8, 10}});
              user.click({.tag = kCommandCancel});
          });
    // The check box begins checked and the click clears it. The new state is stored although the
    // dialog was cancelled.
    EXPECT_FALSE(dialog.checked);
}

TEST_F(PromptsTest, TextInput) {
    std::string text = "старое";
    // Passes the same text to each call, so the second question starts with whatever the first one
    // left. Only Return may change it.
    const auto ask = [&](const char* key) {
        bool accepted = false;
        Drive([&] { accepted = RunTextInputDialog(&owner, {.title = "Имя"}, text); },
              [&](Driver& user) {
                  // The label is made from the title and a colon.
                  EXPECT_THAT(user.tree({}), testing::HasSubstr("Имя:"));
                  user.type("новое");  // replaces the old text, which is selected
                  user.key(key);
              });
        return accepted;
    };
    EXPECT_FALSE(ask("Escape"));
    EXPECT_EQ(text, "старое");
    EXPECT_TRUE(ask("Return"));
    EXPECT_EQ(text, "новое");
}

TEST_F(PromptsTest, ObjectsHaveNames) {
    std::string name = "Слой";
    Drive([&] { EXPECT_TRUE(RenameObjectDialog(&owner, name)); },
          [&](Driver& user) {
              // Blanks don't count as a name. The dialog answers with a message and stays open.
              user.type("  ");
              user.key("Return");
              EXPECT_THAT(user.tree({}), testing::HasSubstr("не может быть пустым"));
              // Closes the message, not the dialog.
              user.key("Return");
              // The blanks are still in the field, so they are selected before the new text is
              // typed.
              user.click({.tag = kField});
              user.key("Ctrl+A");
              user.type(" Фон");
              user.key("Return");
          });
    // The blank before the name is cut off.
    EXPECT_EQ(name, "Фон");
}

TEST_F(PromptsTest, JpegQuality) {
    int quality = 75;
    // Left lowers the quality in the dialog, but the variable changes only if the dialog is
    // accepted with Return.
    const auto edit = [&](const char* key) {
        bool accepted = false;
        Drive([&] { accepted = EditJpegQuality(&owner, quality); },
              [&](Driver& user) {
                  user.key("Left");
                  user.key(key);
              });
        return accepted;
    };
    EXPECT_FALSE(edit("Escape"));
    EXPECT_EQ(quality, 75);
    EXPECT_TRUE(edit("Return"));
    EXPECT_LT(quality, 75);
}
