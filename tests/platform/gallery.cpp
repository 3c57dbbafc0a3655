// Saves pictures of every control in every state: GALLERY=/tmp/images ./test -R Gallery. With QT_SCALE_FACTOR=2 the
// pictures are those of a high-resolution screen.
#include <QApplication>
#include <QWidget>
#include <functional>

#include <gtest/gtest.h>

#include "platform/controls.h"
#include "platform/paint.h"
#include "platform/panels.h"
#include "platform/textcontrols.h"
#include "tests/platform/recorder.h"
#include "tests/support/scratch.h"
#include "tests/support/states_picture.h"

using namespace platform;

namespace {

// A cell is 170 by 36, with a margin of 16 round the sheet and 28 more above the first row for the
// state names. The column of control names on the left is also kColumn wide. The cell in row 2,
// column 1 therefore starts at x = 16 + 170 * 2 = 356 and y = 16 + 28 + 36 * 2 = 116.
constexpr double kColumn = 170, kRow = 36, kMargin = 16, kHeader = 28;

// A recipe for a control rather than the control itself, because the sheet needs a separate one
// for each state. The function is called once for each column, with isLong set for the last one.
struct Sample {
    std::string name;
    // The visible size. The sheet adds the insets of the control to get its frame.
    Size size;
    std::function<Ref<Control>(bool isLong)> make;
};

// The values are also column numbers, and kStates is their count, so a new state goes before
// kStates and needs a name at the same position in kStateNames.
enum State { Normal, Hovered, Pressed, Focused, Disabled, LongText, kStates };
constexpr const char* kStateNames[] = {"обычное",      "под указателем", "нажато",
                                       "с клавиатуры", "недоступно",     "длинный текст"};

// The button starts with an empty frame, since callers place it later, when its insets can be
// added.
Ref<Button> button(Button::Shape shape, const std::string& title, bool on = false, Button::Key key = Button::NoKey) {
    const auto made = makeRef<Button>(Rect(), shape);
    made->setTitle(title);
    made->setOn(on);
    made->keyEquivalent = key;
    return made;
}

// Shows in the last column what a control does with a text that is wider than its room.
const std::string kLong = "Применить ко всем выделенным объектам сцены";

std::vector<Sample> buttons() {
    // The inner function copies its captures, because it runs after this call has returned and its
    // arguments are gone.
    const auto sample = [](std::string name, Button::Shape shape, std::string title, bool on = false,
                           Button::Key key = Button::NoKey) {
        return Sample{
            std::move(name), {130, 24}, [=](bool isLong) { return button(shape, isLong ? kLong : title, on, key); }};
    };
    // Like sample, but the arrow has no constructor argument or setter here, so it is switched on
    // after the button is made.
    const auto split = [](std::string name, Button::Shape shape) {
        return Sample{std::move(name), {130, 24}, [=](bool isLong) {
                          const Ref<Button> made = button(shape, isLong ? kLong : "Добавить");
                          made->hasArrow = true;
                          return made;
                      }};
    };
    return {split("Push, arrow", Button::Push),
            split("Flat, arrow", Button::Flat),
            sample("Push", Button::Push, "Отмена"),
            sample("Push, Return", Button::Push, "Применить", false, Button::Return),
            sample("Toggle", Button::Toggle, "Сетка"),
            sample("Toggle, on", Button::Toggle, "Сетка", true),
            sample("Flat", Button::Flat, "Свойства"),
            sample("CheckBox", Button::CheckBox, "Показывать"),
            sample("CheckBox, on", Button::CheckBox, "Показывать", true),
            sample("Radio", Button::Radio, "По центру"),
            sample("Radio, on", Button::Radio, "По центру", true),
            sample("Help", Button::Help, ""),
            sample("Disclosure", Button::Disclosure, "Подробнее"),
            sample("Disclosure, on", Button::Disclosure, "Подробнее", true)};
}

Ref<MenuItem> item(const std::string& title, const std::string& keys = {}) {
    const auto made = makeRef<MenuItem>();
    made->title = title;
    made->keyText = keys;
    return made;
}

// Lets the fill function work with the concrete type, while the sample hands out a plain Control.
// It suits types that can be made without arguments. An empty fill is allowed and leaves the
// control as constructed, as for Line.
template <class Made>
Sample sampleOf(std::string name, Size size, std::function<void(Made&, bool isLong)> fill = {}) {
    return {std::move(name), size, [fill](bool isLong) {
                const auto made = makeRef<Made>();
                if (fill) fill(*made, isLong);
                return made;
            }};
}

std::vector<Sample> values() {
    const auto list = [](PullDown& list, bool isLong) {
        list.menu = makeRef<Menu>();
        list.menu->items = {item(isLong ? kLong : "По центру"), item("Слева")};
        // Chooses the first item, which is the one that gets the long title, so that the closed
        // list shows it.
        list.choose(list.menu->items[0].get());
    };
    const auto half = [](Slider& slider, bool) { slider.setValue(0.4); };
    const auto tabs = [](TabView& tabs, bool isLong) {
        // In the last column both tabs get the long title, so they compete for the same 150 units.
        for (const char* label : {"Видео", "Звук"}) tabs.insert(9, isLong ? kLong : label, makeRef<View>());
    };
    return {sampleOf<PullDown>("PullDown", {130, 24}, list),
            sampleOf<PullDown>("PullDown, flat", {130, 24},
                               [=](PullDown& made, bool isLong) {
                                   // Reuses the filling of the bordered list, so the two samples
                                   // differ in their border alone.
                                   list(made, isLong);
                                   made.setBordered(false);
                               }),
            sampleOf<Slider>("Slider", {130, 17}, half),
            sampleOf<Slider>("Slider, upright", {17, 32}, half),
            sampleOf<ScrollBar>("ScrollBar", {130, 15}, [](ScrollBar& bar, bool) { bar.set(0.3, 0.4); }),
            sampleOf<Stepper>("Stepper", {16, 22}, [](Stepper& stepper, bool) { stepper.setValue(5); }),
            sampleOf<ProgressBar>("ProgressBar", {130, 17}, [](ProgressBar& bar, bool) { bar.setValue(60); }),
            sampleOf<ProgressBar>("ProgressBar, busy", {130, 17}, [](ProgressBar& bar, bool) { bar.setBusy(true); }),
            sampleOf<TextField>("TextField", {130, 24},
                                [](TextField& field, bool isLong) { field.setText(isLong ? kLong : "Без имени"); }),
            sampleOf<ComboBox>("ComboBox", {130, 24},
                               [](ComboBox& box, bool isLong) { box.setText(isLong ? kLong : "Без имени"); }),
            sampleOf<DateField>("DateField", {150, 24}, [](DateField& date, bool) { date.setValue(1700000000); }),
            {"TabView", {150, 32}, [=](bool isLong) {
                 // sampleOf cannot make this one, because the constructor is given the kind of
                 // tabs.
                 const auto made = makeRef<TabView>(TabView::Tabs);
                 tabs(*made, isLong);
                 return made;
             }}};
}

Image picture() {
    // Four bytes for each pixel: 48 * 32 * 4 = 6144 bytes, in rows of 192 without padding.
    std::vector<uint8_t> memory(size_t{48} * 32 * 4);
    const PixelView pixels{memory.data(), 48, 32, 48 * 4};
    Painter(pixels).fill(
        {0, 0, 48, 32},
        {.kind = Brush::Linear, .stops = {{0, {0.2F, 0.5F, 0.9F, 1}}, {1, {0.9F, 0.6F, 0.3F, 1}}}, .to = {48, 32}});
    return Image(pixels);
}

std::vector<Sample> labels() {
    // Builds a fill function from the common settings and an optional extra step. The extra step
    // runs last, so it can override what was set before it. It is empty for the plain label, hence
    // the check.
    const auto text = [](const std::function<void(Label&)>& more) {
        return [more](Label& label, bool isLong) {
            label.setText(isLong ? kLong : "Положение");
            label.box = {.valign = TextBox::Middle, .trim = TextBox::Tail};
            if (more) more(label);
        };
    };
    return {sampleOf<Label>("Label", {130, 24}, text({})),
            sampleOf<Label>("Label, bezel", {130, 24}, text([](Label& label) { label.bezel = true; })),
            sampleOf<Label>("Label, link", {130, 24}, text([](Label& label) {
                                label.underline = true;
                                label.colour = systemColour(SystemColour::Accent);
                            })),
            sampleOf<Label>("Label, wrapped", {130, 36}, text([](Label& label) {
                                // This replaces the whole box, not just two of its fields, so the
                                // middle alignment set by text goes back to its default.
                                label.box = {.wrap = true, .trim = TextBox::Tail};
                                label.background = systemColour(SystemColour::SelectedTextBack);
                            })),
            sampleOf<ImageView>("ImageView", {48, 32}, [](ImageView& view, bool) { view.setImage(picture()); }),
            sampleOf<Box>("Box", {130, 32}, [](Box& box, bool isLong) { box.title = isLong ? kLong : "Размер"; }),
            sampleOf<Line>("Line", {130, 24})};
}

// A table of controls: each row has one control, with a cell for each state.
class Sheet {
public:
    // The samples are used during construction only, and no reference to them is kept.
    explicit Sheet(const std::vector<Sample>& samples);

    // Only one control at a time can have the pointer or the keyboard focus, so each of these states is captured
    // separately.
    void paint(Driver& user, const std::string& path);

private:
    // Gives each control its own positive tag: row 2, column 3 has 2 * 100 + 3 + 1 = 204. The 1
    // keeps the first tag from being 0, which has no distinct negative, and the negative of a tag
    // names the cell around the control. Columns must stay below 100 or the tags of neighbouring
    // rows would meet.
    static int64_t tagOf(size_t row, int column) { return static_cast<int64_t>(row) * 100 + column + 1; }
    // Column 0 is shifted by one column to leave room for the names. The arguments may lie one
    // past the end: column kStates gives the right edge of the table and row rows_ gives its
    // bottom edge, from which the window gets its size.
    static Point placeOf(size_t row, int column) {
        return {kMargin + kColumn * (column + 1), kMargin + kHeader + kRow * static_cast<double>(row)};
    }
    // Brings one control into a state that depends on the pointer or the keyboard. Does nothing
    // for the other states.
    void enter(Driver& user, const Target& control, State state);

    // Must be declared before window_: members are initialised in this order, and the size of the
    // window is computed from rows_.
    const size_t rows_;
    const Ref<TestWindow> window_;
    // Row by row, and within a row in the order of the states. They are kept so that enter can
    // find a control by its tag.
    std::vector<Ref<Control>> controls_;
};

// Builds all cells at once, in their resting state. With six states the window is 16 + 170 * 7 +
// 16 = 1222 wide, and with 14 samples it is 16 + 28 + 36 * 14 + 16 = 564 high.
Sheet::Sheet(const std::vector<Sample>& samples)
    : rows_(samples.size()),
      window_(makeRef<TestWindow>(Rect{0, 0, placeOf(0, kStates).x + kMargin, placeOf(rows_, 0).y + kMargin})) {
    View& content = *window_->content();
    for (int column = 0; column < kStates; ++column)
        content.insert(makeRef<Label>(Rect{placeOf(0, column).x, kMargin, kColumn, 20}, kStateNames[column]));
    for (size_t row = 0; row < rows_; ++row) {
        const Sample& sample = samples[row];
        // Starts 4 below the top of the row and is as high as the control, exactly like the
        // visible part of the control, so the middle of the name lines up with it.
        const auto name = makeRef<Label>(Rect{kMargin, placeOf(row, 0).y + 4, kColumn, sample.size.h}, sample.name);
        name->box.valign = TextBox::Middle;
        content.insert(name);
        for (int column = 0; column < kStates; ++column) {
            const Point at = placeOf(row, column);
            // The control sits in a view of its own, so that a picture of the cell also contains
            // what is drawn round the control, such as a focus ring.
            const auto cell = makeRef<View>(Rect{at.x, at.y, kColumn, kRow});
            const Ref<Control> control = sample.make(column == LongText);
            const Insets in = control->insets;
            // The frame includes the insets and the sample size does not. With an inset of 3 on
            // the left the frame starts at 1, and the visible part still starts at 4, so controls
            // with different insets line up.
            control->setFrame({4 - in.l, 4 - in.t, sample.size.w + in.l + in.r, sample.size.h + in.t + in.b});
            control->setEnabled(column != Disabled);
            // The cell takes the negative tag, so that cell and control can be addressed
            // separately.
            cell->tag = -tagOf(row, column);
            control->tag = tagOf(row, column);
            cell->insert(control);
            content.insert(cell);
            controls_.push_back(control);
        }
    }
    window_->show();
}

void Sheet::enter(Driver& user, const Target& control, State state) {
    if (state == Hovered) user.moveTo(control);
    if (state == Pressed) user.press(control);
    // The pointer states are done at this point. Focus is given directly instead of by clicking or
    // pressing Tab, so it doesn't depend on the order of the controls.
    if (state != Focused) return;
    user.onMain([&] {
        for (const Ref<Control>& each : controls_) {
            // Tags are unique in the sheet, so at most one control matches.
            if (each->tag == control.tag) window_->setFocus(each.get());
        }
    });
}

// Goes through the states that only one control can have at a time. The normal, disabled and
// long-text cells need no action, so the loop leaves them out.
void Sheet::paint(Driver& user, const std::string& path) {
    StatesPicture picture(user, window_->scale());
    for (size_t row = 0; row < rows_; ++row) {
        for (const State state : {Hovered, Pressed, Focused}) {
            // The positive tag addresses the control, and the negative one below addresses its
            // cell.
            enter(user, {.tag = tagOf(row, state)}, state);
            const Point at = placeOf(row, state);
            picture.Take(-tagOf(row, state), {at.x, at.y, kColumn, kRow});
            // Has to come after the picture, which must show the button held down. It is called
            // for the hovered and focused states as well, where nothing was pressed.
            user.releaseButton();
            if (state == Pressed) user.key("Escape");  // closes a menu that the press has opened
        }
    }
    user.onMain([&] { window_->close(); });
    EXPECT_TRUE(picture.Save(path));
}

// The application is made before the sheet, which creates a window, and is destroyed after it. The
// sheet has to outlive the run, because the driver's function refers to it.
void paintSheet(const std::string& name, const std::vector<Sample>& samples) {
    const App app("gallery");
    Sheet sheet(samples);
    ASSERT_EQ(runDriven([&](Driver& user) { sheet.paint(user, GalleryPath(name)); }), 0);
}

// The numbers below are positions in this list, and the separator counts too: it is item 2, so the
// submenu goes to item 3. Adding an item in the middle means renumbering the lines below.
Ref<Menu> sampleMenu() {
    const auto menu = makeRef<Menu>(), more = makeRef<Menu>();
    more->items = {item("По центру"), item("По левому краю")};
    menu->items = {item("Отменить «Перемещение объекта»", "Ctrl+Z"),
                   item("Повторить", "Ctrl+Shift+Z"),
                   Menu::separator(),
                   item("Выравнивание"),
                   item("Показывать сетку"),
                   item("Удалить", "⌫")};
    menu->items[1]->enabled = false;
    menu->items[3]->submenu = more;
    menu->items[4]->on = true;
    menu->items[5]->image = picture();
    // The fields above were set directly on the items, so this comes after the last of them.
    menu->changed();
    return menu;
}

// A pop-up is a window of its own in Qt, so it is taken separately from the test window. Widgets
// may be used on the main thread only, hence onMain. If no pop-up is open, no picture is written.
void grabPopUp(Driver& user, const std::string& path) {
    user.onMain([&] {
        if (QWidget* const menu = QApplication::activePopupWidget()) menu->grab().save(QString::fromStdString(path));
    });
}

}  // namespace

TEST(Gallery, Buttons) { paintSheet("buttons", buttons()); }

TEST(Gallery, Values) { paintSheet("values", values()); }

TEST(Gallery, Labels) { paintSheet("labels", labels()); }

// Shows controls together in a dialog, with the usual heights.
TEST(Gallery, Dialog) {
    const App app("gallery");
    const auto window = makeRef<TestWindow>(Rect{0, 0, 420, 330});
    // The rectangle is that of the visible part. The insets are added outside it, so that the
    // distances below are the ones seen on the screen.
    const auto add = [&](View& into, Ref<Control> control, Rect r) {
        const Insets in = control->insets;
        control->setFrame({r.x - in.l, r.y - in.t, r.w + in.l + in.r, r.h + in.t + in.b});
        into.insert(control);
    };
    const auto label = [&](View& into, const char* text, double y) {
        const auto made = makeRef<Label>(Rect(), text);
        made->box.valign = TextBox::Middle;
        // As high as the controls that row places beside it, so that the middles of both agree.
        add(into, made, {16, y, 110, 22});
    };
    const auto field = [](const char* text) {
        const auto made = makeRef<TextField>();
        made->setText(text);
        return made;
    };
    const auto list = [](const char* text) {
        const auto made = makeRef<PullDown>();
        made->menu = makeRef<Menu>();
        made->menu->items = {item(text)};
        made->choose(made->menu->items[0].get());
        return made;
    };

    View& content = *window->content();
    const auto tabs = makeRef<TabView>(TabView::Tabs);
    const auto page = makeRef<View>();
    tabs->insert(0, "Видео", page);
    tabs->insert(1, "Звук", makeRef<View>());
    tabs->insert(2, "Фон", makeRef<View>());
    add(content, tabs, {16, 8, 388, 270});
    double y = 16;
    // Adds a name and a control at the current height, then moves y on by 30, which leaves 8
    // between controls 22 high. The rows start at 16, 46, 76 and 106.
    const auto row = [&](const char* name, const Ref<Control>& control, double width) {
        label(*page, name, y);
        add(*page, control, {130, y, width, 22});
        y += 30;
    };
    row("Название:", field("Отпуск в горах"), 242);
    row("Кадр:", list("1920 × 1080 (Full HD)"), 242);
    // Comes before the row it belongs to, because row moves y on. It stands 3 to the right of the
    // field, which ends at 130 + 60 = 190.
    add(*page, makeRef<Stepper>(), {193, y, 16, 22});
    row("Частота кадров:", field("25"), 60);
    const auto volume = makeRef<Slider>();
    volume->setValue(0.7);
    row("Качество:", volume, 242);
    add(*page, button(Button::CheckBox, "Сглаживать движение", true), {130, y, 200, 21});
    y += 28;
    // As wide as the tab view, 388, so that it divides the page from edge to edge. After four rows
    // and the check box, y is 16 + 4 * 30 + 28 = 164.
    add(*page, makeRef<Line>(), {0, y, 388, 1});
    y += 10;
    add(*page, button(Button::Radio, "Весь фильм", true), {130, y, 100, 21});
    add(*page, button(Button::Radio, "Выделенная часть"), {236, y, 150, 21});
    // The tabs end at 8 + 270 = 278, so the buttons lie 14 below them. The last button ends at 308
    // + 96 = 404, level with the right edge of the tabs.
    add(content, button(Button::Help, ""), {16, 292, 21, 21});
    add(content, button(Button::Push, "Отмена"), {204, 292, 96, 21});
    add(content, button(Button::Push, "OK", false, Button::Return), {308, 292, 96, 21});
    window->show();
    EXPECT_EQ(runDriven([](Driver& user) { EXPECT_TRUE(user.grab({}, GalleryPath("form"))); }), 0);
}

TEST(Gallery, Panels) {
    const std::pair<const char*, std::function<void()>> panels[] = {
        {"alert",
         [] {
             Alert{.message = "Сохранить изменения в проекте «Отпуск»?",
                   .detail = "Если их не сохранить, они будут потеряны.",
                   .buttons = {"Сохранить", "Отмена", "Не сохранять"},
                   .checkText = "Больше не спрашивать",
                   .style = Alert::Warning}
                 .run(nullptr);
         }},
        {"file_panel",
         [] {
             FilePanel{.mode = FilePanel::Save, .name = "Отпуск", .filters = {{"Проекты (*.mvp)", {"mvp"}}}}.run(
                 nullptr);
         }},
        {"colour_panel",
         [] {
             runColourPanel({0.2F, 0.5F, 0.8F, 1}, nullptr);
         }},
    };
    for (const auto& [name, run] : panels) {
        // Each panel gets a new application, so nothing that one panel leaves behind shows in the
        // next picture.
        const App app("gallery");
        // The names of a structured binding are copied into captures of their own, since not every
        // compiler lets a lambda capture them directly.
        EXPECT_EQ(runDriven([&, name = name, run = run](Driver& user) {
                      // The panel is posted, not called, so that the driver can go on to take the
                      // picture and press Escape while it is open.
                      post(run);
                      user.settle();
                      EXPECT_TRUE(user.grab({}, GalleryPath(name)));
                      user.key("Escape");
                  }),
                  0);
    }
}

TEST(Gallery, Calendar) {
    App app("gallery");
    const auto window = makeRef<TestWindow>();
    const auto date = makeRef<DateField>(Rect{10, 10, 150, 24});
    // The driver finds the field by this tag.
    date->tag = 1;
    // A fixed value keeps the picture from changing with the day on which it is taken.
    date->setValue(1700000000);
    window->content()->insert(date);
    window->show();
    EXPECT_EQ(runDriven([](Driver& user) {
                  // The field is 150 by 24, so this point is 8 from its right edge and halfway
                  // down, where the click opens the calendar.
                  user.click({.tag = 1, .at = Point{142, 12}});
                  grabPopUp(user, GalleryPath("calendar"));
                  user.key("Escape");
              }),
              0);
}

TEST(Gallery, Menus) {
    App app("gallery");
    const auto window = makeRef<TestWindow>(Rect{50, 60, 700, 300});
    const auto bar = makeRef<Menu>();
    for (const char* title : {"Файл", "Правка", "Вид", "Окно"}) {
        bar->items.push_back(item(title));
        bar->items.back()->submenu = sampleMenu();
    }
    // Shows how a disabled title looks between enabled ones.
    bar->items[2]->enabled = false;
    window->setMenuBar(bar);
    window->show();
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.pick("Правка");
                  // Moves the highlight into the open menu, so that the picture has a selected
                  // item.
                  user.key("Down");
                  grabPopUp(user, GalleryPath("menu"));
                  // Taken while the menu is still open, so the bar shows its title as active.
                  user.grab({}, GalleryPath("menu_bar"));
                  user.key("Escape");
              }),
              0);
}
