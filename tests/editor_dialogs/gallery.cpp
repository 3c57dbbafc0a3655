// Saves a picture of every dialog of the editor. QT_SCALE_FACTOR=2 makes them for high-resolution screens.
// GALLERY=folder editor_dialogs_tests --gtest_filter='*Gallery*'
#include "corelib/settings/variants.h"
#include "editor_dialogs/color/color_palette.h"
#include "editor_dialogs/color/color_picker.h"
#include "editor_dialogs/composition/aspect_ratio_dialog.h"
#include "editor_dialogs/composition/composition_dialog.h"
#include "editor_dialogs/composition/composition_list.h"
#include "editor_dialogs/file_source.h"
#include "editor_dialogs/fill/fill_button.h"
#include "editor_dialogs/fill/fill_dialog.h"
#include "editor_dialogs/fill/gradient_stop_bar.h"
#include "editor_dialogs/missing_files.h"
#include "editor_dialogs/row_buttons.h"
#include "editor_dialogs/speed_dialog.h"
#include "editor_dialogs/text_animation.h"
#include "editor_dialogs/time_dialogs.h"
#include "imagecodecs/codecs.h"
#include "model/composition.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;

namespace {

class Gallery : public DialogsTest {
protected:
    // The picture is taken while the dialog is open, after the optional script has brought it into
    // the wanted state. Escape is then repeated until no modal window is left, since a script may
    // have opened a list or a second window on top. Without that the dialog would never return to
    // Drive.
    void Show(const char* file, const std::function<void()>& dialog, const std::function<void(Driver&)>& before = {}) {
        Drive(dialog, [&](Driver& user) {
            if (before) before(user);
            user.grab({}, GalleryPath(file));
            while (user.waitFor([] { return platform::modalWindow() != nullptr; }, 0)) user.key("Escape");
        });
    }
};

// Used by the swatches, the fill dialogs and the composition background, so a change here alters
// several pictures.
const MVGradient kSunset{.stops = {{{0.16, 0.1, 0.35}, 0}, {{0.93, 0.35, 0.35}, 0.55F}, {{1, 0.85, 0.45}, 1}}};

// A dialog made up for this picture, which puts the small controls side by side. They are members,
// so they exist for as long as the dialog that shows them.
struct Swatches : LDialog {
    void Build() override {
        // The controls start at 20, 92, 164, 236, 272 and 304: each step is a control's width plus
        // a gap of 12. The last one ends at 324, within the width of 340 that the dialog is given.
        double x = 20;
        const auto place = [&](LPaintControl& control, double width, double height) {
            // The left edge doubles as the control's id. It grows with every control, so no two
            // get the same one, but the same number must go to SetControlRect.
            control.Attach(*this, static_cast<int>(x));
            SetControlRect(static_cast<int>(x), {x, 20, width, height});
            x += width + 12;
        };
        solid.SetColor({0.17, 0.42, 0.89});
        gradient.SetFill({.kind = MVFill::Gradient, .gradient = kSunset});
        none.SetFill({.kind = MVFill::None});
        for (MVFillButton* fill : {&solid, &gradient, &none}) place(*fill, 60, 24);
        place(remove, 24, 24);
        on.toggle = {.onPicture = 321, .offPicture = 322, .on = true};
        place(on, 20, 20);
        // Has the same two pictures as the button before it, but is neither switched on nor
        // enabled, so the two states can be compared.
        disabled.toggle = {.onPicture = 321, .offPicture = 322, .enabled = false};
        place(disabled, 20, 20);
    }
    MVFillButton solid, gradient, none;
    MVNoFillButton remove;
    LImageToggleButton on, disabled;
};

}  // namespace

TEST_F(Gallery, Values) {
    // Lives outside the lambda, because the dialog and its controls must last until Show has taken
    // the picture and closed it.
    Swatches swatches;
    Show("swatches", [&] { swatches.RunModal(&owner, {.width = 340, .height = 64, .title = "Заливка"}); });
    // The ratio is passed unreduced; 2560:1080 would be 64:27.
    Show("aspect", [&] { RunCustomAspectRatioDialog(&owner, {2560, 1080}); });
    Show("speed", [&] { RunSpeedChangeDialog(&owner, -0.5); });
    const LTimecodeDialog position{.title = "Редактировать позицию шкалы времени"};
    // 83'400 ms are 1 minute and 23.4 seconds. The same position is shown twice, at rest and after
    // a click into the control with tag 101.
    Show("timecode", [&] { RunTimecodeDialog(&owner, position, 83'400); });
    Show(
        "timecode_edit", [&] { RunTimecodeDialog(&owner, position, 83'400); },
        [](Driver& user) { user.click({.tag = 101}); });
    // 12.5 seconds at 25 frames are 312.5 frames, so this length doesn't end on a whole frame.
    MVSourceComposition composition("Сцена", {16, 9}, 12'500, 25);
    Show("duration", [&] { EditCompositionDuration(&owner, composition); });
}

TEST_F(Gallery, Colors) {
    const LGuiColor colors[] = {{43, 107, 227}, {217, 63, 63}, {240, 160, 32}, {60, 160, 110}, {31, 35, 41}};
    LColorPalette palette;
    // Storing a swatch also writes it to the settings, and a palette made later reads it from
    // there. This must come before the pickers are opened. The bound has to match the number of
    // colours above.
    for (int i = 0; i < 5; ++i) palette.StoreSwatch(i, colors[i]);
    Show("picker", [&] { RunColorPickerDialog(&owner, LGuiColor{224, 122, 95}); });
    Show(
        "picker_alpha",
        [&] {
            // The fourth number is the alpha, 160 of 255, and true lets the picker show it. The
            // click that follows happens before the picture is taken.
            RunColorPickerDialog(&owner, {43, 107, 227, 160}, true);
        },
        [](Driver& user) { user.click({.tag = 2020}); });
}

TEST_F(Gallery, Fills) {
    // The variant decides whether the dialog offers no fill, so it is set anew before each of the
    // two pictures. The first fill carries the gradient too, although its kind is left at the
    // default.
    SetSplitVariant("MORVANENofillradiobtnv2on", "MORVANENofillradiobtnv2off", true);
    Show("fill_solid", [&] { RunFillDialog(&owner, {.color = {0.17, 0.42, 0.89}, .gradient = kSunset}); });
    SetSplitVariant("MORVANENofillradiobtnv2on", "MORVANENofillradiobtnv2off", false);
    Show("fill", [&] { RunFillDialog(&owner, {.kind = MVFill::Gradient, .gradient = kSunset}); });
}

TEST_F(Gallery, Composition) {
    // The patterns are picture files, so the codecs must be known before a template can be loaded.
    RegisterImageCodecs();
    MVSourceComposition composition("Заставка", {3, 2}, 12'500, 25);
    composition.backgroundGradient = kSunset;
    composition.background = MVSourceComposition::Gradient;
    const MVCompositionSettings settings(composition);
    // Builds a script that turns to the pattern, opens the list of templates and goes down by the
    // given number of entries. Return belongs to the open list here; the dialog stays open for the
    // picture. The number is copied because the script runs after this call has ended.
    const auto pattern = [](int number) {
        return [number](Driver& user) {
            user.click({.tag = 120, .at = platform::Point{8, 12}});
            user.click({.tag = 121});
            for (int i = 0; i < number; ++i) user.key("Down");
            user.key("Return");
        };
    };
    // All three pictures start from the same constant settings, so what is done in one dialog
    // doesn't show in the next.
    Show("composition", [&] { RunCompositionPropertiesDialog(&owner, settings); });
    Show("background", [&] { RunCompositionPropertiesDialog(&owner, settings, MVCompositionPage::Background); });
    Show(
        "background_pattern", [&] { RunCompositionPropertiesDialog(&owner, settings, MVCompositionPage::Background); },
        pattern(8));
}

TEST_F(Gallery, Lists) {
    MVProject project;
    for (const char* name : {"Заставка", "Титры", "Летний отпуск", "Финал"}) {
        project.compositions.push_back(std::make_unique<MVSourceComposition>(name));
    }
    // The active composition is named by its serial and not by its place in the list, so it can be
    // set only once the compositions exist.
    project.activeComposition = project.compositions[0]->Serial();
    Show("compositions", [&] { RunCompositionListDialog(&owner, project); });
    Show("text_animation", [&] { RunTextAnimationDialog(&owner, 10'000); });
    Show("missing", [&] {
        RunMissingFilesDialog(&owner, {"/home/anna/Видео/Отпуск/море.mp4", "/home/anna/Музыка/волны.wav"});
    });
    const LMediaVideoFormat format(LImageFormat(PixelYUV420P, 1920, 1080), 29.97);
    // The path is long and has blanks in it, so the picture shows how the dialog fits such a path
    // in.
    const MVVideoSource video("/home/anna/Видео/Отпуск на море летом/Снято с дрона/море.mp4", format, 83'400, 48'000, 2,
                              1);
    Show("source", [&] { RunFileSourceDialog(&owner, "Море", video); });
    // An image is described by its path and format alone, without the length and sound values that
    // the video has, so the same dialog has less to show.
    const MVImageSource photo("/home/anna/Видео/море.png", LImageFormat(PixelBGRA32, 4000, 3000));
    Show("source_image", [&] { RunFileSourceDialog(&owner, "Море", photo); });
}
