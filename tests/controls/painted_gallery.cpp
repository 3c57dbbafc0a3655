// Saves pictures of the painted controls: GALLERY=folder controls_tests --gtest_filter='Gallery*'
#include <gtest/gtest.h>

#include "controls/help_overlay.h"
#include "controls/painted/icon_list.h"
#include "controls/painted/level_meter.h"
#include "controls/painted/marker_bar.h"
#include "controls/painted/tab_bar.h"
#include "controls/painted/two_point_picker.h"
#include "gui/windows/dialog.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/scratch.h"

using platform::Driver;
using platform::Point;

namespace {

// Serves both to attach the controls and to aim the simulated mouse, so each number must be unique
// in the window.
enum Id { kPages = 1, kDocuments, kSamples, kLevels, kOff, kPicker, kStops, kPickerOff, kStopsOff };

// A dialog that owns its painted controls as members and fills them in Build, with enabled and
// disabled ones side by side. The members live as long as the window object they are attached to.
struct PaintedWindow : LDialog {
    void Build() override {
        const auto attach = [this](LPaintControl& control, int id, platform::Rect at) {
            // Attaching comes first, because the position is then set through the id.
            control.Attach(*this, id);
            SetControlRect(id, at);
        };
        attach(pages, kPages, {0, 0, 300, 30});
        for (const char* name : {"Композиции", "Медиа"}) pages.AddTab({.name = name});
        pages.SelectTab(0);

        documents.hasCloseBoxes = true;
        attach(documents, kDocuments, {320, 0, 480, 30});
        for (const char* name : {"Заставка", "Титры", "Переход", "Летний отпуск", "Финал"}) {
            documents.AddTab({.name = name, .detail = "0:12"});
        }
        documents.SelectTab(1);

        samples.SetIconSize({48, 32});
        attach(samples, kSamples, {20, 46, 440, 300});
        samples.LoadIcons({312, 313, 314, 316, 319, 320, 322});
        samples.AddGroup(1, "Примеры");
        samples.AddGroup(2, "Мои проекты");
        // Counts on through both groups. Seven icons are loaded, 0 to 6, and eight items are
        // added, so the last one asks for icon 7 and shows how an item without a picture looks.
        int icon = 0;
        for (const char* name : {"Снег", "Полёт бабочки", "Отражение в воде и блики на волнах заката"}) {
            samples.AddItem(name, icon++, 0, 1);
        }
        for (const char* name : {"Летний отпуск", "День рождения", "Логотип", "Титры", "Без картинки"}) {
            samples.AddItem(name, icon++, 0, 2);
        }
        samples.SelectItem(1);

        attach(levels, kLevels, {480, 50, 320, 44});
        levels.SetLevels(std::vector<int8_t>{-9, 2});
        attach(off, kOff, {480, 104, 320, 44});
        off.SetLevels(std::vector<int8_t>{-9});
        off.Enable(false);

        attach(picker, kPicker, {480, 166, 130, 130});
        // Points are shares of the area from 0 to 1, so controls of different sizes can use the
        // same values. The disabled picker below has its points in opposite corners.
        picker.SetPoints({0.1, 0.3}, {0.8, 0.7});
        attach(stops, kStops, {626, 166, 50, 130});
        stops.SetMarkers({{0.1, {255, 90, 40}}, {0.5, {255, 220, 60}}, {0.95, {60, 120, 230, 60}}});
        attach(pickerOff, kPickerOff, {690, 166, 60, 60});
        pickerOff.SetPoints({0, 0}, {1, 1});
        pickerOff.Enable(false);
        attach(stopsOff, kStopsOff, {760, 166, 40, 130});
        // Markers at both ends of the bar, 0 and 1, show whether they still fit in at the edge.
        stopsOff.SetMarkers({{0, {0, 0, 0}}, {1, {255, 255, 255}}});
        stopsOff.Enable(false);
    }

    LTabBar pages, documents;
    LPaintListControl samples{LPaintListControl::Several};
    LLevelMeterControl levels, off;
    LTwoPointPicker picker, pickerOff;
    LMarkerBarControl stops, stopsOff;
};

// The numbers are positions as shares of the window's width and height, so the tips spread out
// with its size.
constexpr LHelpTip kTips[] = {
    {"Используйте панель холста для размещения объекта", 0.70, 0.50},
    {"Нажмите, чтобы добавить и перейти к предыдущему или следующему ключевому кадру", 0.03, 0.75},
    {"Экспорт анимации в HTML5, GIF или видеофайл", 0.51, 0.09},
    {"Используйте панель объектов для организации объектов", 0.07, 0.42},
    {"Используйте панель композиций для изменения свойств объектов", 0.12, 0.90},
    {"Создание пользовательских объектов с помощью инструментов рисования", 0.17, 0.09},
    {"Показать предыдущий ключ в качестве наложения", 0.81, 0.62},
};

}  // namespace

// Saves a picture after each step and compares none of them; the only check is that the run ends
// with 0. The pictures are meant to be looked at.
TEST(Gallery, Painted) {
    // Declared before the window, so it is destroyed after it.
    const platform::App app("gallery");
    PaintedWindow window;
    window.CreateNativeWindow({820, 360}, platform::Window::Titled);
    window.ShowModeless(nullptr, LPlacement::OnScreen);
    EXPECT_EQ(platform::runDriven([&](Driver& user) {
                  const auto grab = [&](const char* name) {
                      user.grab({}, GalleryPath(std::string("painted-") + name));
                  };
                  user.moveTo({.tag = kDocuments, .at = Point{142, 14}});
                  grab("hover");
                  // Moves the keyboard focus, so that the next picture shows how it is marked.
                  user.key("Tab");
                  grab("keyboard");
                  // Begins near the lower right corner and moves up and left with the button held.
                  // The picture has to be taken before the release, while the selection band is
                  // still there.
                  user.press({.tag = kSamples, .at = Point{430, 290}});
                  user.moveTo({.tag = kSamples, .at = Point{100, 90}});
                  grab("band");
                  user.releaseButton();
                  user.moveTo({.tag = kPicker, .at = Point{16, 40}});
                  grab("picker");
                  // Lives in the driver's function, so it is still there when the window is
                  // destroyed at the end.
                  LHelpOverlay help;
                  user.onMain([&] {
                      // Gives the long tips room before they are laid over the window.
                      window.SetClientSize({1400, 900});
                      help.ShowOver(window, kTips);
                  });
                  grab("help");
                  user.onMain([&] { window.DestroyWindow(); });
              }),
              0);
}
