// Saves pictures of a dialog and of tips:
//   GALLERY=folder controls_tests --gtest_filter='Gallery*'      QT_SCALE_FACTOR=2 for fine screens
#include <gtest/gtest.h>

#include "gui/tool_tip.h"
#include "gui/windows/dialog.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/scratch.h"

using platform::Driver;

namespace {

enum Id {
    kNameLabel = 101,
    kName,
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
};

// The rectangles suit a dialog 500 wide with margins of 16, so right edges meet at 484: 380 + 104
// for the browse button, 138 + 346 for the volume, 256 + 228 for the check boxes. The four upper
// rows are 32 apart, and a gap of 8 parts a label from its field. A control that is moved or
// widened has to keep these sums.
struct ExportDialog : LDialog {
    void Build() override {
        const LStaticTextFormat right{.align = LStaticTextFormat::Right};
        CreateStaticText(kNameLabel, "Название:", right, {16, 20, 114, 24});
        CreateEdit(kName, {}, {138, 20, 234, 24});
        SetControlText(kName, "Летний отпуск");
        CreateButton(kBrowse, "Обзор...", {}, {380, 20, 104, 24});
        CreateStaticText(kSpeedLabel, "Скорость:", right, {16, 52, 114, 24});
        CreateUpDownInput(kSpeed, {}, {138, 52, 90, 24});
        SetSpinRange(kSpeed, 0.25, 4, 0.25, 2);
        SetSpinValue(kSpeed, 1.5);
        CreateStaticText(kSizeLabel, "Битрейт:", right, {236, 52, 70, 24});
        CreateComboBox(kSize, {314, 52, 170, 24});
        AddComboItems(kSize, {"2000", "4000", "8000"});
        SetComboSelection(kSize, 1);
        CreateStaticText(kFormatLabel, "Формат:", right, {16, 84, 114, 24});
        CreatePullDownList(kFormat, {138, 84, 168, 24});
        AddPullDownItems(kFormat, {"MP4 (H.264)", "WebM", "Последовательность изображений"});
        SetPullDownSelection(kFormat, 0);
        CreateDateTime(kDate, {314, 84, 170, 24});
        // A constant, so the date in the picture does not follow the clock.
        SetDateTime(kDate, 1700000000);
        CreateStaticText(kVolumeLabel, "Громкость:", right, {16, 116, 114, 24});
        CreateTrackBar(kVolume, true, {138, 116, 346, 24});
        SetTrackBarPos(kVolume, 70);

        CreateGroupBox(kGroup, "Выравнивание", {16, 152, 224, 110});
        CreateRadioButton(kLeft, "По левому краю", {30, 178, 190, 22});
        CreateRadioButton(kCentre, "По центру", {30, 204, 190, 22});
        CreateRadioButton(kRight, "По правому краю", {30, 230, 190, 22});
        SetCheck(kCentre, true);
        CreateCheckBox(kGrid, "Показывать сетку", {256, 152, 228, 22});
        SetCheck(kGrid, true);
        CreateCheckBox(kSnap, "Привязка к направляющим", {256, 178, 228, 22});
        CreateDropDownButton(kAdd, 7, "Добавить дорожку", {}, {256, 206, 180, 24});
        CreateHyperLink(kLink, "Подробнее о форматах", "", {256, 238, 170, 20});

        CreateStaticText(
            kHint,
            "Видео сохраняется со звуком всех дорожек. Чтобы сохранить только выделенный участок, отметьте "
            "его на шкале времени.",
            {}, {16, 272, 468, GetControlTextHeight(kHint, 468)});
        // Arguments are evaluated before the call, so the height passed above was asked for when
        // kHint had no control and no text yet. Here it is measured for the real text at width
        // 468. The notes start at 316 whatever the result, which leaves the hint 44 units.
        SetControlRect(kHint, {16, 272, 468, GetControlTextHeight(kHint, 468)});
        CreateEditView(kNotes, {}, {16, 316, 468, 70});
        SetInputPrompt(kNotes, "Заметки");
        CreateProgressBar(kProgress, {16, 396, 468, 12});
        SetProgressPos(kProgress, 0.4);
        CreateSeparator(kButtonRowLine);
        CreateOkCancelButtons();
    }
    // Only the button row follows the size. The other rectangles are fixed in Build, so the size
    // given to RunModal has to suit them.
    void OnSize(platform::Size size) override { PlaceDialogButtons({0, 0, size.w, size.h}); }
};

}  // namespace

TEST(Gallery, Dialog) {
    const platform::App app("gallery");
    ExportDialog dialog;
    bool over = false;
    EXPECT_EQ(platform::runDriven([&](Driver& user) {
                  // RunModal returns once the dialog is closed. Posted, it runs while the script
                  // goes on to wait, take the picture and press Escape; called straight from the
                  // script, it would keep those steps from being reached.
                  platform::post([&] {
                      dialog.RunModal(nullptr, {.width = 500, .height = 480, .title = "Экспорт"});
                      over = true;
                  });
                  user.waitFor([&] { return dialog.IsVisible(); });
                  user.grab({}, GalleryPath("dialog"));
                  user.key("Escape");
                  // The posted call uses dialog and over, which are locals of the test, until
                  // RunModal has returned. The script must not end before that.
                  user.waitFor([&] { return over; });
              }),
              0);
}

// Tips beside a button and at the pointer.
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
            // The index picks the text, the place and the file name, tip0 to tip3, so another tip
            // needs an entry in both arrays and a higher limit.
            for (int i = 0; i < 4; ++i) {
                std::unique_ptr<LToolTip> tip;
                user.onMain([&] {
                    tip = std::make_unique<LToolTip>(i == 2 ? LToolTip::Plain : LToolTip::Bubble);
                    // Places 1 and 3 leave no room: one is 5 short of the right edge of the
                    // visible area, the other on its bottom edge. Their pictures show where a tip
                    // goes when it cannot open there.
                    const platform::Point places[] = {
                        {100, 100}, {screen.visible.right() - 5, 100}, {100, 100}, {400, screen.visible.bottom()}};
                    tip->ShowAtPoint(*window.GetView(), texts[i], places[i]);
                    if (i == 0) tip->ShowAtControl(*window.GetView(), texts[i]);
                });
                user.grab({.window = texts[i]}, GalleryPath("tip" + std::to_string(i)));
                // Destroyed inside onMain, where it was created. Left to the end of the loop body,
                // the pointer would destroy the tip outside onMain.
                user.onMain([&] { tip = nullptr; });
            }
            user.onMain([&] { window.DestroyWindow(); });
        }),
        0);
}
