// The panel for Vimeo: the video's encoding, texts about it, and who may see it.
#include <algorithm>
#include <cmath>
#include <limits>

#include "corelib/os/help.h"
#include "corelib/text/format.h"
#include "corelib/threads/failure.h"
#include "dialogs/wait_dialog.h"
#include "export/pages/upload_panel.h"
#include "net/upload/vimeo.h"

namespace {

// The two entries with a value start runs of ids that the rest continue by counting, so a new
// entry in the middle shifts every id after it up to the next fixed value. The help ids form a run
// of their own, in the order of the fields they explain.
enum Control {
    kFormatLabel = 3001,
    kFormat,
    kRateLabel,
    kRate,
    kSignOut,
    kTitleLabel,
    kTitle,
    kDescriptionLabel,
    kDescription,
    kPrivacyLabel,
    kPrivacy,
    kPasswordLabel,
    kPassword,
    kFormatHelp = 3025,
    kRateHelp,
};

constexpr int kFormatArticle = 10231, kRateArticle = 10232;
constexpr double kDescriptionHeight = UnitY(5);
// Compared with std::string::size(), so it counts chars, after CleanDescription has done its work.
constexpr size_t kLongestDescription = 5000;

// The name is more than a caption: StoreFormat saves the selected text as `resolution`, and
// BuildFormats looks it up again, so renaming a format loses the selection saved with the old
// name.
struct Format {
    const char* name;
    int width, height;
    int videoBitrate, audioBitrate;  // kbit/s
};
// Must stay sorted by width, since FitVideo lets the last format that matches win. Entry i is item
// i + 1 of the list on the panel, because the automatic item comes first.
constexpr Format kFormats[] = {
    {"4:3 Стандартная четкость", 640, 480, 512, 64},        {"16:9 Стандартная четкость", 640, 360, 512, 64},
    {"720p Высокая четкость", 1280, 720, 1024, 64},         {"1080p Высокая четкость", 1920, 1080, 2048, 64},
    {"2k Высокая четкость", 2560, 1440, 2048, 64},          {"4k Сверхвысокая четкость", 3840, 2160, 4096, 64},
    {"DCI 4k Сверхвысокая четкость", 4096, 2160, 4096, 64},
};

struct Rate {
    const char* name;
    double rate;
};
// Entry i is item i + 1 of the list, as with the formats. The values are also what is saved, and
// BuildFormats finds the item again by them.
constexpr Rate kRates[] = {{"23.98fps", 23.98}, {"24fps", 24}, {"25fps", 25},       {"29.97fps", 29.97},
                           {"30fps", 30},       {"50fps", 50}, {"59.94fps", 59.94}, {"60fps", 60}};

// Returns a format with the size of the video, and with the bit rate of the largest format that isn't wider.
Format FitVideo(const char* name, LSize size) {
    // Starts with the lowest bit rate, so that a video narrower than all formats, say 320 x 240,
    // still gets 512.
    Format fitting{name, size.width, size.height, kFormats[0].videoBitrate, kFormats[0].audioBitrate};
    for (const Format& format : kFormats) {
        // The longer side counts, so an upright 1080 x 1920 video is treated like 1920 x 1080 and
        // gets 2048. A 1600 x 900 one passes 640 and 1280 but not 1920, and gets 1024.
        if (format.width <= std::max(size.width, size.height)) fitting.videoBitrate = format.videoBitrate;
    }
    return fitting;
}

// Build fills the controls from context_.settings.vimeo, and ValidateAndStore writes them back
// there once everything is valid and the user is signed in. Until then the choices exist only in
// the controls.
class LVimeoUploadPanel : public LUploadPanel {
public:
    explicit LVimeoUploadPanel(const MVExportContext& context) : LUploadPanel(context) {}

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;
    bool ValidateAndStore() override;

private:
    void BuildFormats();
    void BuildLayout();
    void ShowPassword();
    void StoreFormat();
    bool EnsureSignedIn();
};

// Building. The first item of both lists takes its value from the video.

void LVimeoUploadPanel::Build() {
    const MVExportSettings::Vimeo& video = context_.settings.vimeo;
    BuildFormats();
    CreateEdit(kTitle);
    SetControlText(kTitle, video.title);
    CreateEditView(kDescription);
    SetControlText(kDescription, video.description);
    CreatePullDownList(kPrivacy);
    AddPullDownItems(kPrivacy, {"Кто угодно", "Только я", "Люди, за которыми я слежу", "Те, у кого есть пароль"});
    // The position in the list is the stored value, and ShowPassword compares it with
    // VimeoPrivacy, so the texts above must keep the order of that enum.
    SetPullDownSelection(kPrivacy, video.privacy);
    // Starts empty even if the settings hold a password, so it has to be typed again whenever the
    // panel is built.
    CreateEdit(kPassword, {.password = true});
    CreateButton(kSignOut, "Выйти из Vimeo");
    SetToolTip(kSignOut, "Отменить авторизацию Morvane, чтобы не загружать видео на ваш Vimeo");
    ShowControl(kSignOut, IsSignedInToVimeo());
    BuildLayout();
    // Has to follow BuildLayout, which creates the label that is shown or hidden here together
    // with the field.
    ShowPassword();
}

void LVimeoUploadPanel::BuildFormats() {
    const MVExportSettings::Vimeo& video = context_.settings.vimeo;
    const MVExportSource& source = context_.source;
    CreatePullDownList(kFormat);
    AddPullDownListItem(
        kFormat, FormatString("Автоопределение по содержимому (%d x %d)", source.size.width, source.size.height));
    for (const Format& format : kFormats) AddPullDownListItem(kFormat, format.name);
    // The automatic item has the size of the video in its text, so a text saved for a video of
    // another size isn't found again. StoreFormat takes a missing selection for the automatic
    // item.
    SelectPullDownText(kFormat, video.resolution);

    CreatePullDownList(kRate);
    AddPullDownListItem(kRate, FormatString("Автоматическое сопоставление содержимого (%.3ffps)", source.frameRate));
    for (const Rate& rate : kRates) AddPullDownListItem(kRate, rate.name);
    // The tolerance is so small that practically only values from this table match: a saved 29.97
    // is found, 29.97003 isn't.
    const auto* const rate = std::ranges::find_if(kRates, [&](const Rate& one) {
        return std::abs(one.rate - video.frameRate) <= std::numeric_limits<double>::epsilon();
    });
    const bool isDetected = video.detectsFrameRate || rate == std::end(kRates);
    // An unknown rate falls back to the automatic item. Otherwise the position moves by one: 25fps
    // is entry 2 and item 3.
    SetPullDownSelection(kRate, isDetected ? 0 : static_cast<int>(rate - kRates) + 1);
}

void LVimeoUploadPanel::BuildLayout() {
    constexpr Field kFormatFields[] = {
        {kFormatLabel, "Формат: ", kFormat, "Выберите шаблон кодирования для вашего видео"},
        {kRateLabel, "Частота кадров:", kRate, "Выберите частоту кадров для своего видео"},
    };
    constexpr Field kTexts[] = {
        {kTitleLabel, "Заголовок (опционально):", kTitle, "Название видео, как оно будет показано на Vimeo"},
        {kDescriptionLabel, "Описание (опционально):", kDescription, "Описание видео появится на Vimeo",
         kDescriptionHeight},
        {kPrivacyLabel, "Конфиденциальность:", kPrivacy, "Выберите настройки конфиденциальности Vimeo"},
        {kPasswordLabel, "Пароль для просмотра:", kPassword, "Пароль для просмотра на Vimeo"},
    };
    CreateLabels(kFormatFields);
    CreateLabels(kTexts);
    // Both groups share the wider of the two widths, so that their input fields line up in one
    // column.
    const double labelWidth = std::max(GetLabelWidth(kFormatFields), GetLabelWidth(kTexts));

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    AddFields(rows, kFormatFields, labelWidth, kFormatHelp);
    AddFields(rows, kTexts, labelWidth);
    LGUILayoutTable& last = rows.AddTable({.verticalWeight = 0});
    last.AddSpacer({.verticalWeight = 0});
    last.AddControl(kSignOut, {GetButtonWidth(kSignOut), kButtonHeight, 0, 0});
    rows.AddSpacer({});
    SetLayout(std::move(table));
}

void LVimeoUploadPanel::ShowPassword() {
    const bool isNeeded = GetPullDownSelection(kPrivacy) == static_cast<int>(VimeoPrivacy::Password);
    for (const int id : {kPasswordLabel, kPassword}) ShowControl(id, isNeeded);
}

void LVimeoUploadPanel::ShowHelp() { OpenHelpTopic("upload_vimeo"); }

void LVimeoUploadPanel::OnCommand(int id, int notifyCode) {
    switch (id) {
        // Only the button goes. The user can stay on the panel, and EnsureSignedIn asks for an
        // account again when the page is stored.
        case kSignOut: VimeoSignOut(); return ShowControl(kSignOut, false);
        case kPrivacy: return ShowPassword();
        case kFormatHelp: return OpenKnowledgeBaseArticle(kFormatArticle);
        case kRateHelp: return OpenKnowledgeBaseArticle(kRateArticle);
        default: return LUploadPanel::OnCommand(id, notifyCode);
    }
}

// Checking and storing

bool LVimeoUploadPanel::ValidateAndStore() {
    // The description is cleaned before its length is checked, so the limit applies to the text
    // that gets stored.
    const std::string description = CleanDescription(GetEditText(kDescription)), password = GetEditText(kPassword);
    const int privacy = GetPullDownSelection(kPrivacy);
    if (description.size() > kLongestDescription) {
        ShowBubbleTip(kDescription, "Слишком длинное описание");
        return false;
    }
    if (privacy == static_cast<int>(VimeoPrivacy::Password) && password.empty()) {
        ShowBubbleTip(kPassword, "Требуется пароль.");
        return false;
    }
    // Comes after the checks, so that nobody has to sign in just to learn of a missing password,
    // and before the first change to the settings, so that a refusal or a cancelled sign-in leaves
    // them as they were.
    if (!EnsureSignedIn()) return false;
    StoreFormat();
    MVExportSettings::Vimeo& video = context_.settings.vimeo;
    video.title = GetEditText(kTitle);
    video.description = description;
    video.privacy = privacy;
    video.password = password;
    return true;
}

void LVimeoUploadPanel::StoreFormat() {
    MVExportSettings::Vimeo& video = context_.settings.vimeo;
    video.resolution = GetPullDownText(kFormat);
    const int index = GetPullDownSelection(kFormat), rate = GetPullDownSelection(kRate);
    // Item 3 is kFormats[2], the 720p one. Item 0, or no selection, takes the size of the video
    // itself; the name passed then is a mere filler, as only the numbers are used below.
    const Format format = index > 0 ? kFormats[index - 1] : FitVideo(kFormats[0].name, context_.source.size);
    video.width = format.width;
    video.height = format.height;
    video.videoBitrate = format.videoBitrate;
    video.audioBitrate = format.audioBitrate;
    // The flag is needed besides the rate: a detected 25 would otherwise come back as the fixed
    // item 25fps when the panel is built again.
    video.detectsFrameRate = rate <= 0;
    video.frameRate = rate > 0 ? kRates[rate - 1].rate : context_.source.frameRate;
}

bool LVimeoUploadPanel::EnsureSignedIn() {
    // Kept in a local variable because the panel may be gone when the task ends. After that,
    // `this` may only be used if the window is still found.
    const LWindowId self = Id();
    const LResult result = RunTask(this, {.title = "Авторизоваться"}, [](LTaskContext& task) {
        std::string trouble;
        const LResult known = VimeoVerifyToken(task, {}, trouble);
        if (known != LResult::Failed) return known;
        // A failure without a text means that there is no usable sign-in yet, so the user is asked
        // for one. With a text, something else went wrong, and signing in is not attempted.
        return trouble.empty() ? VimeoSignIn(task, {}) : Fail(task, trouble);
    });
    if (!FindWindow(self)) return false;
    // Done for every result, since the button has to follow the real state even if the user
    // cancelled.
    ShowControl(kSignOut, IsSignedInToVimeo());
    return result == LResult::Done;
}

}  // namespace

std::unique_ptr<LUploadPanel> MakeVimeoPanel(const MVExportContext& context) {
    return std::make_unique<LVimeoUploadPanel>(context);
}
