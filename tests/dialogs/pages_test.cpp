// Property sheets and wizards: which pages are asked and shown, and how they end.
#include "dialogs/back_button_page.h"
#include "dialogs/message_box.h"
#include "dialogs/wizard.h"
#include "gui/layout/layout_items.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// A click on kTabs changes the page of a sheet. kField is the edit field that every TestPage
// builds.
constexpr int kTabs = 1, kField = 10;

// Writes each callback as "name event" into a log that all pages of a test share, so one list
// shows the order of events across pages.
struct TestPage : LPagedDialog {
    TestPage(std::string name, std::vector<std::string>& log) : name(std::move(name)), log(log) {}

    // The field is filled from the page object, so a page that is built again shows what OnOK
    // stored last.
    void Build() override {
        CreateEdit(kField, {}, {20, 20, 200, 24});
        SetControlText(kField, text);
    }
    // Stores the text and logs "ok" before the callback decides. A refusal therefore still leaves
    // an "ok" in the log, but no "left" after it. Without a callback, the page accepts.
    bool OnOK() override {
        text = GetEditText(kField);
        Say("ok");
        return !ok || ok();
    }
    void OnPageEntered() override { Say("entered"); }
    void OnPageLeft() override { Say("left"); }
    bool CanCancel() override { return mayCancel; }
    bool IsPageEnabled() override { return enabled; }
    void ShowHelp() override { Say("help"); }
    void Say(const char* what) { log.push_back(name + " " + what); }

    const std::string name;
    std::vector<std::string>& log;
    std::string text;
    // Read at the moment when the dialog asks, so a script may change them while the dialog is
    // open.
    bool mayCancel = true, enabled = true;
    std::function<bool()> ok;
};

class PagesTest : public DialogsTest {
protected:
    // Returns the events since the last call and empties the log, so each check sees just the
    // steps before it.
    std::vector<std::string> TakeLog() { return std::exchange(log, {}); }

    // Runs a wizard of three pages and returns what DoModal says: true if it was finished, false
    // if it was cancelled. The wizard is new in each call, but the pages belong to the fixture, so
    // their flags, callbacks and texts last into a second run.
    bool RunWizard(const std::function<void(Driver&)>& script) {
        LWizard wizard;
        for (TestPage* page : {&first, &second, &third})
            wizard.AddPage(*page, {400, 200}, page->name, "Подробности", page == &second);
        bool finished = false;
        Drive([&] { finished = wizard.DoModal(&owner, "Экспорт"); }, script);
        return finished;
    }

    // Declared before the pages, which keep a reference to it, so it is destroyed after them.
    std::vector<std::string> log;
    TestPage first{"1", log}, second{"2", log}, third{"3", log};
};

}  // namespace

TEST_F(PagesTest, WizardPagesMayChooseTheirButtons) {
    LWizard wizard;
    // The second page is the last one, which would normally offer kFinish. With showsNext, it
    // keeps kCommandOK instead, and the click on that button must then end the wizard.
    second.showsBack = false;
    second.showsNext = true;
    bool built = false;
    wizard.AddPageFromData(
        first, {.width = 400, .height = 200, .title = "Из данных", .build = [&](LWindow& page, bool withButtons) {
                    // Becomes true only if the callback runs and withButtons is false, so one flag
                    // checks both.
                    built = !withButtons;
                    page.CreateCheckBox(77, "Сетка", {20, 60, 200, 24});
                }});
    wizard.AddPage(second, {400, 200}, "Последняя");
    Drive([&] { wizard.DoModal(&owner, "Экспорт"); },
          [&](Driver& user) {
              EXPECT_TRUE(built);
              EXPECT_THAT(user.tree({}), HasSubstr("Из данных"));
              user.click({.tag = kCommandOK});
              user.onMain([&] {
                  // The button still exists on a page without a way back; it is merely hidden.
                  EXPECT_TRUE(wizard.FindControl(LWizard::kBack)->hidden());
                  EXPECT_FALSE(wizard.FindControl(kCommandOK)->hidden());
              });
              user.click({.tag = kCommandOK});
          });
    EXPECT_EQ(wizard.GetView(), nullptr) << "behind the last page is the end";
}

// The page asks for far more than a screen offers. The window has to stay within the visible part
// of the screen, and the page has to shrink with it instead of covering the buttons.
TEST_F(PagesTest, WizardFitsOnSmallScreens) {
    LWizard wizard;
    wizard.AddPage(first, {5000, 5000}, "Большая");
    Drive([&] { wizard.DoModal(&owner, "Экспорт"); },
          [&](Driver& user) {
              user.onMain([&] {
                  EXPECT_LE(wizard.GetWindowRect().w, platform::mainScreen().visible.w);
                  EXPECT_LE(wizard.GetWindowRect().h, platform::mainScreen().visible.h);
                  const platform::Rect page = first.GetView()->frame();
                  // Strictly less: the page ends before the right edge of the wizard and above its
                  // row of buttons.
                  EXPECT_LT(page.right(), wizard.GetSize().w);
                  EXPECT_LT(page.bottom(), wizard.FindControl(LWizard::kFinish)->frame().y);
              });
              user.click({.tag = LWizard::kFinish});
          });
}

TEST_F(PagesTest, SheetFitsOnLowScreens) {
    LPropertySheet sheet;
    sheet.AddPage(first, {.width = 400, .height = 5000, .title = "Высокая"});
    Drive([&] { sheet.DoModal(&owner, "Свойства"); },
          [&](Driver& user) {
              user.onMain([&] { EXPECT_LE(sheet.GetWindowRect().h, platform::mainScreen().visible.h); });
              user.click({.tag = kCommandOK});
          });
}

TEST_F(PagesTest, WizardForwardAndBack) {
    bool refuses = true;
    // Refuses once: the first call finds true and returns false, and later calls find false and
    // return true.
    second.ok = [&] { return !std::exchange(refuses, false); };
    EXPECT_TRUE(RunWizard([&](Driver& user) {
        user.type("раз");  // into the page, which has the focus
        user.key("Return");
        EXPECT_THAT(TakeLog(), ElementsAre("1 entered", "1 ok", "1 left", "2 entered"));
        user.key("Return");
        // An "ok" without "2 left" means that the page was asked and stays.
        EXPECT_THAT(TakeLog(), ElementsAre("2 ok")) << "it refuses";
        user.click({.tag = kCommandHelp});
        user.click({.tag = LWizard::kBack});
        // Back doesn't ask the page: there is no "2 ok" before "2 left".
        EXPECT_THAT(TakeLog(), ElementsAre("2 help", "2 left", "1 entered"));
        // The first click leads from page 1 to page 2, the second one to page 3, because page 2
        // has used up its refusal.
        user.click({.tag = kCommandOK});
        user.click({.tag = kCommandOK});
        EXPECT_THAT(user.tree({}), HasSubstr("\"3\""));
        user.key("Return");
    }));
    // Page 1 was shown and accepted twice. The text comes through the second time because the page
    // was filled with it again.
    EXPECT_EQ(first.text, "раз");
    EXPECT_EQ(log.back(), "3 left");
    EXPECT_EQ(first.GetView(), nullptr);
}

TEST_F(PagesTest, WizardPassesOverPages) {
    // A disabled page is passed over in both directions: Return leads from 1 to 3, and Back from 3
    // to 1.
    second.enabled = false;
    EXPECT_TRUE(RunWizard([&](Driver& user) {
        user.key("Return");
        user.click({.tag = LWizard::kBack});
        // The pages are asked at each step and not just at the start, so this counts although page
        // 3 has already been shown.
        user.onMain([&] { third.enabled = false; });
        user.key("Return");  // no page is left, so this ends the wizard
    }));
    EXPECT_THAT(log, ElementsAre("1 entered", "1 ok", "1 left", "3 entered", "3 left", "1 entered", "1 ok", "1 left"));

    // Page 1 now goes on by itself, and page 2 is still disabled, so the wizard arrives at page 3
    // without a key. After Back, page 1 must stay, or the user could never return to it.
    first.advancesWhenShown = third.enabled = true;
    log.clear();
    EXPECT_FALSE(RunWizard([&](Driver& user) {
        user.settle();
        EXPECT_EQ(log.back(), "3 entered");
        user.click({.tag = LWizard::kBack});
        EXPECT_EQ(log.back(), "1 entered") << "only once";
        user.key("Escape");
    }));
}

// A page may refuse to close the wizard. The wizard may also be closed while a page asks a question.
TEST_F(PagesTest, WizardIsClosed) {
    // Escape is refused by the page, so the wizard is still modal afterwards.
    first.mayCancel = false;
    // Opens a box inside OnOK, so the wizard can be ended while its page is still being asked.
    first.ok = [&] {
        LMessageBox{.message = "Правда?"}.DoModal(&first);
        return true;
    };
    EXPECT_FALSE(RunWizard([&](Driver& user) {
        user.key("Escape");
        EXPECT_TRUE(platform::modalWindow());
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("Правда?"));
        // Ends the wizard under the open box, without regard to mayCancel. The callback still
        // returns true later, but this must not lead to page 2: the log ends with "1 ok", and the
        // result is false.
        user.onMain([&] { first.GetWizard()->EndDialog(kCommandCancel); });
        user.key("Return");
    }));
    EXPECT_THAT(log, ElementsAre("1 entered", "1 ok"));
}

// A page may hide "Далее" until its work is done. After a step that can't be undone, only "Готово" is left.
TEST_F(PagesTest, WizardFollowsItsPage) {
    EXPECT_TRUE(RunWizard([&](Driver& user) {
        user.onMain([&] {
            // Return must not work through a hidden button: the log shows no "1 ok" after it.
            first.ShowNext(false);
            first.SetTitle("Новый заголовок");
        });
        EXPECT_THAT(user.tree({}), HasSubstr("Новый заголовок"));
        user.key("Return");
        EXPECT_THAT(TakeLog(), ElementsAre("1 entered"));
        // Makes page 1 the end, though two more pages follow. It is still asked and left as usual,
        // and the wizard counts as finished.
        user.onMain([&] { first.GetWizard()->ShowFinishOnly(); });
        user.key("Return");
    }));
    EXPECT_THAT(log, ElementsAre("1 ok", "1 left"));

    // Neither the hidden button nor the early end lasts into a new run: Return leads through the
    // pages to the third again.
    EXPECT_TRUE(RunWizard([&](Driver& user) {
        user.key("Return");
        user.key("Return");
        user.onMain([&] { third.EnableFinish(false); });
        user.key("Return");
        // Return does nothing while the button is disabled, so not even "3 ok" is logged.
        EXPECT_EQ(log.back(), "3 entered");
        user.onMain([&] { third.EnableFinish(true); });
        user.key("Return");
    }));
}

TEST_F(PagesTest, SheetAsksAllPages) {
    bool refuses = true;
    // Page 2 refuses once, as in WizardForwardAndBack.
    second.ok = [&] { return !std::exchange(refuses, false); };
    LPropertySheet sheet;
    sheet.AddPage(first, {.width = 300, .height = 100, .title = "Видео"});
    sheet.AddPage(second, {.width = 500, .height = 200, .title = "Фон"});
    bool accepted = false;
    Drive([&] { accepted = sheet.DoModal(&owner, "Свойства композиции"); },
          [&](Driver& user) {
              platform::Size before;
              user.onMain([&] { before = sheet.GetSize(); });
              user.type("раз");
              user.key("Return");
              // Return asks all pages in order, even page 2, which hasn't been entered yet. The
              // one that refuses is then shown, so "1 left" comes after both questions.
              EXPECT_THAT(TakeLog(), ElementsAre("1 entered", "1 ok", "2 ok", "1 left", "2 entered"));
              user.onMain([&] {
                  // The sheet grows by the difference between the pages: 500 - 300 = 200 in width
                  // and 200 - 100 = 100 in height.
                  EXPECT_EQ(sheet.GetSize(), (platform::Size{before.w + 200, before.h + 100}));
                  EXPECT_FALSE(first.IsVisible());
              });
              user.click({.tag = kCommandHelp});
              EXPECT_THAT(TakeLog(), ElementsAre("2 help"));
              // This point lies on the first tab.
              user.click({.tag = kTabs, .at = platform::Point{20, 20}});
              user.click({.tag = kCommandOK});
          });
    EXPECT_TRUE(accepted);
    EXPECT_EQ(first.text, "раз");
    // When a sheet closes, the shown page gets no "left", unlike the last page of a wizard.
    EXPECT_THAT(log, ElementsAre("2 left", "1 entered", "1 ok", "2 ok"));

    // Runs the sheet again, starting with another page, and then one without pages.
    Drive([&] { accepted = sheet.DoModal(&owner, "Свойства", 1); },
          [&](Driver& user) {
              // The last argument of DoModal counts from 0, so 1 is the second page.
              EXPECT_EQ(log.back(), "2 entered");
              user.key("Escape");
          });
    EXPECT_FALSE(accepted);
    // Without pages there is nobody to refuse, so Return accepts. The sheet needs no owner either.
    LPropertySheet empty;
    Drive([&] { EXPECT_TRUE(empty.DoModal(nullptr, "Пусто")); }, [](Driver& user) { user.key("Return"); });
}

// A number out of range brings up a tip at its field. The tip must vanish with the page, or it
// would hang over the next one.
TEST_F(PagesTest, BubbleGoesWithItsPage) {
    constexpr int kNumber = 11;
    LPropertySheet sheet;
    sheet.AddPage(first, {.width = 300, .height = 100, .title = "Видео"});
    sheet.AddPage(second, {.width = 300, .height = 100, .title = "Фон"});
    Drive([&] { sheet.DoModal(&owner, "Свойства композиции"); },
          [&](Driver& user) {
              const auto showsTip = [&] { return first.GetView()->bubbleTip.IsShown(); };
              user.onMain([&] {
                  first.CreateUpDownInput(kNumber, {}, {20, 60, 100, 24});
                  first.SetSpinRange(kNumber, 1, 10);
              });
              // Leaves 25 in a field that takes 1 to 10, with the focus still inside, so whatever
              // takes the focus away triggers the check.
              const auto enterTooMuch = [&] {
                  user.click({.tag = kNumber, .at = platform::Point{20, 12}});
                  user.key("Ctrl+A");
                  user.type("25");
              };
              enterTooMuch();
              user.key("Tab");
              EXPECT_TRUE(showsTip());
              enterTooMuch();
              // Here the change of the tab itself takes the focus from the wrong number. This
              // point lies on the second tab.
              user.click({.tag = kTabs, .at = platform::Point{100, 20}});
              EXPECT_FALSE(first.IsVisible());
              EXPECT_FALSE(showsTip());
              user.key("Escape");
          });
}

// A wide page shows both panes. A narrow one shows one of them, with a way to the other and back.
TEST_F(PagesTest, PanesTakeTurns) {
    // The first two numbers are free to choose, but kBackButton has to be the one that
    // LBackButtonPage gives its button.
    enum { kFolders = 1, kSounds, kBackButton = 1502 };
    struct Sounds : LBackButtonPage {
        void Build() override {
            LBackButtonPage::Build();
            // The controls are added before the layout items that refer to them by number.
            for (const int id : {kFolders, kSounds}) AddControl(id, platform::makeRef<platform::View>());
            SetFirstContent(std::make_unique<LGUILayoutControlItem>(this, kFolders, LLayoutSize{}));
            Fill();
        }
        // Separate from Build because the way back empties the second pane, and the test has to
        // fill it again.
        void Fill() { SetSecondContent(std::make_unique<LGUILayoutControlItem>(this, kSounds, LLayoutSize{})); }
        void OnBack() override { ++backs; }
        int backs = 0;
    } page;
    owner.CreateNativeWindow({900, 400}, platform::Window::Titled);
    page.CreateAndFit(owner);
    const auto shown = [&](int id) { return !page.FindControl(id)->hidden(); };
    // With equal heights, the 900 pixels are shared 1 to 2: 300 for the folders and 600 for the
    // sounds.
    EXPECT_EQ(page.GetControlRect(kFolders), (platform::Rect{0, 0, 300, 400}));
    EXPECT_EQ(page.GetControlRect(kSounds), (platform::Rect{300, 0, 600, 400}));
    EXPECT_FALSE(shown(kBackButton));

    // 400 pixels are too few for both panes, so the first one gets them all until ShowSecondPane
    // is called.
    page.MoveWindow({0, 0, 400, 400});
    EXPECT_EQ(page.GetControlRect(kFolders).w, 400);
    EXPECT_FALSE(shown(kSounds) || page.IsSecondPaneShown());
    page.SetTitle("Музыка");
    page.ShowSecondPane();
    EXPECT_FALSE(shown(kFolders));
    EXPECT_TRUE(shown(kSounds) && shown(kBackButton));
    EXPECT_EQ(page.GetControlRect(kSounds).w, 400);
    // The way back lies above the second pane and takes height from it, not width.
    EXPECT_LE(page.GetControlRect(kBackButton).bottom(), page.GetControlRect(kSounds).y);

    page.SendCommand(kBackButton);
    EXPECT_EQ(page.backs, 1);
    EXPECT_TRUE(shown(kFolders));
    page.MoveWindow({0, 0, 900, 400});
    // Even a wide page leaves the second pane hidden after the way back, until SetSecondContent is
    // called again.
    EXPECT_FALSE(shown(kSounds)) << "another folder is to be chosen";
    page.Fill();
    EXPECT_TRUE(shown(kSounds));

    // The folders get the width that they need.
    page.firstShare = {.weight = 0, .needsWidth = true};
    page.SetFirstContent(std::make_unique<LGUILayoutControlItem>(&page, kFolders, LLayoutSize{.width = 500}));
    EXPECT_EQ(page.GetControlRect(kFolders).w, 500);
    EXPECT_EQ(page.GetControlRect(kSounds).x, 500);
}
