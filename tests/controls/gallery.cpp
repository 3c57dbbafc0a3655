// Every plain control of the program in a dialog, as people see it: GALLERY=folder controls_tests
// --gtest_filter='Gallery*' writes the pictures there, with QT_SCALE_FACTOR=2 those of a fine screen.
#include <cstdlib>

#include <gtest/gtest.h>

#include "controls/edit_view.h"
#include "controls/tab_view.h"
#include "gui/dialog.h"
#include "gui/tool_tip.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/scratch.h"

using platform::Driver;

namespace {

enum Id {
    kNameLabel = 101,
    kName,
    kPassword,
    kSpeedLabel,
    kSpeed,
    kSizeLabel,
    kSize,
    kFormatLabel,
    kFormat,
    kDateLabel,
    kDate,
    kVolumeLabel,
    kVolume,
    kGrid,
    kSnap,
    kGroup,
    kLeft,
    kCentre,
    kRight,
    kNotes,
    kLink,
    kBrowse,
    kAdd,
    kProgress,
    kHint,
    kLine,
};

struct ExportDialog : LDialog {
    void Build() override {
        const LStaticTextFormat right{.align = LStaticTextFormat::Right};
        CreateStaticText(kNameLabel, "Название:", right, {20, 20, 110, 24});
        CreateEdit(kName, {}, {138, 20, 230, 24});
        SetControlText(kName, "Летний отпуск");
        CreateButton(kBrowse, "Обзор...", {}, {376, 20, 104, 24});
        CreateStaticText(kSpeedLabel, "Скорость:", right, {20, 52, 110, 24});
        CreateUpDownInput(kSpeed, {}, {138, 52, 90, 24});
        SetSpinRange(kSpeed, 0.25, 4, 0.25, 2);
        SetSpinValue(kSpeed, 1.5);
        CreateStaticText(kSizeLabel, "Битрейт:", right, {236, 52, 70, 24});
        CreateComboBox(kSize, {314, 52, 166, 24});
        AddComboItems(kSize, {"2000", "4000", "8000"});
        SetComboSelection(kSize, 1);
        CreateStaticText(kFormatLabel, "Формат:", right, {20, 84, 110, 24});
        CreatePullDownList(kFormat, {138, 84, 168, 24});
        AddPullDownItems(kFormat, {"MP4 (H.264)", "WebM", "Последовательность изображений"});
        SetPullDownSelection(kFormat, 0);
        CreateDateTime(kDate, {314, 84, 166, 24});
        SetDateTime(kDate, 1700000000);
        CreateStaticText(kVolumeLabel, "Громкость:", right, {20, 116, 110, 24});
        CreateTrackBar(kVolume, true, {138, 116, 342, 24});
        SetTrackBarPos(kVolume, 70);

        CreateGroupBox(kGroup, "Выравнивание", {20, 152, 220, 110});
        CreateRadioButton(kLeft, "По левому краю", {34, 178, 190, 22});
        CreateRadioButton(kCentre, "По центру", {34, 204, 190, 22});
        CreateRadioButton(kRight, "По правому краю", {34, 230, 190, 22});
        SetCheck(kCentre, true);
        CreateCheckBox(kGrid, "Показывать сетку", {256, 152, 224, 22});
        SetCheck(kGrid, true);
        CreateCheckBox(kSnap, "Привязка к направляющим", {256, 178, 224, 22});
        CreateDropDownButton(kAdd, 7, "Добавить дорожку", {}, {256, 206, 180, 24});
        CreateHyperLink(kLink, "Подробнее о форматах", "", {256, 238, 170, 20});

        CreateStaticText(
            kHint,
            "Видео сохраняется со звуком всех дорожек. Чтобы сохранить только выделенный участок, отметьте "
            "его на шкале времени.",
            {}, {20, 272, 460, GetControlTextHeight(kHint, 460)});
        SetControlRect(kHint, {20, 272, 460, GetControlTextHeight(kHint, 460)});
        CreateEditView(kNotes, {}, {20, 316, 460, 70});
        SetInputPrompt(kNotes, "Заметки");
        CreateProgressBar(kProgress, {20, 396, 460, 12});
        SetProgressPos(kProgress, 0.4);
        CreateSeparator(kButtonRowLine);
        CreateOkCancelButtons();
        CreateEdit(kPassword, {.password = true}, {600, 20, 230, 24});
    }
    void OnSize(platform::Size size) override { PlaceDialogButtons({0, 0, size.w, size.h}); }
};

// The rarer ones, some of them disabled.
struct MixerDialog : LDialog {
    void Build() override {
        double top = 20;
        for (const int value : {-36, -12, 0, 6, 12}) {
            const int id = 100 + value;
            CreateDBEdit(id, {20, top, 200, 22});
            SetDBEditValue(id, value);
            top += 30;
        }
        CreateDBEdit(200, {20, 170, 200, 22});
        SetDBEditValue(200, -6);
        EnableControl(200, false);

        CreateStaticText(201, "01:25.400", {.align = LStaticTextFormat::Centre, .bezel = true}, {240, 20, 100, 24});
        CreateButton(202, "", {.image = 517}, {350, 20, 24, 24});
        CreateButton(203, "", {.image = 514, .toggle = true}, {378, 20, 24, 24});
        SetCheck(203, true);
        CreateButton(204, "Рисовать", {.image = 517}, {240, 52, 130, 24});
        CreateButton(205, "Рисовать", {.image = 517, .flat = true, .text = LButtonFlags::BelowImage},
                     {380, 52, 80, 50});
        CreateVolumeSlider(206, 517, 514, {240, 110, 220, 24});
        CreateTrackBar(207, false, {470, 20, 24, 170});
        SetTrackBarPos(207, 30);
        CreateStaticText(208, "Очень длинное имя файла из отпуска.mp4", {.cut = LStaticTextFormat::CutMiddle},
                         {240, 140, 220, 24});
        CreateEditView(209, {}, {240, 170, 220, 60});
        LEditView& text = *GetEditView(209);
        text.SetText("Заголовок\nи текст под ним");
        text.select({0, 9});
        text.SetSelectionStyle(platform::TextView::Bold | platform::TextView::FontSize, {.size = 18, .bold = true});
        text.select({});
        CreateUpDownInput(210, {.readOnly = true}, {20, 206, 90, 24});
        EnableControl(210, false);
        CreateHyperLink(211, "Подробнее", {}, {130, 208, 80, 20});
        SetDefaultControl(211);
    }
};

std::string Folder() {
    const char* const wanted = std::getenv("GALLERY");
    return wanted ? wanted : ScratchFolder();
}

}  // namespace

TEST(Gallery, Dialogs) {
    const platform::App app("gallery");
    ExportDialog dialog;
    MixerDialog mixer;
    const auto show = [](LDialog& shown, LDialogData data, const char* file) {
        bool over = false;
        EXPECT_EQ(platform::runDriven([&](Driver& user) {
                      platform::post([&] {
                          shown.RunModal(nullptr, data);
                          over = true;
                      });
                      user.waitFor([&] { return shown.IsVisible(); });
                      user.grab({}, Folder() + "/" + file);
                      user.key("Escape");
                      user.waitFor([&] { return over; });
                  }),
                  0);
    };
    show(dialog, {.width = 500, .height = 480, .title = "Экспорт"}, "dialog.png");
    show(mixer, {.width = 510, .height = 250, .title = "Микшер"}, "mixer.png");
}

// Around a button, and at the pointer.
TEST(Gallery, Tips) {
    const platform::App app("gallery");
    LWindow window;
    EXPECT_EQ(
        platform::runDriven([&](Driver& user) {
            user.onMain([&] {
                window.CreateNativeWindow({300, 200}, platform::Window::Titled);
                window.ShowModeless(nullptr, LPlacement::OnScreen);
            });
            const char* const texts[] = {
                "Здесь можно указать только число.", "Пожалуйста, введите номер между 1 и 10", "00:12.5",
                "Пропорции\nУдерживайте Shift, чтобы стороны объекта менялись вместе, а его центр оставался на "
                "месте."};
            const platform::Screen screen = platform::mainScreen();
            for (int i = 0; i < 4; ++i) {
                std::unique_ptr<LToolTip> tip;
                user.onMain([&] {
                    tip = std::make_unique<LToolTip>(i == 2 ? LToolTip::Plain : LToolTip::Bubble);
                    const platform::Point places[] = {
                        {100, 100}, {screen.visible.right() - 5, 100}, {100, 100}, {400, screen.visible.bottom()}};
                    tip->ShowAtPoint(*window.GetView(), texts[i], places[i]);
                    if (i == 0) tip->ShowAtControl(*window.GetView(), texts[i]);
                });
                user.grab({.window = texts[i]}, Folder() + "/tip" + std::to_string(i) + ".png");
                user.onMain([&] { tip = nullptr; });
            }
            user.onMain([&] { window.DestroyWindow(); });
        }),
        0);
}
