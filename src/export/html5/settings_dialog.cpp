/*
 * Shows the settings of the web page export in a property sheet, and a report when the export has
 * ended. Both pages of the sheet work on one copy of the settings, which replaces the caller's and
 * is stored when the sheet is accepted. The general page offers canvas sizes fitted to the shape
 * of the composition, and checks the folder and the size before it takes them over. The advanced
 * page hands parts of the copy to the dialogs of the encoders. The report's result tells whether
 * the user wants a preview.
 */
#include "export/html5/settings_dialog.h"

#include <algorithm>
#include <cmath>

#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/os/help.h"
#include "corelib/text/format.h"
#include "dialogs/file_panels.h"
#include "dialogs/jpeg_quality.h"
#include "dialogs/property_sheet.h"
#include "export/encoders/encoder_settings.h"
#include "export/encoders/mp3_options.h"
#include "export/pages/custom_size.h"
#include "gui/system_services.h"

namespace {

constexpr int kMostLoops = 100'000;
constexpr double kRow = 21;  // the height of all controls
// Ratios that differ by no more than this count as the same. It must stay above the rounding error
// of the stored ratio, which has four decimals: 16:9 comes back as 1.7778, about 0.00002 too high.
constexpr double kSameAspect = 0.001;

// These sizes are starting points: FitCanvas keeps one side of each and derives the other from the
// composition.
constexpr struct {
    LSize size;
    const char* name;
} kCanvasSizes[] = {
    {{320, 240}, "Очень низкий"}, {{640, 480}, "Низкий"},          {{1024, 768}, "Обычный"},
    {{1280, 720}, "Высокое"},     {{1920, 1080}, "Очень высокий"},
};

// Fits the composition's aspect ratio into the preset's size.
LSize FitCanvas(LSize preset, double aspect) {
    // Wide and square compositions keep the preset's width, upright ones its height; the other
    // side may exceed the preset. With 4:3, 1280 x 720 becomes 1280 x 960. With 9:16, 1920 x 1080
    // becomes 608 x 1080, as 607.5 is rounded up. An extreme ratio can round a side to 0, which
    // OnOK refuses.
    if (aspect >= 1) return {preset.width, static_cast<int>(std::lround(preset.width / aspect))};
    return {static_cast<int>(std::lround(preset.height * aspect)), preset.height};
}

// Holds two aspect ratios that must not be confused: `aspect_` belongs to the composition being
// exported, `settings_.aspect` to the one for which the stored canvas was chosen. The settings are
// changed in OnOK alone.
class LHtml5ExportGeneralPage : public LDialogPage {
public:
    LHtml5ExportGeneralPage(MVHtml5ExportSettings& settings, double aspect) : settings_(settings), aspect_(aspect) {}

protected:
    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic("html5export"); }

private:
    enum Control {
        kFolder = 30601,
        kFolderLabel,
        kBrowse,
        kSize = 30605,
        kSizeLabel,
        kOtherSize,
        kLoopsLabel = 30609,
        kLoops,
    };

    void FillCanvasSizeList(LSize selected, bool isTyped = false);
    LSize GetSize() const;

    MVHtml5ExportSettings& settings_;
    const double aspect_;
    // The position in this vector is the position in the pull-down list, so both are always
    // cleared and extended together.
    std::vector<LSize> sizes_;  // the sizes in the list
};

void LHtml5ExportGeneralPage::Build() {
    CreateStaticText(kFolderLabel, "Папка вывода:", {}, {18, 16, 249, kRow});
    CreateEdit(kFolder, {}, {275, 14, 257, kRow});
    CreateButton(kBrowse, "Обзор...", {}, {538, 14, 96, kRow});
    CreateStaticText(kSizeLabel, "Разрешение:", {}, {18, 48, 256, kRow});
    CreatePullDownList(kSize, {275, 46, 257, kRow});
    CreateButton(kOtherSize, "Другое...", {}, {538, 46, 96, kRow});
    CreateStaticText(kLoopsLabel, "Количество повторов композиции (0 неограниченное):", {}, {18, 78, 514, kRow});
    CreateUpDownInput(kLoops, {}, {538, 78, 96, kRow});
    SetControlText(kFolder, settings_.folder);
    // Needs the pull-down list, so it has to follow the creation of the controls.
    FillCanvasSizeList(settings_.canvas);
    SetSpinRange(kLoops, 0, kMostLoops);
    SetSpinValue(kLoops, settings_.loopCount);
}

// A stored size may come from a composition with another aspect ratio, so the preset that it was made from is selected,
// or one with the same width or height. A size that the user has typed is kept exactly, but for a composition of
// another shape only its longer side: a banner's size would leave most of an upright page empty.
void LHtml5ExportGeneralPage::FillCanvasSizeList(LSize selected, bool isTyped) {
    ClearPullDownList(kSize);
    sizes_.clear();
    int found = -1;
    const bool isPortrait = selected.width < selected.height;
    const auto add = [&](LSize size, const char* name) {
        AddPullDownListItem(kSize, FormatString("%d x %d - %s", size.width, size.height, name));
        sizes_.push_back(size);
    };
    for (const auto& [preset, name] : kCanvasSizes) {
        const LSize size = FitCanvas(preset, aspect_);
        // FitCanvas leaves one side of a preset as it is, so that side reveals where a stored size
        // came from. 1024 x 576, chosen for a 16:9 composition, has the width of the preset 1024 x
        // 768; for a 4:3 composition that entry is selected, and the canvas becomes 1024 x 768.
        const bool isOwnPreset = isPortrait ? preset.height == selected.height : preset.width == selected.width;
        const bool matches =
            isTyped ? size == selected : isOwnPreset || size.width == selected.width || size.height == selected.height;
        // Taken before the entry is added, so the count is the index that it will get. If several
        // entries match, the last one wins: for a 4:3 composition, 1024 x 480 matches both 640 x
        // 480 and 1024 x 768, and the latter is selected.
        if (matches) found = static_cast<int>(sizes_.size());
        add(size, name);
    }
    // No preset matches, so the size gets an entry of its own at the end of the list.
    if (found < 0) {
        found = static_cast<int>(sizes_.size());
        // A stored ratio of 0 means that the origin of the size isn't known; the size is then kept
        // as it is.
        const bool isOfOther = settings_.aspect > 0 && std::abs(settings_.aspect - aspect_) > kSameAspect;
        if (isOfOther && !isTyped) {
            // The square box makes FitCanvas keep the longer side for either orientation. A banner
            // of 728 x 90 gives 410 x 728 for a 9:16 composition.
            const int side = std::max(selected.width, selected.height);
            selected = FitCanvas({side, side}, aspect_);
        }
        add(selected, "Custom");
    }
    SetPullDownSelection(kSize, found);
}

LSize LHtml5ExportGeneralPage::GetSize() const {
    // The cast turns a negative index into a huge one, so the single comparison below covers both
    // a list without a selection and an index past the end.
    const auto selected = static_cast<size_t>(GetPullDownSelection(kSize));
    return selected < sizes_.size() ? sizes_[selected] : LSize();
}

void LHtml5ExportGeneralPage::OnCommand(int id, int notifyCode) {
    if (id == kBrowse) {
        // The variable is both the folder at which the panel starts and the place for its result.
        // The field changes only if the panel reports success.
        std::string folder = GetEditText(kFolder);
        if (ShowChooseFolderPanel(this, {.title = "Выберите папку вывода", .startFolder = folder}, folder)) {
            SetControlText(kFolder, folder);
        }
    } else if (id == kOtherSize) {
        // Rebuilding the list drops an earlier custom entry, so there is never more than one. A
        // typed size that equals a fitted preset selects that preset instead of adding an entry.
        // If the dialog is cancelled, the list stays as it was.
        if (const auto size = RunResolutionDialog(this, GetSize(), aspect_)) FillCanvasSizeList(*size, true);
    } else {
        LDialogPage::OnCommand(id, notifyCode);
    }
}

// All checks come before the first assignment, so a refused page leaves the settings untouched. A
// tip at the control concerned says what is wrong.
bool LHtml5ExportGeneralPage::OnOK() {
    const std::string folder = GetEditText(kFolder);
    // Only absolute paths are created. The result of the creation isn't needed, because the next
    // check finds out whether the folder can be used, whether it is new or old.
    if (folder.starts_with('/') && !FileExists(folder)) CreateFolderTree(folder);
    if (!folder.starts_with('/') || !IsFolderWritable(folder)) {
        ShowBubbleTip(kFolder, "Невозможно записать в выбранную папку");
        return false;
    }
    const LSize size = GetSize();
    if (size.width <= 0 || size.height <= 0) {
        ShowBubbleTip(kSize, "Выбрано недопустимое разрешение");
        return false;
    }
    settings_.folder = folder;
    settings_.canvas = size;
    // Stored together with the canvas, so that FillCanvasSizeList can tell next time whether the
    // size was meant for another shape.
    settings_.aspect = aspect_;
    settings_.loopCount = GetSpinValue(kLoops);
    return true;
}

// The check boxes are read in OnOK, whereas the dialogs behind the three buttons work on
// `settings_` while the page is still open.
class LHtml5ExportAdvancedPage : public LDialogPage {
public:
    explicit LHtml5ExportAdvancedPage(MVHtml5ExportSettings& settings) : settings_(settings) {}

protected:
    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic("html5export"); }

private:
    enum Control { kCodecs = 31600, kPictures = 31602, kVideo, kSound, kSaveVideo, kCacheFonts, kPressToPlay };

    MVHtml5ExportSettings& settings_;
};

void LHtml5ExportAdvancedPage::Build() {
    CreateGroupBox(kCodecs, "Настройки кодека", {18, 14, 616, 62});
    CreateButton(kPictures, "Изображение...", {}, {30, 40, 192, kRow});
    CreateButton(kVideo, "Видео...", {}, {228, 40, 193, kRow});
    CreateButton(kSound, "Звук...", {}, {427, 40, 193, kRow});
    CreateCheckBox(kSaveVideo, "Сохранить видеообъекты (без флажка видеообъекты и эффекты отбрасываются)",
                   {18, 86, 616, kRow});
    CreateCheckBox(kCacheFonts, "Сохранить ненадежные шрифты как растровые изображения", {18, 112, 616, kRow});
    CreateCheckBox(kPressToPlay, "Отобразить «Нажмите для воспроизведения» при использовании видео или аудио",
                   {18, 138, 616, kRow});
    SetCheck(kSaveVideo, settings_.saveVideo);
    SetCheck(kCacheFonts, settings_.cacheUnsafeFonts);
    SetCheck(kPressToPlay, settings_.usePressToPlay);
}

void LHtml5ExportAdvancedPage::OnCommand(int id, int notifyCode) {
    switch (id) {
        // These dialogs get parts of the copy that belongs to the sheet. If the sheet is
        // cancelled, the copy is dropped together with what they have changed in it.
        case kPictures: EditJpegQuality(this, settings_.images.jpegQuality); break;
        case kVideo: ShowEncoderSettingsDialog(this, settings_.video); break;
        case kSound: RunMp3OptionsDialog(this, settings_.sound); break;
        default: LDialogPage::OnCommand(id, notifyCode);
    }
}

bool LHtml5ExportAdvancedPage::OnOK() {
    settings_.saveVideo = IsChecked(kSaveVideo);
    settings_.cacheUnsafeFonts = IsChecked(kCacheFonts);
    settings_.usePressToPlay = IsChecked(kPressToPlay);
    return true;
}

// Gives the text for the type column of the report. Types that aren't listed, such as the default
// None of a problem, get the last text.
const char* GetTypeName(MVNodeType type) {
    switch (type) {
        case MVNodeType::CompositionObject: return "Композиция";
        case MVNodeType::ImageObject: return "Изображение";
        case MVNodeType::VideoObject: return "Видео";
        case MVNodeType::ShapeObject: return "Форма";
        case MVNodeType::TextObject: return "Текст";
        case MVNodeType::SoundObject: return "Звук";
        case MVNodeType::NullObject: return "Пустышка";
        default: return "Недопустимый";
    }
}

// Refers to the caller's folder and problems without copying them, so both must outlive the
// dialog. This holds because it runs modally within ShowHtml5ExportReport.
class LHtml5ExportReportDialog : public LDialog {
public:
    LHtml5ExportReportDialog(const std::string& folder, const std::vector<MVHtml5ExportProblem>& problems)
        : folder_(folder), problems_(problems) {}

protected:
    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override { OpenHelpTopic("html5exportreport"); }

private:
    enum Control { kProblemsLabel = 100, kProblems, kFolderLabel, kFolder, kQuestion };

    const std::string& folder_;
    const std::vector<MVHtml5ExportProblem>& problems_;
};

void LHtml5ExportReportDialog::Build() {
    constexpr double kListHeight = 200;
    const LLayoutSize line{.height = kRow, .verticalWeight = 0};
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    // Without problems neither the label nor the list is created, and the report consists of the
    // folder and the question.
    if (!problems_.empty()) {
        CreateStaticText(kProblemsLabel, "При экспорте возникли проблемы:");
        CreateListView(kProblems, {{.title = "Объект", .width = 15},
                                   {.title = "Тип", .width = 13},
                                   {.title = "Статус", .width = 10},
                                   {.title = "Детали", .width = 52, .stretches = true}});
        for (const MVHtml5ExportProblem& problem : problems_) {
            AddListViewRow(kProblems, {problem.object, GetTypeName(problem.type),
                                       problem.isSkipped ? "Пропущен" : "Изменено", problem.message});
        }
        rows.AddControl(kProblemsLabel, line);
        rows.AddControl(kProblems, {.height = kListHeight});
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    }
    CreateStaticText(kFolderLabel, "HTML5 файлы успешно сохранены в папку: ");
    CreateHyperLink(kFolder, folder_);
    CreateStaticText(kQuestion, "Вы хотите открыть предварительный просмотр в браузере?");
    LGUILayoutTable& place = rows.AddTable({.verticalWeight = 0});
    // The label is as wide as its text, so that the link follows it directly, like the end of the
    // sentence.
    place.AddControl(kFolderLabel, {GetControlTextWidth(kFolderLabel), kRow, 0, 0});
    place.AddControl(kFolder, line);
    rows.AddSpacer({.height = kButtonRowMargin, .verticalWeight = 0});
    rows.AddControl(kQuestion, line);

    CreateOkButton("Открыть предварительный просмотр");
    CreateCancelButton("Закрыть");
    CreateHelpButton();
    SetDefaultControl(kCommandOK);
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
    GetNativeWindow()->setFocus(FindControl(kCommandOK));  // otherwise the link would have the focus
}

void LHtml5ExportReportDialog::OnCommand(int id, int notifyCode) {
    // The link shows the folder and leaves the dialog open. All other commands, including those of
    // the buttons, go to the base class.
    if (id != kFolder) return LDialog::OnCommand(id, notifyCode);
    RevealInFinder(folder_);
}

}  // namespace

bool ShowHtml5ExportSettings(LWindow* owner, MVHtml5ExportSettings& settings, double aspect) {
    // The pages keep references to this copy, so it is declared before them and lives longer. The
    // caller's settings are replaced after the sheet has been accepted, and then stored.
    MVHtml5ExportSettings edited = settings;
    LHtml5ExportGeneralPage general(edited, aspect);
    LHtml5ExportAdvancedPage advanced(edited);
    LPropertySheet sheet;
    sheet.okTitle = "Сохранить";
    sheet.AddPage(general, {.width = 652, .height = 110, .title = "Основные"});
    sheet.AddPage(advanced, {.width = 652, .height = 164, .title = "Дополнительные"});
    if (!sheet.DoModal(owner, "Параметры экспорта HTML5")) return false;
    settings = edited;
    settings.Save();
    return true;
}

bool ShowHtml5ExportReport(LWindow* owner, const std::string& folder,
                           const std::vector<MVHtml5ExportProblem>& problems) {
    // The button for the preview is the OK button, so accepting the dialog means that the page is
    // to be opened.
    LHtml5ExportReportDialog dialog(folder, problems);
    return dialog.RunModal(owner, {.width = 880, .title = "Отчет экспорта HTML5"});
}
