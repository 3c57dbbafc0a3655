/*
 * Decides what the user sees after the start and carries out the answer to the welcome. The
 * welcome waits for two reports, that no document was given and that nothing was recovered; timers
 * without delay then run it and its action after the calling code has returned. The flag isOver_
 * lets it appear once at most, and an opened document sets the flag too. The other hints depend on
 * the number of runs in the settings and on the size of the window.
 */
#include "app/start/start_up.h"

#include "canvas/bars/hint_bar.h"
#include "corelib/os/help.h"
#include "corelib/settings/bubble_tips.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "editor/command_ids.h"
#include "editor/messages.h"
#include "gui/units.h"

namespace {

constexpr char kSection[] = "Settings", kOverlaySeen[] = "ShowHelpOverlay";

// These hints are shown only in the first runs of the program.
constexpr int kRunsWithSamples = 5, kRunsWithLessons = 10;
constexpr double kLessonsAfter = 30;  // in seconds

// In a smaller window, the hints would cover each other. They fit into that of a screen of 1366 x 768 points.
constexpr platform::Size kLeastOverlay{UnitX(150), UnitY(40)};
constexpr double kNarrowest = 1.2, kWidest = 2.4;  // ratio of width to height
struct HelpTip {
    enum Place { Objects, Canvas, PreviousKeyButton, Timeline, Command } place;
    double x, y;  // the position as a fraction of the place's size
    const char* text;
    int command = 0;  // the command of a toolbar button
};
// The position 0.5, 1 is the middle of the lower edge, so such a tip points at a button from
// below.
constexpr HelpTip kHelpTips[] = {
    {HelpTip::Canvas, 0.6, 0.5, "Используйте панель холста для размещения объекта"},
    {HelpTip::Timeline, 0.03, 0.35, "Нажмите, чтобы добавить и перейти к предыдущему или следующему ключевому кадру"},
    {HelpTip::Command, 0.5, 1, "Экспорт анимации в HTML5, GIF или видеофайл", kCmdSaveVideoMenu},
    {HelpTip::Objects, 0.3, 0.6, "Используйте панель объектов для организации объектов"},
    {HelpTip::Timeline, 0.28, 0.45, "Используйте панель композиций для изменения свойств объектов"},
    {HelpTip::Command, 0.5, 1, "Создание пользовательских объектов с помощью инструментов рисования",
     kCmdDrawingToolsMenu},
    {HelpTip::PreviousKeyButton, 0.5, 1, "Показать предыдущий ключ в качестве наложения"},
};

int CountRuns() { return ReadSettingInt(kSection, "Runs", 0); }

bool WantsHelpOverlay() { return IsVariantOn("Helpoverlayv3") && ReadSettingInt(kSection, kOverlaySeen, 0) == 0; }

}  // namespace

// ShowHelpOverlay itself leaves this setting alone, so the overlay can come back at a later start
// until this has been called.
void MarkHelpOverlaySeen() { WriteSetting(kSection, kOverlaySeen, "1"); }

MVStartUp::MVStartUp(MVEditorSession& session, LWindow& window, const LTabbedToolBar& toolBar,
                     const MVMainControls& controls, LInfoBar& infoBar, LRecentFileList& recentFiles)
    : session_(session),
      window_(window),
      toolBar_(toolBar),
      controls_(controls),
      infoBar_(infoBar),
      recentFiles_(recentFiles) {
    changes_ = session.changed.Connect([this](const MVChange& change) {
        const MVSourceComposition* const composition = session_.GetComposition();
        const MVManagerUndo& steps = session_.GetUndoSteps();
        // A replaced composition without any steps to undo or redo is one that was just loaded or
        // created.
        const bool isReplaced =
            change.kind == MVChange::Replaced && !steps.CanUndo() && !steps.CanRedo();  // not by undo
        // An empty new project doesn't count as opened, so the offer of the samples stays.
        const bool isOpened = isReplaced && composition && !composition->GetChildren().empty();
        // The bar is shared with other messages, so it is hidden only while it offers the samples.
        if (isOpened && infoBar_.Offers(kCmdSampleProjects)) infoBar_.Hide();  // the offer is no longer needed
    });
    // Delays the action until the start screen has closed, since the action may open dialogs.
    startScreen_.onAnswer = [this](const MVWelcomeAnswer& answer) {
        answer_ = answer;
        action_.start(0);
    };
}

void MVStartUp::StartedWithoutDocument() {
    // Does nothing if a document came first, or on a second call, which would show the hints
    // again.
    if (isOver_ || hasNoDocument_) return;
    hasNoDocument_ = true;
    if (CountRuns() < kRunsWithSamples) {
        infoBar_.Show("Хотите посмотреть пример проекта?", {{"Открыть пример проекта", kCmdSampleProjects}});
    }
    if (WantsLessons()) lessons_.start(kLessonsAfter);
    ShowWelcomeSoon();
}

void MVStartUp::HasDocument() {
    // isOver_ stops a welcome that is still to come. hasDocument_ is for one already open:
    // ShowWelcome reads it after the dialog returns, and then drops the answer.
    isOver_ = hasDocument_ = true;
    // Which of the two welcomes is in use depends on a variant, so both are closed.
    startScreen_.DestroyWindow();
    CloseWelcomeDialog();
}

void MVStartUp::Stop() {
    // The timers go first, since their actions use the window that is closing.
    for (platform::Timer* const timer : {&welcome_, &action_, &lessons_}) timer->stop();
    helpOverlay_.Hide();
    startScreen_.DestroyWindow();
}

void MVStartUp::NothingRecovered() {
    hasNothingToRecover_ = true;
    ShowWelcomeSoon();
}

void MVStartUp::ShowWelcomeSoon() {
    // Each of the two reports calls this, and the later one finds both flags set. The timer lets
    // the caller finish before a dialog opens.
    if (hasNoDocument_ && hasNothingToRecover_ && IsWelcomeEnabled()) welcome_.start(0);
}

void MVStartUp::ShowWelcome() {
    // The flag is set even if the window has gone, so a later call ends here as well.
    if (std::exchange(isOver_, true) || !window_.IsCreated()) return;
    // The start screen answers later through onAnswer, while the older dialog below returns its
    // answer directly.
    if (IsVariantOn("Newwelcomedlg")) return startScreen_.ShowOver(window_, recentFiles_);
    const LWindowId window = window_.Id();
    const MVWelcomeAnswer answer = RunWelcomeDialog(window_, recentFiles_);
    // The dialog may stay open for long, and the main window can close meanwhile. The id is looked
    // up first, before a member is read.
    if (FindWindow(window) && !hasDocument_) OnWelcomeAction(answer);
}

void MVStartUp::OnWelcomeAction(const MVWelcomeAnswer& answer) {
    const auto run = [this](int command) { window_.SendCommand(command); };
    switch (answer.action) {
        case MVWelcomeAction::Close: return ShowHelpOverlay();
        case MVWelcomeAction::NewProject:
            // Marks the tip as shown, since it would cover the overlay.
            if (WantsHelpOverlay()) ShouldShowBubbleTip(kHintBarTip);
            run(kCmdNewProject);
            return ShowHelpOverlay();
        case MVWelcomeAction::OpenProject:
            if (answer.path.empty()) return run(kCmdOpenProject);
            // A recent file has its path already, so it is opened without asking for a file.
            session_.requests.Send(editor::AddFiles{{answer.path}});
            return;
        case MVWelcomeAction::OpenSample: return run(kCmdSampleProjects);
        case MVWelcomeAction::ShowGuide: return OpenHelpTopic("gettingstarted");
        case MVWelcomeAction::ShowVideos: return OpenPage("+animation/tutorial");
    }
}

void MVStartUp::ShowHelpOverlay() {
    const platform::Size size = window_.GetSize();
    if (!window_.IsCreated() || !WantsHelpOverlay() || size.w < kLeastOverlay.w || size.h < kLeastOverlay.h) return;
    // At a height of 800, widths from 960 to 1920 are accepted.
    if (size.w < kNarrowest * size.h || size.w > kWidest * size.h) return;
    // Returns the area of the tip's place in screen coordinates, because the places lie in
    // different views.
    const auto find = [this](const HelpTip& tip) {
        const platform::View* view = nullptr;
        switch (tip.place) {
            case HelpTip::Objects: view = controls_.GetObjects().GetView(); break;
            case HelpTip::Canvas: view = controls_.GetCanvas().GetView(); break;
            case HelpTip::PreviousKeyButton: view = controls_.GetCanvas().GetPreviousKeyButton(); break;
            case HelpTip::Timeline: view = controls_.GetTimeline().GetView(); break;
            case HelpTip::Command: return toolBar_.GetCommandRect(tip.command);
        }
        const platform::Point corner = view->toScreen({0, 0});
        return platform::Rect{corner.x, corner.y, view->bounds().w, view->bounds().h};
    };
    helpTips_.clear();
    const platform::Point content = window_.GetView()->toScreen({0, 0});
    for (const HelpTip& tip : kHelpTips) {
        const platform::Rect place = find(tip);
        if (place.empty()) continue;  // the place isn't visible
        // Turns the point into a fraction of the window. A place at x = 200, 400 wide, with tip.x
        // = 0.6 and the content at 40 gives (200 + 240 - 40) / 1000 = 0.4 in a window 1000 wide.
        helpTips_.push_back({tip.text, (place.x + tip.x * place.w - content.x) / size.w,
                             (place.y + tip.y * place.h - content.y) / size.h});
    }
    helpOverlay_.ShowOver(window_, helpTips_);
}

bool MVStartUp::WantsLessons() { return CountRuns() < kRunsWithLessons && HasVideoLessons(); }

void MVStartUp::SampleOpened() {
    infoBar_.Hide();  // it may offer the samples
    // The lessons are offered right below if they are wanted, so the timer must not offer them a
    // second time.
    lessons_.stop();
    if (WantsLessons()) OfferLessons();
}

void MVStartUp::OfferLessons() {
    infoBar_.Show("Чтобы помочь вам начать работу, у нас есть несколько онлайн-видеоуроков",
                  {{"Посмотреть уроки", kCmdVideoTutorials}});
}
