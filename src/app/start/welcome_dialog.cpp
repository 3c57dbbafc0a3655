/*
 * Runs the modal welcome window, which has a button for each way to begin and, if the recent list
 * isn't empty when it opens, a list of recent projects. Build creates the controls and Layout
 * places only the choices that Build made. Clicks reach OnCommand, which stores an answer and ends
 * the dialog, so that Run can return it. Skipping stores nothing, which leaves the default answer,
 * Close. A file-level pointer is set while the dialog runs, and lets CloseWelcomeDialog cancel it
 * from outside.
 */
#include <algorithm>

#include "app/program/web_links.h"
#include "app/start/welcome.h"
#include "corelib/files/path.h"
#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "gui/input/menu.h"
#include "gui/paint/picture_ids.h"
#include "gui/windows/dialog.h"

using platform::Rect;

namespace {

// The ids of controls are also the ids of the commands they send. The last one belongs to no
// control: it is only the command for a right click in the list.
enum Control {
    kShowsAtStart = 3000,
    kSkip,
    kNewProject,
    kOpenProject,
    kVideos,
    kOpenSample,
    kGuide,
    kRecentFiles,
    kOpenRecent,
    kListMenu = 4002,
};

struct Choice {
    int id;
    MVWelcomeAction action;
    const char* title;
    int picture;
};
// The order here is the order of the buttons from top to bottom. OnCommand looks ids up in this
// table, so a new row needs no case of its own there.
constexpr Choice kChoices[] = {
    {kNewProject, MVWelcomeAction::NewProject, "Новый проект", LPicture::NewProject},
    {kOpenProject, MVWelcomeAction::OpenProject, "Открыть проект", LPicture::OpenProject},
    {kOpenSample, MVWelcomeAction::OpenSample, "Открыть пример проекта", LPicture::SampleProject},
    {kVideos, MVWelcomeAction::ShowVideos, "Видео-уроки", LPicture::Lessons},
    {kGuide, MVWelcomeAction::ShowGuide, "Руководство по началу работы", LPicture::Help},
};

constexpr platform::Size kSize{800, 400}, kSizeWithoutFiles{500, 420};
constexpr double kMargin = kDialogMargin, kTop = UnitY(0.94);
constexpr double kBarHeight = kButtonHeight + 2 * kButtonRowMargin;

class LWelcomeDialog : public LDialog {
public:
    explicit LWelcomeDialog(LRecentFileList& recentFiles)
        : recentFiles_(recentFiles), hasRecentFiles_(!recentFiles.GetFiles().empty()) {}

    MVWelcomeAnswer Run(LWindow& owner) {
        const platform::Size size = hasRecentFiles_ ? kSize : kSizeWithoutFiles;
        CreateNativeWindow(size, platform::Window::Titled | platform::Window::Closable, false, &owner);
        DoModal(&owner, LPlacement::OnOwner);
        return answer_;
    }

protected:
    void Build() override {
        SetTitle("Добро пожаловать в Morvane");
        for (const Choice& choice : kChoices) {
            // Layout asks which buttons exist, so one left out here leaves no hole in the column.
            if (choice.id == kVideos && !HasVideoLessons()) continue;
            CreateButton(choice.id, choice.title, {.image = choice.picture, .flat = true, .text = LButtonFlags::Left});
        }
        if (hasRecentFiles_) {
            CreateListView(kRecentFiles,
                           {{.title = "Недавние проекты", .width = 22}, {.title = "Папка", .stretches = true}},
                           {.singleSelection = true});
            SetListViewDefaultText(kRecentFiles, "Нет недавних проектов");
            // A double click sends the same command as the Open button, so both take the same path
            // through OnCommand.
            SetControlCommandId(kRecentFiles, kOpenRecent, LControlEvent::DoubleClick);
            SetControlCommandId(kRecentFiles, kListMenu, LControlEvent::RightClick);
            ListRecentFiles();
            CreateButton(kOpenRecent, "Открыть");
        }
        CreateSeparator(kButtonRowLine);
        CreateCheckBox(kShowsAtStart, "Показывать этот диалог при запуске");
        SetCheck(kShowsAtStart, IsWelcomeEnabled());
        CreateButton(kSkip, "Пропустить");
        SetCancelButton(kSkip);
        SetDefaultControl(hasRecentFiles_ ? kRecentFiles : kNewProject);
    }

    void Layout(Rect area) override {
        const double bar = area.bottom() - kBarHeight;
        const double inside = area.w - 2 * kMargin;
        // With a list, the buttons get 38% of the width that remains after the gap, rounded down:
        // of 710 units they take 269. Without a list they take the full inner width.
        const double column = hasRecentFiles_ ? std::floor((inside - kButtonGap) * 0.38) : inside;
        const double height = bar - area.y - 2 * kTop;
        const auto isThere = [this](const Choice& choice) { return FindControl(choice.id) != nullptr; };
        const auto count = static_cast<double>(std::ranges::count_if(kChoices, isThere));
        // The buttons share the height that the gaps between them leave over. With a height of 300
        // and gaps of 6, five buttons get (300 - 24) / 5, rounded down to 55, and four get 70.
        const double button = std::floor((height - (count - 1) * kRowGap) / count);
        double y = area.y + kTop;
        for (const Choice& choice : kChoices) {
            if (!isThere(choice)) continue;
            SetControlRect(choice.id, {area.x + kMargin, y, column, button});
            y += button + kRowGap;
        }
        const double listLeft = area.x + kMargin + column + kButtonGap;
        SetControlRect(kRecentFiles, {listLeft, area.y + kTop, area.right() - kMargin - listLeft, height});

        SetControlRect(kButtonRowLine, {area.x, bar, area.w, 1});
        y = bar + kButtonRowMargin;
        SetControlRect(kShowsAtStart, {area.x + kMargin, y, GetButtonWidth(kShowsAtStart), kButtonHeight});
        double right = area.right() - kMargin;
        // Placed from the right edge to the left: first Open, then Skip. Without a recent list
        // there is no Open button, and Skip moves to the edge.
        for (const int id : {static_cast<int>(kOpenRecent), static_cast<int>(kSkip)}) {
            if (!FindControl(id)) continue;
            const double width = std::max(kButtonMinWidth, GetButtonWidth(id));
            SetControlRect(id, {right - width, y, width, kButtonHeight});
            right -= width + kButtonGap;
        }
    }

    void UpdateControls() override { EnableControl(kOpenRecent, GetListViewSelection(kRecentFiles) >= 0); }

    void OnCommand(int id, int notifyCode) override {
        const auto* const choice = std::ranges::find(kChoices, id, &Choice::id);
        // These answers carry no path, so a click on the button for opening a project tells the
        // caller that the user still has to choose one.
        if (choice != std::end(kChoices)) return Answer({choice->action});
        const int row = GetListViewSelection(kRecentFiles);
        switch (id) {
            // Saved at once, so the choice holds however the dialog is closed.
            case kShowsAtStart: return EnableWelcome(IsChecked(kShowsAtStart));
            case kSkip: return Cancel();
            case kOpenRecent:
                if (row >= 0) Answer({MVWelcomeAction::OpenProject, GetPath(row)});
                return;
            case kListMenu: return ShowListMenu(row);
            default: LDialog::OnCommand(id, notifyCode);
        }
    }

    void ShowHelp() override { OpenHelpTopic("welcome"); }

private:
    void Answer(const MVWelcomeAnswer& answer) {
        answer_ = answer;
        EndDialog(kCommandOK);
    }

    // Each row stores its index in the settings, which also list files that no longer exist.
    void ListRecentFiles() {
        DeleteAllListViewRows(kRecentFiles);
        // Counts skipped files too. If the second of three files is gone, the two rows store 0 and
        // 2.
        int64_t index = 0;
        for (const std::string& path : recentFiles_.GetFiles()) {
            if (AskForTimeOfChange(path) != 0)
                AddListViewRow(kRecentFiles, {FileTitle(path), GetParentFolder(path)}, index);
            ++index;
        }
    }

    // Turns a row into a path through the stored index, because row numbers and indexes differ
    // once a missing file has been skipped. An index past the end gives an empty path.
    std::string GetPath(int row) const {
        const auto index = static_cast<size_t>(GetListViewItemData(kRecentFiles, row));
        const std::vector<std::string> files = recentFiles_.GetFiles();
        return index < files.size() ? files[index] : "";
    }

    void ShowListMenu(int row) {
        LMenu menu;
        if (row >= 0) {
            // The index is read while the menu is being built. The rows are listed again after a
            // removal, since the indexes stored for later files no longer fit.
            menu.Add("Удалить", [this, index = static_cast<size_t>(GetListViewItemData(kRecentFiles, row))] {
                recentFiles_.RemoveRecentFile(index);
                ListRecentFiles();
            });
        }
        menu.Add("Удалить все", [this] {
            recentFiles_.Clear();
            ListRecentFiles();
        });
        menu.ShowPopupMenuAtMouse(*this);
    }

    LRecentFileList& recentFiles_;
    // Fixed at the start, so that the window size, Build and Layout agree even if the user empties
    // the list meanwhile. It counts missing files too, so the list can be there without rows and
    // show its default text.
    const bool hasRecentFiles_;
    MVWelcomeAnswer answer_;
};

LWelcomeDialog* openDialog;

}  // namespace

// Only a value that begins with 0 turns the welcome off; an empty one leaves it on.
bool IsWelcomeEnabled() { return !ReadSetting("Settings", "EnableWelcomeDialog").starts_with('0'); }
void EnableWelcome(bool enable) { WriteSetting("Settings", "EnableWelcomeDialog", enable ? "1" : "0"); }

bool HasVideoLessons() { return !BuildPageUrl("+animation/tutorial").empty(); }

MVWelcomeAnswer RunWelcomeDialog(LWindow& owner, LRecentFileList& recentFiles) {
    LWelcomeDialog dialog(recentFiles);
    openDialog = &dialog;
    const MVWelcomeAnswer answer = dialog.Run(owner);
    // Cleared before the dialog object goes out of scope, since the pointer would otherwise refer
    // to a destroyed dialog.
    openDialog = nullptr;
    return answer;
}

void CloseWelcomeDialog() {
    if (openDialog) openDialog->Cancel();
}
