/*
 * Lets the user choose the folder, format, quality and size for an export as separate pictures,
 * and checks the folder before the export goes on. Build fills the controls from the stored
 * picture settings, and OnOK writes them back only after each check has passed. The format,
 * quality and size lists keep their values as item data, so the settings don't depend on the
 * visible texts. The size list has a changing tail, a custom size and "Другое", and sizeIndex_
 * remembers the last real size in it. Methods that open a dialog look up the window again
 * afterwards, because the page may have closed meanwhile.
 */
#include "export/pages/image_sequence_page.h"

#include <algorithm>
#include <utility>

#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/os/help.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "export/pages/custom_size.h"
#include "export/settings/free_names.h"
#include "gui/paint/picture_ids.h"
#include "media/output/picture_kinds.h"
#include "platform/look.h"

namespace {

enum Control {
    kFormatLabel = 1001,
    kFormat,
    kQualityLabel,
    kQuality,
    kSizeLabel,
    kSize,
    kFolderLabel,
    kFolder,
    kBrowse,
    kDetect = 1011,
    kDetectHelp = 11031,
};

constexpr int kJpeg = 0, kJpeg2000 = 2;  // places in kPictureKinds

// Ordered from best to worst, because Build takes the first entry whose lowest value isn't above
// the stored quality. The last entry starts at 0 and so catches everything below 50.
constexpr struct {
    const char* name;
    int percent;
    int least;  // the lowest stored value for this entry
} kQualities[] = {{"Лучшее - 100%", 100, 100},
                  {"Высокое - 85%", 85, 85},
                  {"Среднее - 70%", 70, 70},
                  {"Низкое - 50%", 50, 50},
                  {"Плохое - 30%", 30, 0}};

// All sizes are in landscape form. Build swaps the sides for a portrait composition.
constexpr struct {
    LSize size;
    const char* name;
} kSizes[] = {{{854, 480}, "480p"},
              {{768, 576}, "ТВ PAL"},
              {{640, 480}, "ТВ NTSC"},
              {{1024, 576}, "ТВ широкоформат"},
              {{1280, 720}, "720p"},
              {{1920, 1080}, "HD 1080p"},
              {{2560, 1440}, "HD 1440p (2K)"},
              {{3840, 2160}, "HD 2160p (4K)"}};
// Also the index of the first item after the presets. AddCustomSize deletes from here on, so the
// presets must come first in the list.
constexpr int kPresetSizes = std::size(kSizes);
constexpr char kOtherSize[] = "Другое";
constexpr LSize kProposedSize{640, 480};

constexpr LWindowControls::ToolTip kToolTips[] = {
    {kBrowse, "Нажмите, чтобы выбрать путь к новой папке"},
    {kFormat, "Нажмите, чтобы выбрать другой выходной формат"},
    {kQuality, "Нажмите, чтобы выбрать другое качество на выходе"},
    {kSize, "Нажмите, чтобы выбрать другое выходное разрешение"},
    {kDetect, "Нажмите, чтобы определить разрешение видео"},
    {kDetectHelp, "Нажмите для получения дополнительной информации о разрешении видео"},
};

constexpr char kHeadline[] = "Morvane Редактор анимации";
constexpr double kRowHeight = platform::look::kHeight;

// Each item of the list stores its size in one number.
int64_t ToData(LSize size) { return int64_t{size.width} << 32 | size.height; }
// Reverses ToData: the width is in the upper 32 bits and the height in the lower 32. Sizes must
// not be negative, or the sign bits of the height would overwrite the width.
LSize FromData(int64_t data) { return {static_cast<int>(data >> 32), static_cast<int>(data & 0xFFFF'FFFF)}; }

// Gives 1 for landscape, -1 for portrait and 0 for a square.
int GetShape(LSize size) { return size.width > size.height ? 1 : size.width < size.height ? -1 : 0; }

// The size that was chosen last. For a composition of another shape it keeps only its longer side: else much of the
// pictures would be black.
LSize GetLastSize(const MVExportSettings::Pictures& pictures, const MVExportSource& source) {
    const LSize size{pictures.width, pictures.height};
    const int longer = std::max(size.width, size.height);
    // With a stored 1920 x 1080 from a landscape composition and a new one of aspect 9:16, the box
    // is 1920 x 1920 and the result 1080 x 1920. With the same shape, the stored size is used even
    // if the aspect differs.
    if (pictures.shape == GetShape(source.size)) return size;
    return FitSizeKeepingAspect({source.aspect.width, source.aspect.height}, {longer, longer});
}

// Hidden entries and the "__MACOSX" folder don't count, so a folder with nothing but .DS_Store is
// treated as empty and the user isn't asked about overwriting.
bool HasFiles(const std::string& folder) {
    for (LDirectoryIterator entry(folder); entry.Next();) {
        if (!entry.Name().starts_with('.') && !entry.Name().starts_with("__MACOSX")) return true;
    }
    return false;
}

}  // namespace

// Building

void LImageSequenceExportPage::Build() {
    const MVExportSettings::Pictures& pictures = context_.settings.pictures;
    CreateStaticText(kFolderLabel, "Сохранить файл в:");
    CreateEdit(kFolder);
    SetControlText(kFolder, MakeUniqueFileName(pictures.folder));
    CreateButton(kBrowse, "Обзор...");

    CreateStaticText(kFormatLabel, "Формат:");
    CreatePullDownList(kFormat);
    const bool offersJpeg2000 = IsSplitVariantOn("CORVEXtest2kon", "CORVEXtest2koff");
    for (int i = 0; const LPictureKind& kind : kPictureKinds) {
        // The item data is the place in kPictureKinds, not the row in the list. Leaving out JPEG
        // 2000 therefore moves later rows up without changing the number that is stored for them.
        if (i != kJpeg2000 || offersJpeg2000) AddPullDownListItem(kFormat, kind.name, i);
        ++i;
    }
    // A stored format that isn't offered gives a negative index, which becomes 0, the first
    // format.
    SetPullDownSelection(kFormat, std::max(FindPullDownItemByData(kFormat, pictures.format), 0));

    CreateStaticText(kQualityLabel, "Качество:");
    CreatePullDownList(kQuality);
    for (const auto& quality : kQualities) AddPullDownListItem(kQuality, quality.name, quality.percent);
    // A stored 90 skips the 100 entry and selects 85; a stored 60 selects 50. The stored value
    // needn't equal an entry.
    const auto* const quality =
        std::ranges::find_if(kQualities, [&](const auto& each) { return pictures.quality >= each.least; });
    // Only a negative quality matches no entry. The search then ends behind the table, and the
    // minimum brings it back to the last entry.
    SetPullDownSelection(kQuality, static_cast<int>(std::min(quality, std::end(kQualities) - 1) - kQualities));

    CreateStaticText(kSizeLabel, "Разрешение:");
    CreatePullDownList(kSize);
    const LSize composition = context_.source.size;
    for (auto [size, name] : kSizes) {
        // The loop works on copies, so kSizes stays as it is. For a portrait composition "HD
        // 1080p" is offered as 1080 x 1920; a square one gets the landscape sizes.
        if (GetShape(composition) < 0) std::swap(size.width, size.height);
        AddPullDownListItem(kSize, FormatString("%d x %d - %s", size.width, size.height, name), ToData(size));
    }
    AddPullDownListItem(kSize, kOtherSize);
    // This has to follow the filling of the list: SelectSize searches the items, and a size that
    // isn't among them is put between the presets and "Другое".
    SelectSize(GetLastSize(pictures, context_.source));

    CreateButton(kDetect, "Определить...");
    CreateButton(kDetectHelp, "", {.image = LPicture::SmallHelp, .flat = true});
    SetToolTips(kToolTips);
    BuildLayout();
}

void LImageSequenceExportPage::BuildLayout() {
    double labelWidth = 0;
    for (const int id : {kFolderLabel, kFormatLabel, kQualityLabel, kSizeLabel})
        labelWidth = std::max(labelWidth, GetControlTextWidth(id));
    // Both buttons get the same width, so that the fields to their left can end at the same place.
    const double buttonWidth = std::max(GetButtonWidth(kBrowse), GetButtonWidth(kDetect));
    const LLayoutSize label{labelWidth, kRowHeight, 0, 0}, field{.height = kRowHeight, .verticalWeight = 0},
        button{buttonWidth, kRowHeight, 0, 0}, help{kRowHeight, kRowHeight, 0, 0};

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    const auto addRow = [&](std::initializer_list<LGUILayoutTable::ControlCell> cells, double emptyEnd) {
        LGUILayoutTable& row = rows.AddTable({.verticalWeight = 0});
        row.AddLayoutItemsWithGaps(cells);
        if (emptyEnd > 0) row.AddSpacer({emptyEnd, 0, 0, 0});
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    };
    // Rows with fewer controls reserve the room of the missing ones: the folder row lacks the help
    // button, and the format and quality rows lack both buttons. This keeps all four fields
    // equally wide.
    const double helpRoom = kButtonGap + kRowHeight, endRoom = kButtonGap + buttonWidth + helpRoom;
    addRow({{kFolderLabel, label}, {kFolder, field}, {kBrowse, button}}, helpRoom);
    addRow({{kFormatLabel, label}, {kFormat, field}}, endRoom);
    addRow({{kQualityLabel, label}, {kQuality, field}}, endRoom);
    addRow({{kSizeLabel, label}, {kSize, field}, {kDetect, button}, {kDetectHelp, help}}, 0);
    rows.AddSpacer({});
    SetLayout(std::move(table));
}

void LImageSequenceExportPage::UpdateControls() {
    // Quality can be changed only for JPEG. For other formats the list is disabled but keeps its
    // selection, which OnOK still stores.
    EnableControl(kQuality, GetPullDownItemData(kFormat, GetPullDownSelection(kFormat)) == kJpeg);
}

// Sizes

void LImageSequenceExportPage::SelectSize(LSize size) {
    // The search covers an earlier custom size too, so choosing that size again selects the
    // existing item and adds no second one.
    const int index = FindPullDownItemByData(kSize, ToData(size));
    if (index < 0) return AddCustomSize(size);
    SetPullDownSelection(kSize, index);
    sizeIndex_ = index;
}

// Adds the size before "Другое", and removes an earlier custom size.
void LImageSequenceExportPage::AddCustomSize(LSize size) {
    while (GetPullDownItemCount(kSize) > kPresetSizes) DeletePullDownItem(kSize, GetPullDownItemCount(kSize) - 1);
    // With 8 presets the custom size gets index 8 and "Другое" moves to 9. A further custom size
    // first removes both of these, so there is never more than one.
    sizeIndex_ = AddPullDownListItem(kSize, FormatString("%d x %d", size.width, size.height), ToData(size));
    AddPullDownListItem(kSize, kOtherSize);
    SetPullDownSelection(kSize, sizeIndex_);
}

// Runs while "Другое" is selected in the list but sizeIndex_ still points to the previous size. A
// confirmed size replaces it through SelectSize; after a cancel the list goes back to it.
void LImageSequenceExportPage::AskForSize() {
    const LWindowId self = Id();
    const std::optional<LSize> size = RunResolutionDialog(this, kProposedSize);
    if (!FindWindow(self)) return;
    if (size) {
        SelectSize(*size);
    } else {
        SetPullDownSelection(kSize, sizeIndex_);
    }
}

// Commands and checks

void LImageSequenceExportPage::ShowHelp() { OpenHelpTopic("content_creatingclips"); }

void LImageSequenceExportPage::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kBrowse: return ChooseFolder();
        case kSize:
            // "Другое" is recognized by its text because its index changes when a custom size is
            // added. It must not reach sizeIndex_, which OnOK reads as a real size.
            if (GetPullDownText(kSize) == kOtherSize) return AskForSize();
            sizeIndex_ = GetPullDownSelection(kSize);
            return;
        // The size of the composition may match no preset; then SelectSize adds it as the custom
        // size.
        case kDetect: return SelectSize(context_.source.size);
        case kDetectHelp: return OpenHelpTopic("detectedformat");
        default: return LExportWizardPage::OnCommand(id, notifyCode);
    }
}

void LImageSequenceExportPage::ChooseFolder() {
    std::string folder = GetEditText(kFolder);
    const LWindowId self = Id();
    // The panel opens in the typed folder if that exists, otherwise in its parent, since the
    // proposed folder usually isn't created yet.
    const LFolderPanel panel{.title = "Выберите папку для хранения ваших изображений:",
                             .startFolder = IsFolder(folder) ? folder : GetParentFolder(folder)};
    if (ShowChooseFolderPanel(this, panel, folder) && FindWindow(self)) SetControlText(kFolder, folder);
}

// Returns true if the export may use this path, after asking about a folder that has files or
// doesn't exist. exists tells whether the folder was there before, so it stays false for one that
// is created here.
bool LImageSequenceExportPage::PrepareFolder(const std::string& folder, bool& exists) {
    exists = IsFolder(folder);
    if (exists) {
        return !HasFiles(folder) ||
               ConfirmBox(this,
                          "Папка назначения не пустая. Сохранение последовательности изображений в эту папку может "
                          "перезаписать существующие файлы. Продолжить?",
                          kHeadline, "Продолжить");
    }
    if (FileExists(folder)) return true;  // it is a file, which OnOK reports
    LMessageBox question{.message = kHeadline,
                         .detail = "Папка назначения не существует. Создать ее?",
                         .buttons = {"Создать папку", "Отмена"}};
    // 1 stands for the first button, "Создать папку". Any other answer keeps the user on the page.
    if (question.DoModal(this) != 1) return false;
    CreateFolderTree(folder);
    return true;
}

bool LImageSequenceExportPage::OnOK() {
    std::string folder(TrimWhitespace(GetEditText(kFolder)));
    if (folder.empty()) {
        ShowBubbleTip(kFolder, "Пожалуйста, введите правильное имя файла.", "Требуется имя файла");
        return false;
    }
    // A name without a leading slash is taken as relative to the default export folder, so
    // "frames" becomes a folder inside it.
    if (folder[0] != '/') folder = JoinPath(GetDefaultExportFolder(), folder);

    const LWindowId self = Id();
    bool exists = false;
    // PrepareFolder may show a question, so the window is checked after it and before anything
    // else uses the page.
    if (!PrepareFolder(folder, exists) || !FindWindow(self)) return false;
    // This comes after the folder is created, and also stops a path that turned out to be a file.
    if (!IsFolderWritable(folder)) {
        ShowError(this, "Указанная папка не может быть записана в:\n" + folder);
        return false;
    }
    // Reads the remembered index rather than the list's selection, which could be "Другое", an
    // item without a size.
    const LSize size = FromData(GetPullDownItemData(kSize, sizeIndex_));
    MVExportSettings::Pictures& pictures = context_.settings.pictures;
    pictures.folder = folder;
    pictures.folderExists = exists;
    pictures.format = static_cast<int>(GetPullDownItemData(kFormat, GetPullDownSelection(kFormat)));
    pictures.quality = static_cast<int>(GetPullDownItemData(kQuality, GetPullDownSelection(kQuality)));
    pictures.width = size.width;
    pictures.height = size.height;
    // The shape of the composition, not of the chosen size: GetLastSize compares it with the next
    // composition to decide whether the size can be reused unchanged.
    pictures.shape = GetShape(context_.source.size);
    return true;
}
