/*
 * Checks how key combinations are named, matched and looked up in shortcut tables. Names and
 * lookups are plain calls run over lists of cases, while keys held down need a live window and a
 * scripted keyboard. One shared table serves both the bare lookups, from key to command and back,
 * and the handler of a window's standard shortcuts, which also knows keys that the table lacks.
 */
#include "gui/keys.h"

#include <gmock/gmock.h>

#include "gui/windows/window.h"
#include "platform/loop.h"
#include "platform/testing.h"

using testing::ElementsAre;

namespace {

// The order of rows matters: Ctrl+Z stands for both 2 and 7, and the lookups expect 2, the row
// that comes first.
constexpr LKeyToCommandMap kShortcuts[] = {
    {LKey::Command | LKey::Backspace, 1},
    {LKey::Command | 'Z', 2},
    {LKey::Command | LKey::Shift | 'Z', 3},
    {LKey::Shift | '>', 4},
    {'+', 5},
    {'P', 6},
    {LKey::Command | 'Z', 7},
    {LKey::Command | LKey::F9, 8},
    {' ', 9},
};

}  // namespace

TEST(KeysTest, Names) {
    // Shift is left out of a name where it only picks the character, as Shift+3 is #. With a space
    // or F1 it is named. Code 0 gives an empty name, not the word for an unknown key.
    const struct {
        LKey key;
        const char* name;
    } cases[] = {
        {LKey::Command | 'Z', "Ctrl+Z"},
        {LKey::Command | LKey::Shift | 'Z', "Ctrl+Shift+Z"},
        {LKey::Command | LKey::Shift | '3', "Ctrl+#"},
        {LKey::Shift | '>', ">"},
        {'+', "+"},
        {LKey::Command | LKey::Shift | LKey::F1, "Ctrl+Shift+F1"},
        {LKey::Option | ' ', "Alt+Пробел"},
        {LKey::Shift | ' ', "Shift+Пробел"},
        {0x420, "Р"},
        {LKey::Control | LKey::Option | LKey::PageUp, "Super+Alt+PgUp"},
        {64U << 24, "F17"},
        {LKey::Command | LKey::Shift, "Ctrl+Shift"},
        {1U << 24, "Неизвестно"},
        {0, ""},
    };
    for (const auto& c : cases) EXPECT_EQ(c.key.GetName(), c.name) << std::hex << c.key.code;
}

TEST(KeysTest, HeldNow) {
    struct TestWindow : LWindow {
        bool OnKeyDown(LKey) override {
            // Modifiers must match exactly. Pressing Shift gives the first "Shift"; the A key,
            // which types Ф on a Russian layout, then gives "Shift" and "Shift+A", but not 'A'
            // alone.
            for (const LKey key : {LKey(LKey::Shift), LKey(' '), LKey('A'), LKey(LKey::Shift | 'A')}) {
                if (IsModifierKeyDown(key)) held.push_back(key.GetName());
            }
            return true;
        }
        std::vector<std::string> held;
    };
    const platform::App app("test");
    TestWindow window;
    window.CreateNativeWindow({100, 100}, platform::Window::Titled);
    window.ShowModeless(nullptr, LPlacement::OnScreen);
    EXPECT_EQ(platform::runDriven([&](platform::Driver& user) {
                  user.key("Space");
                  user.key("Shift+Ф");
                  user.onMain([&] {
                      EXPECT_FALSE(IsModifierKeyDown('A'));
                      window.DestroyWindow();
                  });
              }),
              0);
    EXPECT_THAT(window.held, ElementsAre("Пробел", "Shift", "Shift", "Shift+A"));
}

// The shortcuts of every window. Delete and Backspace both stand for the key that the table names.
TEST(KeysTest, StandardShortcuts) {
    struct TestWindow : LWindow {
        void OnCommand(int id, int) override { last = id; }
        void ShowHelp() override { last = -1; }
        int last = 0;
    };
    const platform::App app("test");
    TestWindow window;
    window.CreateNativeWindow({100, 100}, platform::Window::Titled);
    const struct {
        LKey key;
        int command;
    } cases[] = {
        {LKey::Command | 'Z', 2},
        {LKey::Command | 'W', kCommandCancel},
        {LKey::Command | 'Q', CommandCode("quit")},
        {LKey::Command | LKey::Shift | '/', -1},
        {LKey::F1, -1},
        {LKey::Backspace, 1},
        {LKey::Delete, 1},
        {LKey::Command | LKey::Delete, 1},
        {LKey::Shift | LKey::Delete, 0},
        {LKey::Escape, 0},
        {'Q', 0},
    };
    for (const auto& c : cases) {
        // Cleared so that 0 afterwards means that neither a command nor help ran.
        window.last = 0;
        EXPECT_EQ(HandleStandardShortcut(window, c.key, kShortcuts), c.command != 0) << c.key.GetName();
        EXPECT_EQ(window.last, c.command) << c.key.GetName();
    }
    window.DestroyWindow();
}

TEST(KeysTest, Shortcuts) {
    const struct {
        LKey key;
        int command;
    } cases[] = {
        {LKey::Command | 'Z', 2},
        {LKey::Shift | '.', 4},
        {LKey::Shift | '=', 5},
        {'+', 5},
        {'=', 0},
        {LKey::Command | 'P', 0},
        {'P', 6},
        {LKey::Command | LKey::F9, 8},
        {LKey::F9, 0},
        {LKey::Command | LKey::Shift | 'Z', 3},
    };
    // Shift+. finds the row for > and Shift+= the row for +, but Ctrl+P does not fall back to the
    // row for P.
    for (const auto& c : cases) EXPECT_EQ(FindCommandOfKey(kShortcuts, c.key), c.command) << c.key.GetName();
    EXPECT_EQ(FindKeyOfCommand(kShortcuts, 8), LKey(LKey::Command | LKey::F9));
    EXPECT_EQ(FindKeyOfCommand(kShortcuts, 10).code, 0U);
}
