/*
 * Shows a row of playback buttons described by one table of ids, pictures, commands and tool tips.
 * Build creates them and subscribes to the playback state, Layout places them in table order, and
 * OnCommand turns a button's id back into its command. UpdateControls brings the enabled states
 * and the two changing buttons in line with the session.
 */
#include "canvas/transport_bar.h"

#include <cmath>

#include "editor/command_ids.h"
#include "gui/paint/picture_ids.h"

namespace {

constexpr double kSide = 28, kGap = 2;

struct Button {
    int id, picture, command;
    const char* toolTip;
};
// These two ids have names because UpdateControls changes their pictures and tool tips.
enum ControlId { kPlay = 100, kLoop = 105 };
constexpr Button kButtons[] = {
    {kPlay, LPicture::Play, kCmdPlay, "Проиграть (Пробел)"},
    {kLoop, LPicture::LoopOff, kCmdLoop, "Включить цикл (Ctrl+F9)"},
    {101, LPicture::ToStart, kCmdGoToStart, "Перейти к началу (Home)"},
    {102, LPicture::StepBack, kCmdStepBack, "Шаг назад (Page Up)"},
    {104, LPicture::StepForward, kCmdStepForward, "Шаг вперед (Page Down)"},
    {103, LPicture::ToEnd, kCmdGoToEnd, "Перейти к концу (End)"},
};

}  // namespace

// Counts a gap after the last button, too, just as Layout advances: 6 * (28 + 2) = 180.
double MVPlayer::GetWidth() { return std::size(kButtons) * (kSide + kGap); }

void MVPlayer::Build() {
    for (const Button& button : kButtons) {
        CreateButton(button.id, "", {.image = button.picture});
        SetToolTip(button.id, button.toolTip);
    }
    // Connected after the buttons exist, since UpdateControls looks them up by id.
    playing_ = session_.GetPlayback().stateChanged.Connect([this] { UpdateControls(); });
    UpdateControls();
}

void MVPlayer::Layout(platform::Rect area) {
    double x = area.x;
    for (const Button& button : kButtons) {
        // Rounding down keeps the offset whole: in an area 33 high, (33 - 28) / 2 = 2.5 becomes 2.
        SetControlRect(button.id, {x, area.y + std::floor((area.h - kSide) / 2), kSide, kSide});
        x += kSide + kGap;
    }
}

void MVPlayer::UpdateControls() {
    for (const Button& button : kButtons)
        EnableControl(button.id, session_.commands.IsEnabled(session_, button.command));
    const MVPlayback& playback = session_.GetPlayback();
    SetButtonImage(kPlay, playback.IsPlaying() ? LPicture::Stop : LPicture::Play);
    SetToolTip(kPlay, playback.IsPlaying() ? "Остановить воспроизведение (Esc)" : "Проиграть (Пробел)");
    SetButtonImage(kLoop, playback.loops ? LPicture::LoopOn : LPicture::LoopOff);
    SetToolTip(kLoop, playback.loops ? "Выключить цикл (Ctrl+F9)" : "Включить цикл (Ctrl+F9)");
}

void MVPlayer::OnCommand(int id, int notifyCode) {
    for (const Button& button : kButtons) {
        if (button.id == id) {
            session_.commands.Run(session_, button.command);
            return;
        }
    }
    LEmbeddedWindow::OnCommand(id, notifyCode);
}
