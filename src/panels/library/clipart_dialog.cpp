/*
 * Lets the user browse folders of pictures, preview the selected one and download it. The browser
 * serves the tree and the list and reports a new folder as kFolderChosen. Selecting a row runs
 * ShowPreview, which downloads in the preview control's background thread, while the button or a
 * double click runs DownloadSelected, which waits for the file in a task dialog. A finished
 * download stores its path in picture and then ends the dialog, and Run needs both to report a
 * choice.
 */
#include "panels/library/clipart_dialog.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "gui/windows/placement.h"

namespace {

// The last two are commands without a control. OnCommand receives them in the same switch as the
// ids of controls, so the numbers must not meet: the controls end at kProgress, which is 106.
enum Control { kFolders = 100, kPictures, kDownload, kFrame = 104, kPreview, kProgress, kFolderChosen = 200, kChosen };

constexpr double kTreeWidth = UnitX(25), kPreviewSide = UnitX(16), kMargin = kRowGap;
constexpr double kPaneWidth = kPreviewSide + 2 * kButtonHeight;  // for the part to the right of the list
constexpr double kMostCells = 120, kCellsHigh = 30;

// Also shows the progress below the preview.
class LDownloadPercentContext : public LQuietTaskContext {
public:
    LDownloadPercentContext(LTaskContext& inner, LWindow& window) : LQuietTaskContext(inner), window_(window) {}

    // Rounds to the nearest percent and stops at 100: 0.126 gives 13. The fraction is also handed
    // on, so that the wait dialog keeps its own progress.
    void SetProgress(double fraction) override {
        const int percent = std::min(100, static_cast<int>(fraction * 100 + 0.5));
        window_.SetStaticText(kProgress, FormatString("Загрузка %d%%", percent));
        inner_.SetProgress(fraction);
    }

private:
    LWindow& window_;
};

}  // namespace

// The browser is given library_, which is declared before it in the class and so is constructed
// first. Keep that order of the members.
LClipartDialog::LClipartDialog()
    : browser_(*this, library_,
               {.tree = kFolders,
                .list = kPictures,
                .command = kFolderChosen,
                .root = "Images",
                .loading = "Загрузка изображений...",
                .section = "ClipartDialog",
                .columns = 3}) {}

bool LClipartDialog::Run(LWindow* owner) {
    const double screen = GetScreenWorkArea(owner ? owner->GetNativeWindow() : nullptr).w;
    // The width is 120 cells, or as many as fit into the work area: if a cell were 8 wide, a
    // screen of 800 would give 100. Both size arguments of OpenAsWindow are the same here.
    const platform::Size size = {std::min(kMostCells, screen / kCellWidth), kCellsHigh};
    return OpenAsWindow(owner, "ClipartDialog", size, size) && !picture.empty();
}

void LClipartDialog::Build() {
    SetTitle("Клипарт-библиотека Tessaly");
    CreateTreeView(kFolders);
    CreateListView(kPictures,
                   {{.title = "Имя", .width = 12, .stretches = true},
                    {.title = "Размер (Байт)", .width = 13, .align = LStaticTextFormat::Right},
                    {.title = "Загружено", .width = 12}},
                   {.sortable = true});
    SetListViewDefaultText(kPictures, "Выберите понравившееся изображение и нажмите скачать.");
    SetControlCommandId(kPictures, kChosen, LControlEvent::SelectionChange);
    // A double click sends the button's own command, so it also works while the button is
    // disabled. DownloadSelected therefore checks the selection itself.
    SetControlCommandId(kPictures, kDownload, LControlEvent::DoubleClick);
    CreateGroupBox(kFrame, "Предпросмотр");
    preview_.Attach(*this, kPreview);
    CreateStaticText(kProgress, "", {.align = LStaticTextFormat::Centre});
    CreateButton(kDownload, "Скачать");
    SetDefaultButton(kDownload);
    CreateCancelButton();
}

void LClipartDialog::OnReady() {
    if (!browser_.Open()) Cancel();
}

// The tree and the right pane have fixed widths, and the list takes what is left between them.
void LClipartDialog::Layout(platform::Rect area) {
    const double list = area.w - kTreeWidth - kPaneWidth;
    SetControlRect(kFolders, {0, area.y, kTreeWidth, area.h});
    SetControlRect(kPictures, {kTreeWidth, area.y, list, area.h});

    // The frame and the preview share one centre line. The frame is wider by kButtonGap on both
    // sides, and the progress text starts one kMargin below it.
    const double frame = kPreviewSide + 2 * kButtonGap, centre = area.w - kPaneWidth / 2;
    const double top = area.y + kMargin, left = centre - kPreviewSide / 2;
    SetControlRect(kFrame, {centre - frame / 2, top, frame, kButtonHeight + kPreviewSide + kMargin});
    SetControlRect(kPreview, {left, top + kButtonHeight, kPreviewSide, kPreviewSide});
    SetControlRect(kProgress, {left, top + kButtonHeight + kPreviewSide + 2 * kMargin, kPreviewSide, kButtonHeight});

    const double button = MeasurePushButtonWidth("Скачать"), x = area.w - button - kDialogMargin;
    // The buttons are stacked upwards from the bottom edge, with Cancel the lowest.
    const double bottom = area.bottom() - kButtonHeight - kMargin;
    SetControlRect(kCommandCancel, {x, bottom, button, kButtonHeight});
    SetControlRect(kDownload, {x, bottom - kButtonHeight - kMargin, button, kButtonHeight});
}

void LClipartDialog::UpdateControls() { EnableControl(kDownload, GetSelectedListRows(kPictures).size() == 1); }

void LClipartDialog::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kFolderChosen: SetStaticText(kProgress, ""); return browser_.ShowFolder();
        case kChosen: return ShowPreview();
        case kDownload: return DownloadSelected();
        default: LWindowDialog::OnCommand(id, notifyCode);
    }
}

void LClipartDialog::ShowPreview() {
    const std::string name = browser_.GetSelectedName();
    if (name.empty()) return preview_.Clear();
    const std::string file = library_.GetPreviewName(browser_.GetFolder(), name);
    // The lambda runs in the background thread, so it holds copies of the library and the name
    // instead of this. Its path is dropped: the control loads the file from the local path given
    // as the first argument.
    preview_.ShowFile(library_.GetLocalPath(file), [library = library_, file](LTaskContext& task) {
        std::string path;
        return library.FetchFile(task, file, path);
    });
}

void LClipartDialog::DownloadSelected() {
    if (GetSelectedListRows(kPictures).size() != 1) return;
    const std::string name = browser_.GetSelectedName(), file = library_.GetFileName(browser_.GetFolder(), name);
    std::string path;
    const LResult result = RunTask(this, {.title = "Загрузка файла"}, [&](LTaskContext& wait) {
        LDownloadPercentContext task(wait, *this);
        task.SetStatusLine(name, 0);
        return library_.FetchFile(task, file, path);
    });
    // The window may have gone while the task was running, and then its controls can't be used.
    if (!IsCreated()) return;
    SetStaticText(kProgress, "");
    if (result == LResult::Failed) {
        ShowError(this, "Произошла ошибка при попытке скачать файл.", "Ошибка загрузки");
    }
    // A result that is neither Done nor Failed ends here without a message, and the dialog stays
    // open for another try.
    if (result != LResult::Done) return;
    browser_.SetStatus("Загружено");
    picture = path;
    EndDialog(kCommandOK);
}

void LClipartDialog::ShowHelp() { OpenHelpTopic("content_clipartlibrary"); }
