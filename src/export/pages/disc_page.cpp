/*
 * Lets the user set up a disc: its name, a drive or an image file, and the encoding of the video.
 * One of three panels is shown, depending on the destination: the video page for data discs, or
 * the panel for DVD or Blu-ray video. The destination may change between visits, so entering the
 * page refills the drive list, the presets and the layout. The layout depends on the selected
 * drive and the folder, which is why changes to either end in BuildLayout. Name, folder and panel
 * values reach the settings in OnOK, after the checks; the drive is also stored as soon as it is
 * picked.
 */
#include "export/pages/disc_page.h"

#include <algorithm>

#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/help.h"
#include "corelib/text/strings.h"
#include "corelib/text/unicode.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "disc/burner/drive_options.h"
#include "export/settings/free_names.h"
#include "gui/paint/picture_ids.h"
#include "media/output/output_limits.h"

namespace {

// The gap after kDrive (11307) leaves room for the ids 11308 to 11315, which the panels in
// disc_panels.cpp use for their own controls.
enum Control {
    kNameLabel = 11304,
    kName,
    kDriveLabel,
    kDrive,
    kFolderLabel = 11317,
    kFolder,
    kFolderButton,
    kRemember = 11321,
    kMegabytesLabel,
    kMegabytes,
    kFreeSpace,
};

constexpr int kNoDrive = MVExportSettings::kNoDrive;
constexpr char kImageExtension[] = ".iso";
constexpr double kRowHeight = kDiscRowHeight;

bool IsBluray(const MVExportSettings& settings) {
    return settings.destination == MVDestination::BlurayVideo || settings.destination == MVDestination::BlurayData;
}

// Video discs have restricted names and a size estimate on this page. For data discs, the video
// page takes over the settings.
bool IsForPlayers(const MVExportSettings& settings) {
    return settings.destination == MVDestination::DvdVideo || settings.destination == MVDestination::BlurayVideo;
}

// True if players accept the name. Data discs may have any name.
bool IsNameForPlayers(const std::string& name) {
    // An empty name passes this test, so OnOK calls CheckName first.
    constexpr char kLetters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_ ";
    return name.find_first_not_of(kLetters) == std::string::npos;
}

// Spells Russian letters in Latin ones and puts "_" for whatever else players don't accept. For
// example, "Жук-2" becomes "Zhuk_2". The result may be longer than the name, as "Щ" alone gives
// "Sch".
std::string MakeNameForPlayers(std::string_view name) {
    // Indexed by the distance from "а", so the 32 entries must stay in the order of the alphabet.
    // The two empty ones are the hard and the soft sign, which vanish. "ё" has no entry because
    // its code lies outside the range from "а" to "я".
    constexpr const char* kRussian[] = {"a",  "b",  "v",  "g",   "d", "e", "zh", "z", "i",  "y", "k",
                                        "l",  "m",  "n",  "o",   "p", "r", "s",  "t", "u",  "f", "h",
                                        "ts", "ch", "sh", "sch", "",  "y", "",   "e", "yu", "ya"};
    std::string latin;
    while (!name.empty()) {
        // Text that can't be decoded counts as "_", so it can't stop the conversion.
        const char32_t letter = TakeCharacter(name).value_or(U'_');
        const bool isCapital = letter >= U'А' && letter <= U'Я';
        if (isCapital || (letter >= U'а' && letter <= U'я')) {
            std::string spelling = kRussian[letter - (isCapital ? U'А' : U'а')];
            // Only the first Latin letter becomes a capital: "Ж" gives "Zh". The signs without a
            // spelling have no first letter to change.
            if (isCapital && !spelling.empty()) spelling[0] = static_cast<char>(spelling[0] - 'a' + 'A');
            latin += spelling;
        } else if (letter == U'Ё' || letter == U'ё') {
            latin += letter == U'Ё' ? 'E' : 'e';
        } else {
            // The cast cuts off the upper bits, so the result counts only if the letter is below
            // 0x80. Without that test "Ł" (0x141) would turn into "A" (0x41).
            const std::string same(1, static_cast<char>(letter));
            latin += letter < 0x80 && IsNameForPlayers(same) ? same : "_";
        }
    }
    return latin;
}

// These return the bit rate of video and sound together, in kbit/s.

int GetBitrate(const MVExportSettings::DiscVideo& dvd, int64_t length) {
    // A copy, so the computation can't alter the maximum in the settings.
    int peak = dvd.maxBitrate;
    const int average =
        dvd.autoBitrate ? ComputeDiscVideoBitrate(length, dvd.audioBitrate, peak, kDvdImageBytes) : dvd.averageBitrate;
    return average + dvd.audioBitrate;
}

// With a quality target there is no bit rate to read, so the estimate uses 6000 + 1536 = 7536
// kbit/s.
int GetBitrate(const LOutputSettings& bluray) {
    constexpr int kSound = 1536, kUsual = 6000;  // kUsual is for encoders that aim at a quality
    const LVideoQuality& video = bluray.m2ts.video;
    return (video.useQuality ? kUsual : video.bitrate) + kSound;
}

const char* GetDataPresets(const MVExportSettings& settings) {
    return IsBluray(settings) ? kBlurayDataPresets : kDvdDataPresets;
}

// Returns a reference so that StoreVideo can pass on the field itself. DVD and Blu-ray data discs
// each remember their own preset.
std::string& GetDataPreset(MVExportSettings& settings) {
    return (IsBluray(settings) ? settings.disc.bluray : settings.disc.dvd).dataPreset;
}

}  // namespace

LDiscExportPage::LDiscExportPage(const MVExportContext& context)
    : LExportWizardPage(context, MVExportStep::Disc),
      video_(context.settings, context.source, GetDataPresets(context.settings)),
      dvd_(context.settings.disc.dvd) {
    // Both panels report new bit rates here, so the size estimate is refreshed at once. The
    // callbacks must be set before the panels have buttons to press, because the panels call them
    // without a test.
    dvd_.changed = bluray_.changed = [this] { ShowVideoSize(); };
}

// Building

void LDiscExportPage::Build() {
    CreateStaticText(kNameLabel, "Имя диска:");
    CreateEdit(kName);
    CreateStaticText(kDriveLabel, "Дисковод:");
    CreatePullDownList(kDrive);
    SetToolTip(kDrive, "Нажмите, чтобы выбрать другой дисковод или для экспорта в виде изображения");
    CreateStaticText(kFolderLabel, "Сохранить в:");
    CreateHyperLink(kFolder, "");
    CreateButton(kFolderButton, "", {.image = LPicture::SmallOpenProject, .flat = true});
    for (const int id : {kFolder, kFolderButton}) SetToolTip(id, "Нажмите, чтобы сделать новое сохранение в папку");
    CreateHyperLink(kRemember, "Запомнить");
    SetToolTip(kRemember, "Нажмите, чтобы сохранить текущую папку по умолчанию");

    CreateStaticText(kMegabytesLabel, "Примерный размер файла:");
    CreateStaticText(kMegabytes, "");
    CreateStaticText(kFreeSpace, "");
    // The panels need their windows before the first BuildLayout, which measures their labels and
    // shows or hides them.
    for (LExportPanel* const panel : ListPanels()) panel->CreateAndFit(*this);
    const MVExportSettings::Disc& disc = context_.settings.disc;
    std::string folder = GetParentFolder(disc.imagePath);
    if (!IsFolder(folder)) folder = GetUserFolder(LUserFolder::Movies);
    // The order matters: SetFolder builds the layout, which reads the selected drive, so the list
    // must have an item by then. ProposeName then looks for a free name in the new folder.
    ShowDrives();
    SetFolder(folder);
    ProposeName(FileTitle(disc.imagePath));
    video_.SelectTemplate(GetDataPreset(context_.settings));
}

// Only the windows go away. The panels themselves are members and live as long as the page.
void LDiscExportPage::TearDown() {
    for (LExportPanel* const panel : ListPanels()) panel->DestroyWindow();
}

LExportPanel& LDiscExportPage::GetPanel() {
    switch (context_.settings.destination) {
        case MVDestination::DvdVideo: return dvd_;
        case MVDestination::BlurayVideo: return bluray_;
        default: return video_;
    }
}

// Builds the rows anew for the current destination and drive, and then shows just the controls
// that belong to them. Controls left out of the layout still exist, so they have to be hidden
// explicitly.
void LDiscExportPage::BuildLayout() {
    const bool isForPlayers = IsForPlayers(context_.settings);
    // All labels share one column, as wide as the widest label of the page, the video page and the
    // DVD panel, so that the fields line up across the panel's border.
    double labelWidth = std::max(video_.GetLabelColumnWidth(), dvd_.GetLabelColumnWidth());
    for (const int id : {kNameLabel, kDriveLabel, kFolderLabel, kMegabytesLabel})
        labelWidth = std::max(labelWidth, GetControlTextWidth(id));
    if (labelWidth > video_.GetLabelColumnWidth()) video_.SetLabelColumnWidth(labelWidth);
    dvd_.BuildLayout(labelWidth);
    bluray_.BuildLayout(labelWidth);
    const LLayoutSize label{labelWidth, kRowHeight, 0, 0}, field{.height = kRowHeight, .verticalWeight = 0},
        button{kRowHeight, kRowHeight, 0, 0};

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    const auto addRow = [&](std::initializer_list<LGUILayoutTable::ControlCell> cells) {
        LGUILayoutTable& row = rows.AddTable({.verticalWeight = 0});
        row.AddLayoutItemsWithGaps(cells);
        // Keeps the right edge free by the width of a button and its gap.
        row.AddSpacer({kButtonGap + kRowHeight, 0, 0, 0});
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    };
    addRow({{kNameLabel, label}, {kName, field}});
    addRow({{kDriveLabel, label}, {kDrive, field}});
    const bool makesImage = GetDrive() == kNoDrive;
    if (makesImage) {
        addRow({{kFolderLabel, label},
                {kFolderButton, button},
                {kFolder, field},
                {kRemember, {GetControlTextWidth(kRemember), kRowHeight, 0, 0}}});
    }
    LGUILayoutItem& panel = rows.Add(std::make_unique<LEmbeddedWindowItem>(GetPanel()));
    if (isForPlayers) {
        const int count = IsBluray(context_.settings) ? LBlurayDiscSettingsPanel::kRows : LDvdDiscSettingsPanel::kRows;
        // A video disc's panel has a fixed height, so that the size row comes right below it:
        // three rows for DVD, one for Blu-ray. For data discs the video page keeps its flexible
        // height.
        panel.size = {.height = count * (kRowHeight + kRowGap), .verticalWeight = 0};
        addRow({{kMegabytesLabel, label}, {kMegabytes, field}, {kFreeSpace, field}});
        ShowVideoSize();
        rows.AddSpacer({});
    }
    for (LExportPanel* const other : ListPanels()) other->ShowWindow(other == &GetPanel());
    for (const int id : {kMegabytesLabel, kMegabytes, kFreeSpace}) ShowControl(id, isForPlayers);
    for (const int id : {kFolderLabel, kFolder, kFolderButton}) ShowControl(id, makesImage);
    // There is nothing to remember if the folder is the default one already.
    ShowControl(kRemember, makesImage && folder_ != GetDefaultExportFolder());
    SetLayout(std::move(table));
    Relayout();
}

// Milliseconds times kbit/s gives bits, so no factor of 1000 is needed. For example, 600,000 ms at
// 5000 kbit/s are 3,000,000,000 bits or 375,000,000 bytes, about 357.6 MB.
double LDiscExportPage::GetMegabytes() const {
    constexpr double kMegabyte = 1 << 20;
    const int64_t length = context_.source.duration;
    const int bitrate =
        IsBluray(context_.settings) ? GetBitrate(bluray_.GetOutput()) : GetBitrate(dvd_.GetVideo(), length);
    return static_cast<double>(length) * bitrate / 8 / kMegabyte;
}

void LDiscExportPage::ShowVideoSize() { SetStaticText(kMegabytes, DescribeVideoSize(GetMegabytes())); }

// Drives

void LDiscExportPage::OnPageEntered() {
    LExportWizardPage::OnPageEntered();
    // The kind of disc may have changed.
    ShowDrives();
    // The template is selected again only if SetPresetList reports true. Otherwise the user's
    // choices on the video page stay as they are.
    if (video_.SetPresetList(GetDataPresets(context_.settings)))
        video_.SelectTemplate(GetDataPreset(context_.settings));
    // A name that was fine for a data disc may not suit a video disc. It is converted here, before
    // OnOK would reject it.
    if (IsForPlayers(context_.settings) && !IsNameForPlayers(GetName())) ProposeName(MakeNameForPlayers(GetName()));
    // The page gets its layout before the search for drives, which may keep a wait dialog open.
    BuildLayout();
    DetectRecorders();
}

void LDiscExportPage::DetectRecorders() {
    // The flag is set before the search starts, so the drives are scanned once per page, even if
    // the page is entered again meanwhile.
    if (std::exchange(hasDetected_, true)) return;
    // The page may be closed while the task runs. The id is kept in a local variable, and the
    // drives are collected in another one, so that no member is touched until the window has been
    // found again.
    const LWindowId self = Id();
    std::vector<LDiscDriveRecord> drives;
    (void)RunTask(this, {.title = "Обнаружение записывающих устройств", .delay = kWaitDelay}, [&](LTaskContext& task) {
        drives = ScanDrives(task);
        return LResult::Done;
    });
    if (!FindWindow(self)) return;
    drives_ = std::move(drives);
    ShowDrives();
    BuildLayout();
}

// Fills the list for the current kind of disc and selects the stored drive. The settings aren't
// changed, so a drive that is missing before the scan is selected once it has been found.
void LDiscExportPage::ShowDrives() {
    ClearPullDownList(kDrive);
    for (const LDiscDriveRecord& drive : drives_) {
        const LDiscDriveCaps& caps = drive.caps;
        // Blu-ray drives are offered for both kinds of disc, others only for DVDs. A drive that
        // writes just DVDs is thus missing from the list for Blu-ray.
        const bool isOffered =
            caps.bluray || (!IsBluray(context_.settings) && (caps.hdDvd || caps.CanWrite(LDiscFamily::Dvd)));
        if (isOffered) {
            AddPullDownListItem(kDrive, drive.vendor + " " + drive.product, drive.number);
        }
    }
    // The image file is always offered, so the list is never empty and GetDrive has an item to
    // read.
    AddPullDownListItem(kDrive, "Файл образа", kNoDrive);
    // If the stored drive isn't in the list, the first item is taken: a drive if one is offered,
    // else the image file.
    SetPullDownSelection(kDrive, std::max(FindPullDownItemByData(kDrive, context_.settings.disc.drive), 0));
}

int LDiscExportPage::GetDrive() const {
    return static_cast<int>(GetPullDownItemData(kDrive, GetPullDownSelection(kDrive)));
}

// Commands and checks

void LDiscExportPage::ShowHelp() { OpenHelpTopic("finalise_burning"); }

void LDiscExportPage::OnCommand(int id, int notifyCode) {
    switch (id) {
        // Stored at once, because ShowDrives selects the drive from the settings whenever it
        // refills the list.
        case kDrive: context_.settings.disc.drive = GetDrive(); return BuildLayout();
        case kFolder:
        case kFolderButton: return ChooseImagePath();
        case kRemember: context_.settings.RememberDefaultFolder(folder_); return BuildLayout();
        default: return LExportWizardPage::OnCommand(id, notifyCode);
    }
}

// Makes this the target folder and updates what depends on it: the free space, here and on the
// video page, and the link for remembering the folder, which BuildLayout shows or hides.
void LDiscExportPage::SetFolder(const std::string& folder) {
    folder_ = folder;
    SetStaticText(kFolder, folder);
    video_.SetFreeSpace(GetVolumeRoot(folder), GetFreeMegabytes(folder));
    SetStaticText(kFreeSpace, video_.GetFreeSpaceText());
    BuildLayout();
}

void LDiscExportPage::ChooseImagePath() {
    if (!CheckName()) return;
    std::string path = JoinPath(folder_, GetName(), kImageExtension);
    const LWindowId self = Id();
    // No other extension counts as a format here: disc images have just one.
    const auto accepts = [](const std::string&) { return false; };
    // The panel gets the extension without its dot. The page may be gone when the panel closes, so
    // its window is looked up before its controls are used.
    if (!ShowSavePanelInFolderOf(this, path, "Выбрать путь файла", kImageExtension + 1, accepts) || !FindWindow(self))
        return;
    // Only ".iso" is removed, since OnOK adds it again. "Film.iso" becomes "Film", but "Film.v2"
    // stays whole and is saved as "Film.v2.iso".
    SetControlText(kName, EqualNoCase(PathExtension(path), kImageExtension) ? FileTitle(path) : GetFileName(path));
    SetFolder(GetParentFolder(path));
}

void LDiscExportPage::ProposeName(const std::string& name) {
    // The name is made unique as an image file in folder_, and the field then shows it without the
    // extension.
    SetControlText(kName, FileTitle(MakeUniqueFileName(JoinPath(folder_, name), kImageExtension)));
}

std::string LDiscExportPage::GetName() const { return std::string(TrimWhitespace(GetEditText(kName))); }

// The disc's name is also used for the video and the image file.
bool LDiscExportPage::CheckName() {
    // An empty name is checked without the extension. With it, the check would see ".iso" and not
    // an empty name.
    const std::string name = GetName(), problem = CheckFileNameMessage(name.empty() ? name : name + kImageExtension);
    if (!problem.empty()) ShowBubbleTip(kName, problem, "Неверное имя файла");
    return problem.empty();
}

bool LDiscExportPage::OnOK() {
    MVExportSettings::Disc& disc = context_.settings.disc;
    if (!CheckName()) return false;
    // Checked again although OnPageEntered converts the name, because the user may have edited it
    // since.
    if (IsForPlayers(context_.settings) && !IsNameForPlayers(GetName())) {
        ShowError(this,
                  "Ваше имя диска содержит неправильные символы.\nВы можете использовать только латинские буквы для "
                  "названий DVD.\nПожалуйста, выберите другое имя для вашего диска.");
        return false;
    }
    const int drive = GetDrive();
    if (drive == kNoDrive) {
        // The result isn't needed: if the folder couldn't be created, the next check fails and the
        // user is told.
        if (!IsFolder(folder_)) CreateFolderTree(folder_);
        if (!IsFolderWritable(folder_)) {
            ShowError(this, "Указанная папка не может быть записана в:\n" + folder_);
            return false;
        }
        const LWindowId self = Id();
        // For data discs the size isn't estimated here; StoreVideo lets the video page check its
        // settings. The question may stay open while the page is closed, hence the search for the
        // window.
        const bool isConfirmed = !IsForPlayers(context_.settings) || video_.ConfirmSpace(this, GetMegabytes());
        if (!isConfirmed || !FindWindow(self)) return false;
    }
    // Comes before the other fields, so that name, path and drive stay unchanged if the video page
    // rejects its settings.
    if (!StoreVideo()) return false;
    disc.name = GetName();
    // Stored for real drives too, because Build takes the proposed folder and name from this path.
    disc.imagePath = JoinPath(folder_, disc.name, kImageExtension);
    disc.drive = drive;
    LDiscDriveOptions options;
    // The options are loaded first so that saving them changes the drive alone.
    options.Load();
    options.drive = drive;
    options.Save();
    return true;
}

// The panels for video discs can't fail. Blu-ray video goes to the general output settings, DVD
// video to those of the disc.
bool LDiscExportPage::StoreVideo() {
    MVExportSettings& settings = context_.settings;
    switch (settings.destination) {
        case MVDestination::DvdVideo: settings.disc.dvd = dvd_.GetVideo(); return true;
        case MVDestination::BlurayVideo: settings.output = bluray_.GetOutput(); return true;
        default: return video_.ValidateAndStore(GetDataPreset(settings));
    }
}
