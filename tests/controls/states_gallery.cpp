// Saves pictures of every control in every state: GALLERY=folder controls_tests --gtest_filter='Gallery*'
// The same window is then used with the keyboard alone, and with the mouse alone.
#include "controls/lists/list_view.h"
#include "controls/lists/tab_view.h"
#include "controls/lists/tree_view.h"
#include "controls/text/edit_view.h"
#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "platform/clipboard.h"
#include "tests/controls/controls_window.h"
#include "tests/support/scratch.h"
#include "tests/support/states_picture.h"

using platform::Driver;
using platform::Point;
using platform::Rect;
using testing::ElementsAre;

namespace {

// One use of a control by mouse, at a point relative to the control. The click comes first, then
// the choice in the menu or the second click.
struct Press {
    Point at;
    int button = 0;
    const char* item = nullptr;        // to choose in the menu that opens
    std::optional<Point> second = {};  // a second click in the calendar that opens; relative to the control
};
// Button 1 opens the menu of a text field, since a plain click there would change nothing.
constexpr Press kFirst{{20, 12}}, kPaste{{20, 12}, 1, "Вставить"};

// One row of the picture. Empty keys take the control out of the keyboard tests and an absent
// press out of the mouse test. What is given has to change the control, because those tests
// compare Describe before and after.
struct Kind {
    const char* name;
    std::vector<const char*> keys;  // that change the control; none: it doesn't take the focus
    std::optional<Press> press;     // that does the same; none: the mouse can't change it
    double height = 24;
};

// The order counts: the value places the column and goes into the ids, and Disabled has to stay
// last, because the cells kept are those of the last column built.
enum State { Focused, Normal, Hovered, Pressed, Disabled };  // the columns of the picture
constexpr const char* kStateNames[] = {"с клавиатуры", "обычное", "под указателем", "нажато", "недоступно"};
// The room for ids in one column. With more kinds than this, the ids of two columns would meet.
constexpr int kPerState = 100;

constexpr double kMargin = 16, kGap = 8, kWidth = 154, kColumn = kWidth + 2 * kGap;

// A screen on which the whole window fits.
struct HighScreen {
    // The offscreen platform takes its screens from this file. Qt reads the variable when the
    // application starts, so it has to be set before that.
    HighScreen() {
        const std::string path = ScratchFolder() + "/screen.json";
        EXPECT_TRUE(
            WriteWholeFile(path, R"({"screens": [{"name": "", "x": 0, "y": 0, "width": 1600, "height": 1200}]})"));
        setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + path).c_str(), 1);
    }
};

// HighScreen stands first among the bases, so the variable is set before ControlsTest is built.
// One table of kinds both describes the window and tells the tests how to use each control.
class GalleryOfControls : HighScreen, public ControlsTest {
protected:
    GalleryOfControls() {
        setenv("QT_QPA_PLATFORM", "offscreen", 1);  // for other tests
        // Six columns, for the names and the five states: 32 + 6 * 170 = 1052 points.
        size = {2 * kMargin + 6 * kColumn, 1084};
        window.build = [this] {
            for (const State state : {Focused, Normal, Hovered, Pressed, Disabled}) MakeColumn(state);
        };
    }

    void MakeColumn(State state);
    // Kind 3 in the Hovered column, whose value is 2, gets 100 * 3 + 3 = 303. The + 1 keeps the
    // first id clear of 0, which the plain labels share.
    static int IdOf(size_t kind, State state) { return kPerState * (state + 1) + static_cast<int>(kind); }

    // The focus may be in a view inside the control, so this climbs to the nearest parent with a
    // positive tag. Returns 0 when there is none.
    int FocusedId() const {
        const platform::View* view = window.GetView()->window()->focus();
        while (view && view->tag <= 0) view = view->parent();
        return view ? static_cast<int>(view->tag) : 0;
    }
    // Moves the focus to the control. In a date, Tab first passes through day, month and so on.
    void GoTo(Driver& user, int id) const {
        const int before = FocusedId();
        // Gives up after five presses, or as soon as the focus leaves where it was. If it went to
        // another control, the check below fails instead of Tab searching on, so the controls have
        // to be visited in their Tab order.
        for (int i = 0; i < 5 && FocusedId() != id && FocusedId() == before; ++i) user.key("Tab");
        EXPECT_EQ(FocusedId(), id);
    }

    // The control's state as the window knows it.
    std::string Describe(int id) const {
        // Puts the values of all kinds into one string, so one comparison serves them all. A plain
        // button has no value to show, and there the count of its commands, at the end, makes the
        // difference. Hence these tests must not take the commands out of the window in between.
        const auto* const tabs = window.FindControl<LTabView>(id);
        const LListItem* const item = window.GetSelectedTreeItem(id);
        return FormatString("%s %d %s %d %d %d %d %d %d %s", window.GetEditText(id), window.IsChecked(id),
                            window.GetPullDownText(id), window.GetDateTime(id), window.GetTrackBarPos(id),
                            window.GetDBEditValue(id), window.GetScrollBarPos(id), tabs ? tabs->selected() : 0,
                            window.GetListViewSelection(id), item ? item->Text() : "") +
               std::to_string(std::count(window.commands.begin(), window.commands.end(), id));
    }

    std::vector<Kind> kinds;
    std::vector<Rect> cells;  // the places of the focused controls, including their focus rings
};

void GalleryOfControls::MakeColumn(State state) {
    const double left = kMargin + kColumn * (state + 1);
    window.CreateStaticText(0, kStateNames[state], {}, {left, kMargin - 4, kWidth, 24});
    // Each column starts the lists again, so after the build cells holds the places in the
    // Disabled column, the last one.
    kinds.clear();
    cells.clear();
    int id = 0;
    Rect at{left, kMargin + 24, kWidth, 0};
    // Moves on to the next row and has to run before the control is created, because it sets id
    // and at. The id uses kinds.size() before the kind is added, so it matches the kind's index.
    const auto next = [&](const Kind& kind) {
        id = IdOf(kinds.size(), state);
        at.y += at.h + kGap;
        at.h = kind.height;
        kinds.push_back(kind);
        cells.push_back({at.x - kGap / 2, at.y - kGap / 2, at.w + kGap, at.h + kGap});
        // An empty view with the negated id marks the cell, which gives the picture a tag for the
        // place around the control. FocusedId passes over negative tags.
        window.AddControl(-id, platform::makeRef<platform::View>(), cells.back());
        if (state == Focused) window.CreateStaticText(0, kind.name, {}, {kMargin, at.y, kWidth, 24});
    };

    next({"Поле", {"я"}, kPaste});
    window.CreateEdit(id, {}, at);
    window.SetControlText(id, "Летний отпуск");
    next({"Пустое поле", {"я"}, kPaste});
    window.CreateEdit(id, {}, at);
    window.SetInputPrompt(id, "Название");
    next({"Пароль", {"я"}, kPaste});
    window.CreateEdit(id, {.password = true}, at);
    window.SetControlText(id, "12345");
    next({"Число", {"Up"}, Press{{kWidth - 8, 6}}});
    window.CreateUpDownInput(id, {}, at);
    window.SetSpinValue(id, 25);
    // Two steps down go from "24" to "30", the item the mouse picks too.
    next({"Поле со списком", {"Down", "Down", "Return"}, Press{{kWidth - 10, 12}, 0, "30"}});
    window.CreateComboBox(id, at);
    window.AddComboItems(id, {"24", "25", "30"});
    window.SetComboSelection(id, 0);
    next({"Список", {"Space", "Down", "Return"}, Press{{20, 12}, 0, "По левому краю"}});
    window.CreatePullDownList(id, at);
    window.AddPullDownItems(id, {"По центру", "По левому краю"});
    window.SetPullDownSelection(id, 0);
    next({"Дата", {"Up"}, Press{.at = {kWidth - 10, 12}, .second = Point{60, 140}}});
    window.CreateDateTime(id, at);
    window.SetDateTime(id, 1700000000);

    next({"Кнопка", {"Space"}, kFirst});
    window.CreateButton(id, "Обзор...", {}, at);
    next({"Главная кнопка", {"Return"}, kFirst});
    window.CreateButton(id, "Применить", {}, at);
    window.SetDefaultButton(id);
    next({"Кнопка с меню", {"Space"}, kFirst});
    window.CreateDropDownButton(id, kPerState, "Сохранить", {.image = 533}, at);
    next({"Кнопка с рисунком", {"Space"}, kFirst});
    window.CreateButton(id, "", {.image = 533}, {at.x, at.y, 24, 24});
    next({"Переключатель", {"Space"}, kFirst});
    window.CreateButton(id, "", {.image = 551, .toggle = true}, {at.x, at.y, 24, 24});
    window.SetCheck(id, true);
    next({"Флажок", {"Space"}, kFirst});
    window.CreateCheckBox(id, "Показывать сетку", at);
    window.SetCheck(id, true);
    next({"Вариант", {"Space"}, kFirst});
    // Each column has a group with this one option, which starts unchosen, so that choosing it
    // counts as a change.
    window.BeginRadioGroup();
    window.CreateRadioButton(id, "По центру", at);
    next({"Ссылка", {"Return"}, kFirst});
    window.CreateHyperLink(id, "Подробнее", {}, {at.x, at.y, 76, at.h});

    // The click has to be away from the present position: 120 of 154 is well past 40.
    next({"Ползунок", {"Right"}, Press{{120, 12}}});
    window.CreateTrackBar(id, true, at);
    window.SetTrackBarPos(id, 40);
    next({"Громкость", {"Right"}, Press{{50, 12}}});
    window.CreateVolumeSlider(id, 338, 462, at);
    window.SetTrackBarPos(id, 70);
    next({"Уровень звука", {"Right"}, kFirst});
    window.CreateDBEdit(id, at);
    window.SetDBEditValue(id, 4);
    next({"Прокрутка", {}, Press{{130, 7}}});
    window.CreateScrollBar(id, {at.x, at.y + 5, at.w, 15});
    window.SetScrollBarThumbSize(id, 30);
    window.SetScrollBarPos(id, 10);
    // With neither keys nor a press, this kind is pictured but not used.
    next({"Ход работы", {}, {}});
    window.CreateProgressBar(id, at);
    window.SetProgressPos(id, 0.6);
    next({"Подпись", {}, {}});
    window.CreateStaticText(id, "Чайки над причалом.mp4", {.cut = LStaticTextFormat::CutMiddle}, at);
    next({"Подпись в рамке", {}, {}});
    window.CreateStaticText(id, "01:25.400", {.align = LStaticTextFormat::Centre, .bezel = true}, at);
    next({"Группа", {}, {}, 48});
    window.CreateGroupBox(id, "Размер", at);

    next({"Вкладки", {"Right"}, Press{{75, 14}}, 32});
    LTabView* const tabs = window.CreateTabView(id, at);
    tabs->AddTab("Видео");
    tabs->AddTab("Звук");
    next({"Таблица", {"Down"}, Press{{20, 60}}, 74});
    window.CreateListView(id, {{.title = "Имя", .width = 6, .stretches = true}, {.title = "Длина", .width = 6}},
                          {.sortable = true}, at);
    window.AddListViewRow(id, {"Волна", "0:12"});
    window.AddListViewRow(id, {"Ёлки", "1:05"});
    window.SelectListRow(id, 0);
    next({"Дерево", {"Down"}, Press{{70, 36}}, 74});
    window.CreateTreeView(id, {.checkBoxes = true}, at);
    LListItem* const nature = window.AddTreeItem(id, nullptr, "Природа");
    window.AddTreeItem(id, nature, "Лес");
    window.AddTreeItem(id, nature, "Море")->checked = true;
    window.ExpandTreeItem(id, nature);
    window.SelectTreeItem(id, nature);
    next({"Текст", {"я"}, {}, 56});  // the last one, since it takes Tab for itself
    window.CreateEditView(id, {}, at);
    window.SetControlText(id, "Заголовок\nи текст под ним");
    window.GetEditView(id)->setStyle({0, 9}, platform::TextView::Bold, {.bold = true});

    if (state != Disabled) return;
    for (size_t kind = 0; kind < kinds.size(); ++kind) window.EnableControl(IdOf(kind, state), false);
}

}  // namespace

TEST_F(GalleryOfControls, InEveryState) {
    Drive([&](Driver& user) {
        StatesPicture picture(user, window.GetView()->window()->scale());
        const auto take = [&](size_t kind, State state) {
            Rect cell = cells[kind];
            // The cells are those of the Disabled column, and the others lie to the left of it:
            // Focused by 170 * 4 = 680 points.
            cell.x -= kColumn * (Disabled - state);
            picture.Take(-IdOf(kind, state), cell);
        };
        for (size_t i = 0; i < kinds.size(); ++i) {
            if (kinds[i].keys.empty()) continue;
            GoTo(user, IdOf(i, Focused));
            take(i, Focused);
        }
        for (size_t i = 0; i < kinds.size(); ++i) {
            // What the mouse can't change is still hovered over and pressed, at the usual point.
            const Press press = kinds[i].press.value_or(kFirst);
            user.moveTo({.tag = IdOf(i, Hovered), .at = press.at});
            take(i, Hovered);
            user.press({.tag = IdOf(i, Pressed), .at = press.at});
            take(i, Pressed);
            user.releaseButton();
            // Letting go may leave a menu or calendar open, which would be in the way of the next
            // control. Kinds with button 1 are left out, since the press above uses the main
            // button and opens no menu there.
            if ((press.item && press.button == 0) || press.second) user.key("Escape");
        }
        EXPECT_TRUE(picture.Save(GalleryPath("controls")));
    });
}

TEST_F(GalleryOfControls, WithTheKeyboardAlone) {
    Drive([&](Driver& user) {
        for (size_t i = 0; i < kinds.size(); ++i) {
            if (kinds[i].keys.empty()) continue;
            const int id = IdOf(i, Focused);
            GoTo(user, id);
            const std::string before = Describe(id);
            for (const char* key : kinds[i].keys) user.key(key);
            EXPECT_NE(Describe(id), before) << kinds[i].name;
        }
        user.grab({}, GalleryPath("controls_keyboard"));
    });
}

TEST_F(GalleryOfControls, WithTheMouseAlone) {
    Drive([&](Driver& user) {
        // The text fields are changed by pasting from their menu, so the clipboard needs a text
        // first.
        user.onMain([] { platform::setClipboardText("7"); });
        for (size_t i = 0; i < kinds.size(); ++i) {
            if (!kinds[i].press) continue;
            const int id = IdOf(i, Normal);
            const std::string before = Describe(id);
            user.click({.tag = id, .at = kinds[i].press->at}, kinds[i].press->button);
            if (kinds[i].press->item) user.pick(kinds[i].press->item);
            if (kinds[i].press->second) user.click({.tag = id, .at = kinds[i].press->second});
            EXPECT_NE(Describe(id), before) << kinds[i].name;
        }
        user.grab({}, GalleryPath("controls_mouse"));
    });
}

// Pastes a long text into every control that takes the focus.
TEST_F(GalleryOfControls, WithTextWhereItDoesNotBelong) {
    std::string text;
    // 5 characters, 2000 times, make 10,000.
    for (int i = 0; i < 2000; ++i) text += "Ёлка ";
    Drive([&](Driver& user) {
        user.onMain([&] { platform::setClipboardText(text); });
        std::vector<std::string> changed;
        for (size_t i = 0; i < kinds.size(); ++i) {
            if (kinds[i].keys.empty()) continue;
            GoTo(user, IdOf(i, Focused));
            const std::string before = Describe(IdOf(i, Focused));
            // The paste replaces whatever can be selected, and only the kinds that hold free text
            // may change. The number, the date, the lists and the buttons have to ignore it, so
            // their names must be absent from the list below.
            user.key("Ctrl+A");
            user.key("Ctrl+V");
            if (Describe(IdOf(i, Focused)) != before) changed.emplace_back(kinds[i].name);
        }
        EXPECT_THAT(changed, ElementsAre("Поле", "Пустое поле", "Пароль", "Поле со списком", "Текст"));
        user.grab({}, GalleryPath("controls_long_text"));
    });
}
