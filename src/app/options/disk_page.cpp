/*
 * Lets the user choose the folder of the media cache, how much of the cache survives a quit, and
 * where converted videos go. Build creates the controls, fills them from the settings and places
 * them in nested tables. While the page is open, OnCommand and ChooseFolder change only what the
 * controls show, except for the button that clears the cache at once. OnOK reads the controls
 * again and stores them without testing the folders, so it relies on IsValid having accepted both.
 */
#include "app/options/disk_page.h"

#include <algorithm>

#include "app/options/options_page.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "project/app_settings.h"

namespace {

enum Control {
    kCacheGroup = 27601,
    kCacheLabel = 27603,
    kCacheFolder,
    kBrowseCache,
    kClearCache = 27608,
    kKeepsCache = 27610,
    kKeptMegabytes,
    kMediaGroup = 27613,
    kVideoLabel = 27615,
    kVideoFolder,
    kBrowseVideo,
};

constexpr int kMostMegabytes = 1'000'000, kMegabyteStep = 100;
constexpr double kNumberWidth = 96, kLabelWidth = 190, kFieldWidth = 280;
constexpr char kNotWritable[] = "Невозможно записать в выбранную папку";

// One number also carries the state of the check box: 0 means that nothing is kept, and any other
// value is the limit. If nothing is stored, the default is kUsualCacheMegabytes, so the box starts
// out checked if that isn't 0.
int ReadKeptMegabytes() { return ReadSettingInt("Settings", "KeptCacheSize", kUsualCacheMegabytes); }

}  // namespace

void LOptionsDiskPage::Build() {
    CreateGroupBox(kCacheGroup, "Кэш");
    CreateStaticText(kCacheLabel, "Папка кэша:");
    CreateEdit(kCacheFolder);
    SetControlText(kCacheFolder, GetDefaultCacheFolder());
    CreateButton(kBrowseCache, "Обзор...");
    // The flag is kept because the layout below has to make the same choice: without the button
    // there is nothing to measure or to place.
    const bool canClear = IsVariantOn("Btnforclearcache");
    if (canClear) CreateButton(kClearCache, "Очистка неиспользуемых файлов");
    CreateCheckBox(kKeepsCache, "Сохранять последние файлы кэша при выходе из приложения (МБ):");
    SetCheck(kKeepsCache, ReadKeptMegabytes() != 0);
    CreateUpDownInput(kKeptMegabytes);
    SetSpinRange(kKeptMegabytes, 0, kMostMegabytes, kMegabyteStep);
    SetSpinValue(kKeptMegabytes, ReadKeptMegabytes());
    CreateGroupBox(kMediaGroup, "Конвертация медиа");
    CreateStaticText(kVideoLabel, "Сохранять видеофайлы в:");
    CreateEdit(kVideoFolder);
    SetControlText(kVideoFolder, GetConvertedVideoFolder());
    CreateButton(kBrowseVideo, "Обзор...");

    auto table = std::make_unique<LGUILayoutTable>(this);
    table->margins = {kDialogMargin, kDialogMargin, kDialogMargin, kDialogMargin};
    // Both groups use this row, so that their labels and fields have equal widths. Only the field
    // has a horizontal weight, so it alone takes up spare width. The browse button is measured by
    // its id, which is why the controls are created before the table.
    const auto addFolder = [this](LGUILayoutTable& box, int label, int field, int browse) {
        box.AddLayoutItemsWithGaps(
            {{label, {kLabelWidth, kButtonHeight, 0, 0}},
             {field, {kFieldWidth, kButtonHeight, 100, 0}},
             {browse, {std::max(kButtonMinWidth, GetButtonWidth(browse)), kButtonHeight, 0, 0}}});
    };
    LGUILayoutTable& cache = table->AddGroupBox(kCacheGroup);
    addFolder(cache, kCacheLabel, kCacheFolder, kBrowseCache);
    cache.AddGapRow();
    if (canClear) {
        cache.NewRow();
        // A folder row has three items and two gaps between them, hence the span of five columns.
        cache.AddControl(kClearCache, {.width = GetButtonWidth(kClearCache),
                                       .height = kButtonHeight,
                                       .horizontalWeight = 0,
                                       .verticalWeight = 0,
                                       .horizontalAlign = LLayoutSize::End,
                                       .columnSpan = 5});
        cache.AddGapRow();
    }
    cache.NewRow();
    LGUILayoutTable& kept = cache.AddHBox({.columnSpan = 5});
    kept.AddLayoutItemsWithGaps({{kKeepsCache, {GetButtonWidth(kKeepsCache), kButtonHeight, 100, 0}},
                                 {kKeptMegabytes, {kNumberWidth, kButtonHeight, 0, 0}}});
    table->AddGapRow();
    table->NewRow();
    addFolder(table->AddGroupBox(kMediaGroup), kVideoLabel, kVideoFolder, kBrowseVideo);
    SetLayout(std::move(table));
}

void LOptionsDiskPage::UpdateControls() { EnableControl(kKeptMegabytes, IsChecked(kKeepsCache)); }

void LOptionsDiskPage::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kBrowseCache: return ChooseFolder(kCacheFolder, "Выберите папку кэша");
        case kBrowseVideo: return ChooseFolder(kVideoFolder, "Выберите папку для преобразованных видеофайлов");
        case kClearCache: return ShowBubbleTip(id, FormatString("Удалено файлов: %d", clearCache()));
        case kKeepsCache: {
            const int kept = ReadKeptMegabytes();
            // Clearing the box shows 0; checking it brings back the stored size, or the usual one
            // if 0 is stored. With 500 stored, clearing and checking again gives 0 and then 500,
            // and a number typed before that is lost.
            SetSpinValue(kKeptMegabytes, !IsChecked(kKeepsCache) ? 0 : kept ? kept : kUsualCacheMegabytes);
            break;
        }
        default: break;
    }
    LDialogPage::OnCommand(id, notifyCode);
}

void LOptionsDiskPage::ChooseFolder(int field, const char* title) {
    std::string folder = GetEditText(field);
    // The page can be closed while the panel is open. The id is therefore copied first and looked
    // up afterwards, before the page is used again.
    const LWindowId self = Id();
    if (!ShowChooseFolderPanel(this, {.title = title, .startFolder = folder}, folder) || !FindWindow(self)) return;
    if (!IsFolderWritable(folder)) return ShowMessage(this, kNotWritable);
    SetControlText(field, folder);
}

bool LOptionsDiskPage::IsValid() {
    for (const int field : {kCacheFolder, kVideoFolder}) {
        const std::string folder = GetEditText(field);
        const bool isWhole = folder.starts_with('/');
        // Missing folders are created first, so that a new path can pass the test for writing.
        // Only absolute paths get this far; empty text fails like a relative path. The loop stops
        // at the first bad field, by which time the folder of an earlier field may already have
        // been created.
        if (isWhole) CreateFolderTree(folder);
        if (isWhole && IsFolderWritable(folder)) continue;
        ShowBubbleTip(field, kNotWritable);
        return false;
    }
    return true;
}

bool LOptionsDiskPage::OnOK() {
    // A checked box with 0 beside it passes on the same 0 as a cleared box.
    SetKeptCacheSize(IsChecked(kKeepsCache) ? GetSpinValue(kKeptMegabytes) : 0);
    WriteSetting("Settings", "ConvertedVideoFolder", GetEditText(kVideoFolder));
    if (SetDefaultCacheFolder(GetEditText(kCacheFolder))) TellToRestart(*this);
    return true;
}

void LOptionsDiskPage::ShowHelp() { OpenHelpTopic("disk"); }
