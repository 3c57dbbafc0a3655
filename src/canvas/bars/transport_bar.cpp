/*
 * Builds the row of playback buttons and keeps it in step with the session. A click goes through
 * OnCommand to the command that kButtons assigns to the button. Changes come back through the
 * stateChanged signal to UpdateControls, which reads the playback state afresh and sets pictures,
 * tips and enabling. The chosen mode is stored in the playback object, where the mode menu changes
 * it.
 */
#include "canvas/bars/transport_bar.h"

#include <cmath>

#include "corelib/settings/variants.h"
#include "editor/command_ids.h"
#include "gui/input/menu.h"
#include "gui/paint/picture_ids.h"

namespace {

constexpr double kSide = 28, kArrow = 16, kGap = 2;

struct Button {
    int id, picture, command;
    const char* toolTip;
};
enum ControlId { kPlay = 100, kLoop = 105, kModeMenu = 1000 };
// The order here is the order on screen, from left to right, and doesn't follow the ids.
constexpr Button kButtons[] = {
    {kPlay, LPicture::Play, kCmdPlay, "Проиграть (Пробел)"},
    {kLoop, LPicture::LoopOff, kCmdLoop, "Включить цикл (Ctrl+F9)"},
    {101, LPicture::ToStart, kCmdGoToStart, "Перейти к началу (Home)"},
    {102, LPicture::StepBack, kCmdStepBack, "Шаг назад (Page Up)"},
    {104, LPicture::StepForward, kCmdStepForward, "Шаг вперед (Page Down)"},
    {103, LPicture::ToEnd, kCmdGoToEnd, "Перейти к концу (End)"},
};

struct Mode {
    const char* name;
    int picture;  // picture of the button that starts this mode
    const char* toolTip;
};
constexpr char kPlayTip[] = "Проиграть (Пробел)";
// Indexed by the value of MVPlaybackMode, so both must have the same order. The mode that stops at
// the last key has to stay last, because ShowModeMenu leaves it out by shortening the list.
constexpr Mode kModes[] = {
    {"Воспроизведение каждого кадра (без звука)", LPicture::Play, kPlayTip},
    {"Воспроизведение в реальном времени", LPicture::PlayInRealTime, kPlayTip},
    {"Воспроизведение кэшированных кадров в реальном времени", LPicture::PlayFromMemory,
     "Начать кэширование, а затем воспроизвести (Пробел)"},
    {"Воспроизвести до последнего ключевого кадра", LPicture::Play, kPlayTip},
};

}  // namespace

// Six buttons give 6 * (28 + 2) + 16 = 196, with the arrow of the play button and a gap after the
// last button. Layout advances by the same amounts.
double MVTransportBar::GetWidth() { return std::size(kButtons) * (kSide + kGap) + kArrow; }

void MVTransportBar::Build() {
    for (const Button& button : kButtons) {
        if (button.id == kPlay) {
            // This button has two ids: kPlay for the button itself and kModeMenu for its menu,
            // which OnCommand tells apart.
            CreateDropDownButton(kPlay, kModeMenu, "", {.image = button.picture});
        } else {
            CreateButton(button.id, "", {.image = button.picture});
        }
        SetToolTip(button.id, button.toolTip);
    }
    playing_ = session_.GetPlayback().stateChanged.Connect([this] { UpdateControls(); });
    // The signal reports only later changes, so the present state is fetched once here.
    UpdateControls();
}

void MVTransportBar::Layout(platform::Rect area) {
    double x = area.x;
    for (const Button& button : kButtons) {
        const double width = button.id == kPlay ? kSide + kArrow : kSide;
        SetControlRect(button.id, {x, area.y + std::floor((area.h - kSide) / 2), width, kSide});
        x += width + kGap;
    }
}

void MVTransportBar::UpdateControls() {
    for (const Button& button : kButtons)
        EnableControl(button.id, session_.commands.IsEnabled(session_, button.command));
    const MVPlayback& playback = session_.GetPlayback();
    const Mode& mode = kModes[static_cast<int>(playback.mode)];
    // Rendering is asked first, because the button then offers to end caching and start playback,
    // whatever IsPlaying says.
    if (playback.IsRendering()) {
        SetButtonImage(kPlay, LPicture::Pause);
        SetToolTip(kPlay, "Остановить кэширование и начать воспроизведение");
    } else {
        SetButtonImage(kPlay, playback.IsPlaying() ? LPicture::Stop : mode.picture);
        SetToolTip(kPlay, playback.IsPlaying() ? "Остановить воспроизведение (Esc)" : mode.toolTip);
    }
    SetButtonImage(kLoop, playback.IsLooping() ? LPicture::LoopOn : LPicture::LoopOff);
    SetToolTip(kLoop, playback.IsLooping() ? "Выключить цикл (Ctrl+F9)" : "Включить цикл (Ctrl+F9)");
}

void MVTransportBar::ShowModeMenu() {
    const bool stopsAtKeys = IsVariantOn("Playtillastframev3");
    // The bool counts as 1, so without the variant the menu has 4 - 1 = 3 modes.
    const int count = static_cast<int>(std::size(kModes)) - !stopsAtKeys;
    MVPlayback& playback = session_.GetPlayback();
    LMenu menu;
    for (int i = 0; i < count; ++i) {
        const auto mode = static_cast<MVPlaybackMode>(i);
        const auto choose = [&playback, mode] {
            // Stops first, so that a running playback doesn't have its mode changed underway.
            playback.Stop();
            playback.mode = mode;
        };
        menu.Add(kModes[i].name, choose).on = playback.mode == mode;
    }
    ShowPopupMenuBelowControl(menu, kPlay);
}

void MVTransportBar::OnCommand(int id, int notifyCode) {
    if (id == kModeMenu) return ShowModeMenu();
    for (const Button& button : kButtons) {
        if (button.id == id) {
            session_.commands.Run(session_, button.command);
            return;
        }
    }
    // Ids that belong to neither the menu nor a button are left to the base class.
    LEmbeddedWindow::OnCommand(id, notifyCode);
}
