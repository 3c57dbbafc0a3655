/*
 * Lets the user pick a template or set format, size, frame rate and encoder one by one, and shows
 * the outcome with a preview and a size estimate. Commands change the working copy `settings_`:
 * single changes end in SettingsChanged, which switches the template to "Другое", while a chosen
 * template goes through LoadTemplate. Both finish in ShowSettings, which fills the controls from
 * `settings_`. ValidateAndStore copies the result to `export_.output`, but `export_.lossless` is
 * changed at once. Build must run first, since the other steps need its controls, and then
 * SelectTemplate, which gives `settings_` its first contents.
 */
#include "export/pages/video_page.h"

#include <algorithm>
#include <cmath>

#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/message_box.h"
#include "export/encoders/encoder_settings.h"
#include "export/pages/export_page.h"
#include "export/settings/presets.h"
#include "gui/paint/picture_ids.h"
#include "platform/look.h"

namespace {

// The three help ids must stay consecutive and in the order of their articles, because OnCommand
// computes the article from the distance to kFormatHelp.
enum Control {
    kTemplateLabel = 11000,
    kFormatLabel,
    kSizeLabel,
    kRateLabel,
    kMegabytesLabel = 11008,
    kTemplate = 11010,
    kFormat,
    kSize,
    kRate,
    kResizeType = 11016,
    kResizeTypeLabel = 11021,
    kPreview = 11026,
    kFormatHelp = 11030,
    kSizeHelp,
    kRateHelp,
    kEncoder = 11040,
    kEncoderButton,
    kMegabytes = 11050,
    kFreeSpace,
};

// One line of the panel with a label and a list. Build creates the controls from these rows and
// takes the widest label as the width of the label column.
struct Row {
    int labelId;
    const char* label;
    int listId;
    const char* toolTip;
};
constexpr Row kRows[] = {
    {kTemplateLabel, "Шаблон:", kTemplate, "Нажмите, чтобы выбрать шаблонный экспорт"},
    {kFormatLabel, "Формат файла:", kFormat, "Нажмите, чтобы выбрать другой выходной формат"},
    {kSizeLabel, "Разрешение:", kSize, "Нажмите, чтобы выбрать другое разрешение"},
    {kResizeTypeLabel, "Широкоэкранный режим:", kResizeType, "Нажмите, чтобы выбрать метод широкоэкранной установки"},
    {kRateLabel, "Частота кадров:", kRate, "Нажмите, чтобы выбрать другую частоту кадров"},
};
// The position in this array is the value of `resizeType` in the settings, and
// LWidescreenPreview::Paint tests the same numbers. A new order would change the meaning of stored
// settings.
constexpr const char* kResizeTypes[] = {"Масштабировать c пропорциями", "Масштабировать и обрезать", "Растянуть"};
constexpr char kOther[] = "Другое";  // at the end of the lists

constexpr int kFirstArticle = 10230;  // the articles of the knowledge base for the help buttons
constexpr int kLosslessArticle = 10288;
// The states of `export_.lossless` besides 0, which means that copying isn't requested.
enum Lossless { kLosslessWanted = 1, kLosslessImpossible };

constexpr LSize kUsualSize{1920, 1080}, kProposedSize{640, 480};
constexpr char kSquareKey[] = "IsCustomSizeOfSquare";  // true if the user's own size is for a square composition
constexpr double kProposedRate = 25;
// The divisor is a double, since an integer division would give 29 instead of about 29.97003.
constexpr double kUsualRate = 30000 / 1001.0;  // of templates that need no particular rate

constexpr double kRowHeight = platform::look::kHeight;
constexpr double kFormatWidth = UnitX(11), kPreviewWidth = UnitX(16), kMegabytesWidth = UnitX(11);

constexpr LGuiColor kAround{48, 48, 48}, kVideo{135, 145, 154};

}  // namespace

// The preview

void LWidescreenPreview::SetMode(int resizeType) {
    mode_ = resizeType;
    Invalidate();
}

// The three modes show a wide video in a narrower picture or the reverse, using only two colours:
// kVideo for the video and kAround for what surrounds it or for the outline of the visible part.
void LWidescreenPreview::Paint(LPaintContext& context) {
    const double width = GetWidth(), height = GetHeight();
    const auto drawFrame = [&](double x, double y, double frameWidth, double frameHeight) {
        context.FrameRect(SolidBrush(kAround), nullptr, x, y, frameWidth - 1, frameHeight - 1, 1);
    };
    context.FillRect(mode_ == 0 ? kAround : kVideo, 0, 0, width, height);
    // The video keeps its shape and gets bars above and below. In a control 72 units high, it
    // covers 18 to 54.
    if (mode_ == 0) context.FillRect(kVideo, 0, height / 4, width, height / 2);
    // The video fills the whole height and is cut at the sides. The outline marks the middle half
    // that remains, so a quarter of the width is lost on the left and on the right.
    if (mode_ == 1) drawFrame(width / 4, 1, width / 2, height - 2);
    if (mode_ == 2) drawFrame(0, 0, width, height);
}

// Building

LVideoFileExportPage::LVideoFileExportPage(MVExportSettings& settings, const MVExportSource& source,
                                           std::string presetList)
    : export_(settings),
      source_(source),
      presetList_(std::move(presetList)),
      isPortable_(presetList_ == kPortablePresets) {}

// The labels must exist before their widths can be measured, and BuildLayout needs the measured
// width, so it comes last.
void LVideoFileExportPage::Build() {
    for (const Row& row : kRows) {
        CreateStaticText(row.labelId, row.label);
        CreatePullDownList(row.listId);
        SetToolTip(row.listId, row.toolTip);
    }
    FillPresetCombo(*this, kTemplate, presetList_);
    // In lossless mode this list can be empty. SelectFormat then finds no match and leaves the
    // settings alone.
    formats_ = ListVideoFileFormats(export_.losslessMode);
    for (const LVideoFileFormat& format : formats_) AddPullDownListItem(kFormat, format.extension);
    for (const char* const text : kResizeTypes) AddPullDownListItem(kResizeType, text);
    preview_.Attach(*this, kPreview);

    CreateHyperLink(kEncoder, "Расширенные параметры кодировщика");
    CreateButton(kEncoderButton, "", {.image = LPicture::Options, .flat = true});
    for (const int id : {kEncoder, kEncoderButton}) SetToolTip(id, "Щелкните, чтобы изменить настройки кодировщика");
    for (const int id : {kFormatHelp, kSizeHelp, kRateHelp}) {
        CreateButton(id, "", {.image = LPicture::SmallHelp, .flat = true});
        SetToolTip(id, "Щелкните, чтобы открыть раздел справки по данному пункту");
    }
    CreateStaticText(kMegabytesLabel, "Примерный размер файла:");
    CreateStaticText(kMegabytes, "");
    CreateStaticText(kFreeSpace, "");

    for (const Row& row : kRows) labelWidth_ = std::max(labelWidth_, GetControlTextWidth(row.labelId));
    labelWidth_ = std::max(labelWidth_, GetControlTextWidth(kMegabytesLabel));
    BuildLayout();
}

// Replaces the width measured in Build. The cells of the layout hold the width as a number, so the
// layout is built anew instead of being adjusted.
void LVideoFileExportPage::SetLabelColumnWidth(double width) {
    labelWidth_ = width;
    BuildLayout();
    Relayout();
}

void LVideoFileExportPage::BuildLayout() {
    const LLayoutSize label{labelWidth_, kRowHeight, 0, 0}, field{.height = kRowHeight, .verticalWeight = 0},
        button{kRowHeight, kRowHeight, 0, 0};
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    // Adds a row and the gap below it. Without a help button, a spacer of the same size takes its
    // place, so that the fields of all rows end at the same right edge.
    const auto addRow = [&](std::initializer_list<LGUILayoutTable::ControlCell> cells, int help = 0) {
        LGUILayoutTable& row = rows.AddTable({.verticalWeight = 0});
        row.AddLayoutItemsWithGaps(cells);
        row.AddSpacer({kButtonGap, 0, 0, 0});
        if (help) {
            row.AddControl(help, button);
        } else {
            row.AddSpacer(button);
        }
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    };
    addRow({{kTemplateLabel, label}, {kTemplate, field}});
    addRow({{kFormatLabel, label},
            {kFormat, {kFormatWidth, kRowHeight, 0, 0}},
            {kEncoderButton, button},
            {kEncoder, field}},
           kFormatHelp);
    addRow({{kSizeLabel, label}, {kSize, field}}, kSizeHelp);
    // The preview is three rows high and makes this row taller than the others.
    addRow({{kResizeTypeLabel, label}, {kResizeType, field}, {kPreview, {kPreviewWidth, 3 * kRowHeight, 0, 0}}});
    addRow({{kRateLabel, label}, {kRate, field}}, kRateHelp);
    addRow({{kMegabytesLabel, label}, {kMegabytes, {kMegabytesWidth, kRowHeight, 0, 0}}, {kFreeSpace, field}});
    rows.AddSpacer({});
    SetLayout(std::move(table));
}

// A video that is copied can't be changed, so these fields are disabled.
void LVideoFileExportPage::UpdateControls() {
    // The size list is missing here because its state also depends on the format.
    // ShowSizesAndRates sets it.
    for (const int id : {kTemplate, kRate}) EnableControl(id, !export_.losslessMode);
}

// Shows `settings_`. Changes by the user are stored there before they are shown.
void LVideoFileExportPage::ShowSettings() {
    // Shown from the settings and not from the list, since a template can bring another format
    // than the one selected.
    const std::string extension = GetOutputExtension(settings_);
    SelectPullDownText(kFormat, extension);
    ShowSizesAndRates();
    SetPullDownSelection(kResizeType, settings_.resizeType);
    preview_.SetMode(settings_.resizeType);

    SetStaticText(kEncoder, DescribeEncoder(settings_));
    const bool hasEncoderSettings = settings_.kind != LOutputKind::Dv;
    for (const int id : {kEncoder, kEncoderButton}) ShowControl(id, hasEncoderSettings);

    // Kept in a member because ValidateAndStore compares this estimate with the free space.
    megabytes_ = EstimateMegabytes(settings_, source_.duration);
    SetStaticText(kMegabytes, DescribeVideoSize(megabytes_));
    // Sent on each refresh, even if the extension is the same as before, so the receiver must cope
    // with repetitions.
    if (GetView()) SendMessageToWindow(*GetView(), LVideoFormatChosen{extension});
}

// Fills both lists anew, since the format decides what they offer. It also serves to undo a
// selection of "Другое" after a cancelled dialog, because it selects the values that are still in
// `settings_`.
void LVideoFileExportPage::ShowSizesAndRates() {
    // Formats with fixed frames offer just their own sizes and rates, so "Другое" is left out for
    // them.
    const bool isFixed = !GetFixedFrameFormats(settings_.kind).empty();
    sizes_ = ListVideoSizes(settings_, isPortable_, source_.size.width < source_.size.height);
    ClearPullDownList(kSize);
    for (const LSizeItem& item : sizes_) AddPullDownListItem(kSize, item.text);
    // Must follow the items of `sizes_`. Its index is then `sizes_.size()`, by which ChooseSize
    // recognizes it. The rates work the same way.
    if (!isFixed) AddPullDownListItem(kSize, kOther);
    SetPullDownSelection(kSize, FindVideoSize(sizes_, GetVideoSize(settings_)));
    EnableControl(kSize, HasSizeChoice(settings_) && !export_.losslessMode);

    rates_ = ListVideoRates(settings_, isPortable_);
    ClearPullDownList(kRate);
    for (const LFrameRateItem& item : rates_) AddPullDownListItem(kRate, item.text);
    if (!isFixed) AddPullDownListItem(kRate, kOther);
    SetPullDownSelection(kRate, FindVideoRate(rates_, GetVideoRate(settings_)));
}

// Operations for the surrounding page

bool LVideoFileExportPage::SetPresetList(const std::string& list) { return std::exchange(presetList_, list) != list; }

void LVideoFileExportPage::SelectTemplate(const std::string& presetId) {
    // An unknown preset gives -1, which becomes 0, so the first template is selected.
    SetPullDownSelection(kTemplate, std::max(FindPullDownItem(kTemplate, PresetDisplayNameFromId(presetId)), 0));
    settings_ = export_.output;
    settings_.losslessMode = export_.losslessMode;
    if (settings_.kind != LOutputKind::None) return ShowSettings();  // the user has chosen them earlier
    // MP4 is the starting point for an export without earlier settings. LoadTemplate then reads
    // the selected template over it.
    SelectUserProfile(settings_, LOutputKind::Mp4);
    LoadTemplate();
}

void LVideoFileExportPage::SetFreeSpace(const std::string& volume, int64_t megabytes) {
    // A name of one character, such as "/", would be hard to understand in the sentence, so
    // "device" is shown.
    volume_ = volume.size() == 1 ? "device" : volume;
    freeMegabytes_ = megabytes;
    // Exactly 1024 is still shown in megabytes. 12000 becomes 12000 / 1024, shown as 11.7.
    SetStaticText(kFreeSpace, megabytes > 1024 ? FormatString("%.1fГб свободно на %s",
                                                              static_cast<double>(megabytes) / 1024, volume_)
                                               : FormatString("%dМб свободно на %s", megabytes, volume_));
}

std::string LVideoFileExportPage::GetFreeSpaceText() const { return GetLabelText(kFreeSpace); }

std::string LVideoFileExportPage::GetFormatText() const { return GetPullDownText(kFormat); }

bool LVideoFileExportPage::HasFormat(const std::string& extension) const {
    return std::ranges::any_of(formats_, [&](const auto& format) { return EqualNoCase(format.extension, extension); });
}

void LVideoFileExportPage::SelectFormat(const std::string& extension) {
    const auto format =
        std::ranges::find_if(formats_, [&](const auto& each) { return EqualNoCase(each.extension, extension); });
    if (format == formats_.end()) return;
    // IsCustom must be asked before SettingsChanged, which selects "Другое". Coming from a
    // standard template, its bit rates are carried over to the new format. The user's own settings
    // instead take the bit rates from the user's profile for that format.
    ChangeFormat(settings_, *format, !IsCustom());
    // A wish to copy the video can't be kept in a format that doesn't allow it, so it's dropped.
    if (export_.lossless == kLosslessWanted && !CanKeepLossless(*format)) export_.lossless = 0;
    SettingsChanged();
}

bool LVideoFileExportPage::ConfirmSpace(LWindow* owner, double megabytes) const {
    // Asks if less than three times the estimate is free: a video of 700 MB needs 2100 MB to pass
    // silently. Before the first SetFreeSpace the space is unknown and nothing is asked.
    if (!freeMegabytes_ || 3 * megabytes <= static_cast<double>(*freeMegabytes_)) return true;
    LMessageBox question{.message = "Внимание, заканчивается место на диске!",
                         .detail = FormatString("У вас заканчивается место на диске %s. Процесс экспорта может не "
                                                "удаться из-за нехватки места на диске.",
                                                volume_),
                         .buttons = {"Попробовать", "Отмена"},
                         .style = LMessageBox::Warning};
    return question.DoModal(owner) == 1;
}

bool LVideoFileExportPage::ValidateAndStore(std::string& presetId) {
    if (GetFormatText().empty()) {
        ShowBubbleTip(kFormat, "Пожалуйста, выберите правильный формат файла.", "Неверный формат файла");
        return false;
    }
    // The question runs a message loop, in which the panel can be destroyed. The id is copied
    // beforehand, so that the check needs no member of a panel that may be gone.
    const LWindowId self = Id();
    if (!ConfirmSpace(this, megabytes_) || !FindWindow(self)) return false;
    // Stored for the next use of "Другое". Templates aren't stored, since other templates start from the user's own
    // settings.
    if (IsCustom()) {
        // Lets LoadTemplate tell later whether a stored square size came from a square composition
        // or was chosen for another shape.
        WriteSettingNumber(kExportSection, kSquareKey, source_.size.width == source_.size.height);
        const bool isForUser = settings_.profile == kOutputProfile;  // false if the video is for another program
        if (isForUser && !SavePreset(presetList_, kCustomPreset, settings_)) {
            ShowError(this, "Не удалось сохранить настройки видео");
            return false;
        }
        if (!isPortable_) settings_.SaveToProfile();
    }
    // Reached only after all checks and saving have succeeded, so a failure leaves `presetId` and
    // `export_.output` as they were.
    presetId = PresetIdFromDisplayName(GetPullDownText(kTemplate));
    export_.output = settings_;
    return true;
}

// Commands

void LVideoFileExportPage::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kTemplate:
            // Saves changed settings before another template is loaded, so that "Другое" can restore them.
            if (isCustomUnsaved_ && IsCustom()) return;
            if (isCustomUnsaved_) SavePreset(presetList_, kCustomPreset, settings_);
            return LoadTemplate();
        case kFormat: return SelectFormat(GetFormatText());
        case kSize: return ChooseSize();
        case kRate: return ChooseRate();
        case kResizeType: settings_.resizeType = GetPullDownSelection(kResizeType); return SettingsChanged();
        case kEncoder:
        case kEncoderButton: return EditEncoder();
        case kFormatHelp:
        case kSizeHelp:
        // For example, kRateHelp gives 10230 + 11032 - 11030 = 10232.
        case kRateHelp: return OpenKnowledgeBaseArticle(kFirstArticle + id - kFormatHelp);
        default: return LEmbeddedWindow::OnCommand(id, notifyCode);
    }
}

bool LVideoFileExportPage::IsCustom() const { return GetPullDownText(kTemplate) == kCustomPresetText; }

// `settings_` must hold the change already, since ShowSettings overwrites the controls with it.
void LVideoFileExportPage::SettingsChanged() {
    SelectPullDownText(kTemplate, kCustomPresetText);
    isCustomUnsaved_ = true;
    ShowSettings();
}

// Reads the selected template into `settings_` and adapts it to the composition: frame rate first,
// then a definite size, then the orientation.
void LVideoFileExportPage::LoadTemplate() {
    // From here on `settings_` comes from a preset. Were the flag still set, the next change of
    // template would save this preset as the user's own settings.
    isCustomUnsaved_ = false;
    if (!LoadPreset(presetList_, PresetIdFromDisplayName(GetPullDownText(kTemplate)), settings_)) {
        SelectPullDownText(kTemplate, kCustomPresetText);  // the template's file is missing
    } else if (!IsCustom()) {
        settings_.fixedFrameRate = true;  // standard templates don't set it
        // The tolerance accepts 29.97 as well as 30000/1001, which differ by 0.00003, but not 30.
        // Only such a template takes over the composition's rate; one with 25, for example, keeps
        // it.
        const bool isUsualRate = std::abs(settings_.frameRate - kUsualRate) < 0.001;
        if (source_.keepsFrameRate && isUsualRate) settings_.frameRate = source_.frameRate;
    }
    if (!settings_.resize) {
        settings_.width = kUsualSize.width;
        settings_.height = kUsualSize.height;
    }
    // Set after the test above, which needs the template's value. From now on width, height and
    // frame rate are definite values that the lists can show.
    settings_.resize = settings_.changeFrameRate = true;
    if (settings_.resizeType == 0 && !settings_.container.pspMuxer) {  // else much of the video would be black
        const LSize& source = source_.size;
        // The template supplies two side lengths, and the composition decides which is the width.
        // 1920 x 1080 stays so for a wide composition, becomes 1080 x 1920 for an upright one and
        // 1080 x 1080 for a square one.
        auto [shorter, longer] = std::minmax({settings_.width, settings_.height});
        // A square size left over from a square composition is widened to the current aspect
        // ratio. A square that was chosen for another shape stays.
        if (IsCustom() && shorter == longer && ReadSettingBool(kExportSection, kSquareKey, false)) {
            const auto [height, width] = std::minmax({source_.aspect.width, source_.aspect.height});
            // Halving before rounding and doubling afterwards gives an even number. With 480 and
            // 16:9, 426.67 is rounded to 427 and gives 854.
            longer = 2 * static_cast<int>(std::lround(shorter * width / 2.0 / height));  // encoders need even sizes
        }
        settings_.width = source.width > source.height ? longer : shorter;
        settings_.height = source.height > source.width ? longer : shorter;
    }
    ShowSettings();
}

void LVideoFileExportPage::ChooseSize() {
    const auto index = static_cast<size_t>(GetPullDownSelection(kSize));
    // A listed size is applied directly. A larger index belongs to "Другое" and opens the dialog.
    if (index < sizes_.size()) {
        SetVideoSize(settings_, sizes_[index].size);
        return SettingsChanged();
    }
    const LWindowId self = Id();
    const std::optional<LSize> size = RunResolutionDialog(this, kProposedSize);
    if (!FindWindow(self)) return;
    if (!size) return ShowSizesAndRates();
    // Before SettingsChanged, which rebuilds the list from the remembered sizes among others.
    RememberCustomSize(*size);
    SetVideoSize(settings_, *size);
    SettingsChanged();
}

// Works like ChooseSize, but a rate from the dialog isn't remembered. It stays in the list only as
// long as it's the current one.
void LVideoFileExportPage::ChooseRate() {
    const auto index = static_cast<size_t>(GetPullDownSelection(kRate));
    if (index < rates_.size()) {
        SetVideoRate(settings_, rates_[index].choice);
        return SettingsChanged();
    }
    const LWindowId self = Id();
    const std::optional<LFrameRateChoice> rate =
        RunFrameRateDialog(this, kProposedRate, HasConstantRateOnly(settings_.kind));
    if (!FindWindow(self)) return;
    if (!rate) return ShowSizesAndRates();
    SetVideoRate(settings_, *rate);
    SettingsChanged();
}

// The dialog works on a copy, so cancelling it leaves `settings_` as it was.
void LVideoFileExportPage::EditEncoder() {
    const LWindowId self = Id();
    constexpr LSourceSound kSound = {kExportSampleRate, kExportChannels};
    // Videos for players are always encoded.
    if (isPortable_ || FindDestination(export_.destination)->step == MVExportStep::Disc)
        export_.lossless = kLosslessImpossible;
    LOutputSettings edited = settings_;
    if (isPortable_) edited.profile.clear();  // the limits of players must not reach other videos
    if (!EditEncoderSettings(this, edited, export_.lossless, kSound) || !FindWindow(self)) return;
    // Puts back the profile that was cleared for the dialog, since ValidateAndStore compares it.
    edited.profile = settings_.profile;
    settings_ = edited;
    // Some dialogs let the user do without a size or a frame rate. The video then gets those of the composition.
    if (!settings_.resize) {
        settings_.width = source_.size.width;
        settings_.height = source_.size.height;
    }
    if (!settings_.changeFrameRate) settings_.frameRate = source_.frameRate;
    settings_.resize = settings_.changeFrameRate = true;
    SettingsChanged();
    if (export_.lossless != kLosslessWanted) return;
    // Set before the question, so the request is refused whatever the user answers. After the
    // question no member is used, so no check for the window is needed.
    export_.lossless = kLosslessImpossible;
    LMessageBox question{.message = "Видео без потерь",
                         .detail =
                             "Видео источник не отвечает требованиям для редактирования без потерь качества. "
                             "Открыть веб-страницу, чтобы узнать больше?",
                         .buttons = {"Открыть", "Отмена"}};
    if (question.DoModal(this) == 1) OpenKnowledgeBaseArticle(kLosslessArticle);
}
