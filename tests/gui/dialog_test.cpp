#include "gui/windows/dialog.h"

#include <gmock/gmock.h>

#include "gui/input/menu_lock.h"
#include "gui/windows/embedded_window.h"
#include "platform/controls.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "platform/textcontrols.h"

using platform::Driver;
using platform::makeRef;
using platform::Rect;
using testing::ElementsAre;

namespace {

using Log = std::vector<std::string>;

struct Field : platform::TextField {
    explicit Field(std::string& value) : TextField({10, 10, 100, 24}), value(value) {}
    void editEnded(platform::EditEnd) override { value = text(); }
    std::string& value;
};

struct Button : platform::Button {
    Button(const std::string& title, Key key) : platform::Button(kUnplacedControl, Push) {
        setTitle(title);
        keyEquivalent = key;
    }
    void clicked() override { SendCommandToWindow(*this, static_cast<int>(tag)); }
};

struct TestDialog : LDialog {
    explicit TestDialog(std::string name = "dialog") : name(std::move(name)) {}

    void Build() override {
        Say("build");
        AddControl(kField, makeRef<Field>(value));
        AddControl(kCommandOK, makeRef<Button>("OK", platform::Button::Return));
        AddControl(kCommandCancel, makeRef<Button>("Отмена", platform::Button::Escape));
        if (build) build();
    }
    void OnReady() override {
        Say("ready");
        if (ready) ready();
    }
    void TearDown() override { Say("tear down"); }
    bool OnOK() override {
        Say("ok " + value);
        return !ok || ok();
    }
    bool CanCancel() override { return Say("may cancel?"), mayCancel; }

    void Say(const std::string& what) { log.push_back(name + ": " + what); }
    bool Run(LWindow* owner = nullptr) { return RunModal(owner, {.width = 200, .height = 100, .title = name}); }

    static constexpr int kField = 5;
    static inline Log log;
    const std::string name;
    std::string value;
    bool mayCancel = true;
    std::function<void()> build, ready;
    std::function<bool()> ok;
};

class DialogTest : public testing::Test {
protected:
    DialogTest() { TestDialog::log.clear(); }
    ~DialogTest() override { SetMainMenu(nullptr); }

    // Runs `main` on the main thread while the script acts as the user.
    static void Drive(const std::function<void()>& main, const std::function<void(Driver&)>& user) {
        bool over = false;
        EXPECT_EQ(platform::runDriven([&](Driver& driver) {
                      platform::post([&] {
                          main();
                          over = true;
                      });
                      user(driver);
                      EXPECT_TRUE(driver.waitFor([&] { return over; }));
                  }),
                  0);
    }

    platform::App app_{"test"};
};

}  // namespace

// Text that is still being typed is stored, and a dialog object can run again with its old values.
TEST_F(DialogTest, RunsTwice) {
    TestDialog dialog;
    std::vector<bool> results;
    Drive(
        [&] {
            for (int i = 0; i < 2; ++i) results.push_back(dialog.Run());
        },
        [&](Driver& user) {
            for (const char* answer : {"Return", "Escape"}) {
                user.waitFor([&] { return dialog.IsVisible() && TestDialog::log.back() == "dialog: ready"; });
                user.type("text");  // into the first control, which has the focus
                user.key(answer);
            }
        });
    EXPECT_THAT(results, ElementsAre(true, false));
    EXPECT_THAT(TestDialog::log,
                ElementsAre("dialog: build", "dialog: ready", "dialog: ok text", "dialog: tear down", "dialog: build",
                            "dialog: ready", "dialog: may cancel?", "dialog: tear down"));
    EXPECT_EQ(dialog.GetView(), nullptr);
}

TEST_F(DialogTest, EndsWhileItIsBuilt) {
    TestDialog dialog;
    dialog.build = [&] { dialog.EndDialog(kCommandOK); };
    EXPECT_FALSE(dialog.Run()) << "nobody has seen it";
    EXPECT_THAT(TestDialog::log, ElementsAre("dialog: build", "dialog: tear down"));
    EXPECT_EQ(platform::modalWindow(), nullptr);
    EXPECT_EQ(dialog.GetView(), nullptr);
}

TEST_F(DialogTest, FitsOnLowScreens) {
    TestDialog dialog;
    dialog.build = [&] {
        EXPECT_LE(dialog.GetWindowRect().h, platform::mainScreen().visible.h);
        dialog.EndDialog(kCommandOK);
    };
    dialog.RunModal(nullptr, {.width = 200, .height = 5000});
}

// A message box over a dialog over the main window: the menu stays disabled until both have closed, in any order.
TEST_F(DialogTest, Nested) {
    const auto menu = makeRef<platform::Menu>();
    menu->items = {makeRef<platform::MenuItem>(), makeRef<platform::MenuItem>()};
    SetMainMenu(menu);
    const auto awake = [&] { return menu->items[0]->enabled && menu->items[1]->enabled; };

    TestDialog dialog, box("box");
    std::vector<bool> results;
    dialog.ready = [&] {
        results.push_back(box.Run(&dialog));
        EXPECT_FALSE(awake());
    };
    for (const bool outerFirst : {false, true}) {
        Drive([&] { results.push_back(dialog.Run()); },
              [&](Driver& user) {
                  user.waitFor([&] { return box.IsVisible(); });
                  EXPECT_FALSE(awake());
                  user.onMain([&] {
                      EXPECT_EQ(platform::modalWindow(), box.GetNativeWindow());
                      if (!outerFirst) return;
                      dialog.EndDialog(kCommandOK);
                      EXPECT_FALSE(dialog.SendCommand(kCommandCancel)) << "it is ending";
                  });
                  user.key("Escape");
                  user.onMain([&] {
                      if (!outerFirst) dialog.SendCommand(kCommandOK);
                  });
              });
        EXPECT_TRUE(awake());
    }
    EXPECT_THAT(results, ElementsAre(false, true, false, true));
}

TEST_F(DialogTest, StaysWhileItObjects) {
    TestDialog dialog;
    dialog.mayCancel = false;
    bool right = false, result = false;
    dialog.ok = [&] { return right; };
    Drive([&] { result = dialog.Run(); },
          [&](Driver& user) {
              user.waitFor([&] { return dialog.IsVisible(); });
              user.key("Escape");
              user.onMain([&] {
                  dialog.SendCommand(kCommandOK);
                  EXPECT_TRUE(dialog.IsCreated());
                  right = true;
                  dialog.SendCommand(kCommandOK);
              });
          });
    EXPECT_TRUE(result);
    EXPECT_THAT(TestDialog::log, ElementsAre("dialog: build", "dialog: ready", "dialog: may cancel?", "dialog: ok ",
                                             "dialog: ok ", "dialog: tear down"));
}

// The owner may delete the dialog while it runs. Then the run returns without touching the object again.
TEST_F(DialogTest, DeletedWhileItRuns) {
    auto dialog = std::make_unique<TestDialog>();
    dialog->ready = [&] { dialog = nullptr; };
    bool result = true;
    Drive([&] { result = dialog->Run(); }, [](Driver&) {});
    EXPECT_FALSE(result);
}

TEST_F(DialogTest, EndedByItsPage) {
    struct Page : LEmbeddedWindow {
        void Build() override { QueueCommand(kCommandOK); }
    } page;
    TestDialog dialog;
    dialog.build = [&] { page.CreateAndFit(dialog); };
    bool result = false;
    Drive([&] { result = dialog.Run(); }, [](Driver&) {});
    EXPECT_TRUE(result);
}

// If the layout needs more room than the dialog's data says, the dialog grows.
TEST_F(DialogTest, GrowsWithItsLayout) {
    struct Wide : TestDialog {
        void Build() override {
            TestDialog::Build();
            auto table = std::make_unique<LGUILayoutTable>(this);
            table->AddControl(kField, {.width = 350, .height = 24, .verticalWeight = 0});
            table->AddDialogButtons({});
            SetLayout(std::move(table));
        }
    } dialog;
    platform::Size size;
    Rect field;
    dialog.ready = [&] {
        size = dialog.GetSize();
        field = dialog.GetControlRect(TestDialog::kField);
        dialog.Cancel();
    };
    dialog.Run();
    EXPECT_EQ(size, (platform::Size{480, 100}));
    EXPECT_EQ(field.w, 480);
    EXPECT_EQ(dialog.GetView(), nullptr);
}

TEST_F(DialogTest, PlacesItsButtons) {
    constexpr int kExtra = 7;
    TestDialog dialog;
    dialog.CreateNativeWindow({500, 200}, platform::Window::Titled);
    dialog.Build();
    dialog.AddControl(kExtra, makeRef<Button>("Сохранить и закрыть окно", platform::Button::NoKey));
    dialog.AddControl(kCommandHelp, makeRef<Button>("", platform::Button::NoKey));
    dialog.PlaceDialogButtons({0, 0, 500, 200}, kExtra);
    const double top = 200 - 16 - 21;
    EXPECT_EQ(dialog.GetControlRect(kCommandHelp), (Rect{16, top, 21, 21}));
    EXPECT_EQ(dialog.GetControlRect(kCommandOK), (Rect{500 - 16 - 96, top, 96, 21}));
    EXPECT_EQ(dialog.GetControlRect(kCommandCancel), (Rect{500 - 16 - 2 * 96 - 10, top, 96, 21}));
    const Rect extra = dialog.GetControlRect(kExtra);
    EXPECT_EQ(extra.right(), 500 - 16 - 2 * 96 - 2 * 10);
    EXPECT_GT(extra.w, 96) << "as wide as its title";
}
