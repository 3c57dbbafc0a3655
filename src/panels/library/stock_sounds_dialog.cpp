/*
 * Shows a folder tree, a list of sounds and a small player on a page, inside a dialog that mostly
 * forwards to it. Playing downloads a preview, imports it and hands it to the player, whose
 * notifications then update the buttons, the position and the level meter. Downloading decodes the
 * selected sounds and collects their paths in sounds while the window stays open. Run returns
 * these paths once the window has closed, in whatever way that happened.
 */
#include "panels/library/stock_sounds_dialog.h"

#include <algorithm>

#include "controls/lists/list_layout_item.h"
#include "corelib/files/path.h"
#include "corelib/os/help.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "gui/input/menu.h"
#include "gui/layout/layout_items.h"
#include "gui/paint/picture_ids.h"
#include "media/import_sound.h"
#include "panels/library/stock_sounds.h"

namespace {

// Controls and plain commands share these numbers, since OnCommand gets both in one switch.
// kFolderChosen, kChosen and kMenu are commands that have no control.
enum Control {
    kFolders = 105,
    kSounds,
    kFolderChosen,
    kPlay,
    kStop = 111,
    kDownload = 114,
    kFrame,
    kPosition,
    kName,
    kLevels,
    kChosen,
    kMenu,
};

// Indices into the list's columns, counted from 0 for the name. They must follow the order in
// which Build creates the columns.
enum Column { kComposer = 3, kPublisher, kStatus };
constexpr double kNarrowList = 0.6;  // at this level and below, the list has no room for these two columns

// The same text that FormatDurationTenths gives for 0, so the display doesn't jump when playing
// starts.
constexpr char kStart[] = "0:00:00.0";
constexpr platform::Size kWindow = {100, 31}, kLeastWindow = {85, 20};  // in character cells

}  // namespace

// The page

LStockSoundsPage::LStockSoundsPage()
    : library_(GetStockLibrary()),
      browser_(*this, library_,
               {.tree = kFolders,
                .list = kSounds,
                .command = kFolderChosen,
                .root = "Sounds",
                .loading = "Загрузка звуков",
                .section = "StockDialog",
                .firstFolder = "music",
                .firstSubfolder = "classic",
                .columns = 6}) {
    clearsOnBack = false;
    firstShare.weight = 33;  // leaves room for all columns of the list
}

void LStockSoundsPage::Build() {
    LBackButtonPage::Build();
    CreateTreeView(kFolders);
    CreateListView(kSounds,
                   {{.title = "Имя", .width = 17, .stretches = true},
                    {.title = "Длина", .width = 7},
                    {.title = "Размер (мб)", .width = 12},
                    {.title = "Композитор", .width = 12, .stretches = true},
                    {.title = "Издатель", .width = 10, .stretches = true},
                    {.title = "Загружено", .width = 12}},
                   {.sortable = true});
    SetListViewDefaultText(kSounds, "Выберите желаемые звуки и нажмите Скачать.");
    SetControlCommandId(kSounds, kChosen, LControlEvent::SelectionChange);
    // A double click plays the sound here, while in the clipart library it downloads.
    SetControlCommandId(kSounds, kPlay, LControlEvent::DoubleClick);
    SetControlCommandId(kSounds, kMenu, LControlEvent::RightClick);

    CreateGroupBox(kFrame, "Прослушать звук");
    CreateStaticText(kName, "", {.cut = LStaticTextFormat::CutEnd});
    CreateButton(kPlay, "", {.image = LPicture::Play, .toggle = true});
    CreateButton(kStop, "", {.image = LPicture::Stop});
    SetToolTip(kPlay, "Проиграть (Пробел)");
    SetToolTip(kStop, "Стоп");
    CreateStaticText(kPosition, kStart, {.valign = LStaticTextFormat::Middle});
    levels_.Attach(*this, kLevels);
    CreateButton(kDownload, "Скачать");

    // The list is on top, and below it a row with the player's group and the download button. That
    // row has vertical weight 0, so extra height goes to the list.
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    auto& list = rows.Add(std::make_unique<LListViewLayoutItem>(this, kSounds, LLayoutSize{}));
    for (const int column : {kComposer, kPublisher}) list.HideColumnFrom(column, kNarrowList);
    LGUILayoutTable& below = rows.AddHBox({.verticalWeight = 0});
    below.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, kButtonRowMargin};
    LGUILayoutTable& player = below.AddGroupBox(kFrame);
    player.AddControl(kName, {.height = kButtonHeight, .verticalWeight = 0});
    player.NewRow();
    LGUILayoutTable& buttons = player.AddHBox({.verticalWeight = 0});
    buttons.AddControl(kPlay, {UnitX(5), UnitY(2), 0, 0});
    buttons.AddControl(kStop, {UnitX(5), UnitY(2), 0, 0});
    buttons.AddSpacer({.width = kButtonGap, .horizontalWeight = 0});
    buttons.AddControl(kPosition, {.height = kButtonHeight, .verticalWeight = 0});
    player.NewRow();
    player.AddControl(kLevels, {.height = UnitY(2), .verticalWeight = 0});
    below.AddSpacer({.width = kDialogMargin, .horizontalWeight = 0});
    below.AddControl(kDownload, {.width = UnitX(16), .height = UnitY(2), .horizontalWeight = 0, .verticalWeight = 0});

    SetFirstContent(std::make_unique<LGUILayoutControlItem>(this, kFolders, LLayoutSize{}));
    // The references into the table stay valid up to here, because moving the pointer doesn't move
    // the table itself.
    SetSecondContent(std::move(table));
}

void LStockSoundsPage::TearDown() {
    // The player's notifications write to this page's controls, so it is stopped before the page
    // goes.
    player_.Stop();
    browser_.SaveSelection();
}

void LStockSoundsPage::UpdateControls() {
    const size_t selected = GetSelectedListRows(kSounds).size();
    // Without a selection there is nothing to play, so the preview ends too. Selecting another
    // sound instead lets it play on.
    if (selected == 0) StopPreview();
    EnableControl(kPlay, selected == 1);
    EnableControl(kStop, player_.IsPlaying());
    EnableControl(kDownload, selected >= 1);
    SetCheck(kPlay, player_.IsPlaying());
    // The decoded file decides the caption: if it exists, FetchStockSound returns at once and the
    // button merely adds the sound.
    const std::string path = GetStockSoundPath(library_, browser_.GetFolder(), browser_.GetSelectedName());
    SetButtonText(kDownload, selected >= 1 && FileExists(path) ? "Добавить" : "Скачать");
}

void LStockSoundsPage::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kFolderChosen:
            StopPreview();
            SetStaticText(kName, "");
            browser_.ShowFolder();
            return ShowSecondPane();
        case kPlay: return PlayPreview();
        case kStop: return StopPreview();
        case kDownload: return DownloadSelected();
        case kChosen: return;  // updates only the buttons
        case kMenu: return ShowMenu();
        default: LBackButtonPage::OnCommand(id, notifyCode);
    }
}

void LStockSoundsPage::ShowMenu() {
    LMenu menu;
    // DownloadSelected reads the selection itself, so the menu item takes the other selected rows
    // as well.
    menu.Add("Скачать", [this] { DownloadSelected(); }).enabled = GetListViewSelection(kSounds) >= 0;
    menu.ShowPopupMenuAtMouse(*this);
}

void LStockSoundsPage::PlayPreview() {
    const std::string name = browser_.GetSelectedName();
    if (name.empty()) return;
    // Silences the old sound before the wait. Pressing Play during playback therefore starts the
    // preview again.
    player_.Stop();
    SetStaticText(kName, "Загрузка ");
    LSoundSource sound;
    const LResult result = RunTask(this, {.title = "Загрузка файла", .delay = kWaitDelay}, [&](LTaskContext& task) {
        std::string path;
        const LResult fetched = FetchStockPreview(task, library_, browser_.GetFolder(), name, path);
        // The import returns the same kind of result as the download, so a file that can't be
        // imported shows the same error as one that can't be fetched.
        return fetched == LResult::Done ? ImportSoundFile(task, path, sound) : fetched;
    });
    // The window may have been closed while the task ran.
    if (!IsCreated()) return;
    // Replaces the loading text in each case, with the name or with nothing.
    SetStaticText(kName, result == LResult::Done ? name : "");
    if (result == LResult::Failed) {
        ShowError(this, "Произошла ошибка при попытке скачать файл.", "Ошибка загрузки");
    }
    if (result == LResult::Done && !player_.Play(sound)) {
        ShowError(this, "Проверьте, подключено ли устройство воспроизведения.", "Не удалось воспроизвести звук");
    }
}

void LStockSoundsPage::StopPreview() {
    player_.Stop();
    SetStaticText(kPosition, kStart);
}

void LStockSoundsPage::OnPlayStarted() { UpdateControls(); }

void LStockSoundsPage::OnPlayStopped() {
    // Sets the two buttons directly. UpdateControls would call StopPreview if nothing is selected,
    // and so stop the player from inside its own notification.
    levels_.ResetLevels();
    SetCheck(kPlay, false);
    EnableControl(kStop, false);
}

void LStockSoundsPage::OnPlayPosition(int64_t milliseconds) {
    SetStaticText(kPosition, FormatDurationTenths(milliseconds));
}

void LStockSoundsPage::OnPlayLevels(const LDBMultiChannel& levels) {
    levels_.SetLevels({levels.decibels.data(), levels.channels});
}

void LStockSoundsPage::DownloadSelected() {
    // Read once before the task, so that the whole selection is taken from the same folder.
    const std::string folder = browser_.GetFolder();
    const auto fetch = [&](LTaskContext& task, int row) {
        const std::string name = GetListItemText(kSounds, row);
        // Both checks must come before FetchStockSound, which creates these files.
        const bool isKept = library_.IsFetched(library_.GetFileName(folder, name));
        const bool isDecoded = FileExists(GetStockSoundPath(library_, folder, name));
        std::string path;
        const LResult result = FetchStockSound(task, library_, folder, name, path);
        if (result != LResult::Done) return result;
        // A decoded file is merely added. If there was just the encoded one, the status says that
        // it was loaded anew, and if there was neither, that it was loaded.
        SetListItemText(kSounds, row, kStatus, isDecoded ? "Добавлено" : isKept ? "Скачаны заново" : "Загружено");
        // A sound that is chosen twice is listed once.
        if (std::ranges::find(sounds, path) == sounds.end()) sounds.push_back(path);
        return result;
    };
    const LResult result = RunTask(this, {.title = "Загрузка..", .delay = kWaitDelay}, [&](LTaskContext& task) {
        LResult last = LResult::Done;
        // The first result other than Done skips the remaining rows, but the sounds before it stay
        // chosen. If the second of three fails, the first is kept and the third isn't tried.
        for (const int row : GetSelectedListRows(kSounds))
            if (last == LResult::Done) last = fetch(task, row);
        return last;
    });
    if (IsCreated() && result == LResult::Failed) {
        ShowError(this, "Произошла ошибка при попытке скачать файл.", "Ошибка загрузки");
    }
}

// The dialog

std::vector<std::string> LStockSoundsDialog::Run(LWindow* owner) {
    // The result isn't needed: sounds that were already downloaded count even if the user closes
    // the window with Cancel.
    OpenAsWindow(owner, "StockDialog", kWindow, kLeastWindow);
    return page_.sounds;
}

void LStockSoundsDialog::Build() {
    SetTitle("Звуковая библиотека Tessaly");
    page_.CreateAndFit(*this);
    page_.ShowWindow(true);
}

void LStockSoundsDialog::OnReady() {
    // Nothing has been chosen yet at this point, so Run returns an empty list.
    if (!page_.Open()) Cancel();
}

void LStockSoundsDialog::OnSize(platform::Size content) { page_.MoveWindow({0, 0, content.w, content.h}); }

bool LStockSoundsDialog::OnKeyDown(LKey key) {
    // Space plays from anywhere in the dialog. Returning true marks the key as handled.
    if (key != LKey(' ')) return LWindowDialog::OnKeyDown(key);
    page_.PlayPreview();
    return true;
}

void LStockSoundsDialog::ShowHelp() { OpenHelpTopic("soundlibrary"); }
