// The panel for Flickr: texts about the video, and who may see it.
#include "corelib/os/help.h"
#include "dialogs/wait_dialog.h"
#include "export/pages/upload_panel.h"
#include "net/upload/flickr.h"

namespace {

// The ids run in one sequence that starts above 0, so addRow in BuildLayout can use 0 to mean that
// a row has no label.
enum Control {
    kTitleLabel = 11601,
    kTitle,
    kDescriptionLabel,
    kDescription,
    kTagsLabel,
    kTags,
    kSafetyLabel,
    kSafety,
    kAudienceLabel,
    kEverybody,
    kSelected,
    kMe,
    kFriends,
    kFamily,
    kHidden,
};

// Only the audience controls are listed here. The tooltips of the text fields and of the safety
// list stand in kFields and are set by CreateLabels.
constexpr LWindowControls::ToolTip kToolTips[] = {
    {kEverybody, "Кто угодно сможет увидеть это видео"},
    {kSelected, "Разрешить просмотр определенным группам"},
    {kFriends, "Ваши друзья смогут посмотреть это видео"},
    {kFamily, "Ваша семья сможет посмотреть это видео"},
    {kHidden,
     "Это видео будет скрыто из результатов поиска. Оно будет доступно только людям, прошедшим по прямой ссылке."},
};

// The controls hold the user's choices while the panel is open: Build fills them from the Flickr
// settings, and ValidateAndStore alone writes them back. In between, OnCommand keeps the audience
// boxes in step with the two radio buttons.
class LFlickrUploadPage : public LUploadPanel {
public:
    explicit LFlickrUploadPage(const MVExportContext& context) : LUploadPanel(context) {}

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;
    bool ValidateAndStore() override;

private:
    void BuildLayout();
    bool EnsureSignedIn();
};

void LFlickrUploadPage::Build() {
    const MVExportSettings::Flickr& video = context_.settings.flickr;
    CreateEdit(kTitle);
    SetControlText(kTitle, video.title);
    CreateEdit(kDescription);
    SetControlText(kDescription, video.description);
    CreateEdit(kTags);
    SetControlText(kTags, video.tags);
    CreatePullDownList(kSafety);
    AddPullDownItems(kSafety, {"Безопасный", "Средний"});
    // The setting counts from 1 and the list from 0, so a stored 2 selects item 1, "Средний".
    // ValidateAndStore adds the 1 again; both places must change together.
    SetPullDownSelection(kSafety, video.safety - 1);

    CreateStaticText(kAudienceLabel, "Кому видно:");
    BeginRadioGroup();
    CreateRadioButton(kEverybody, "Всем");
    CreateRadioButton(kSelected, "Выбранный:");
    CreateCheckBox(kMe, "Мне");
    CreateCheckBox(kFriends, "Друзьям");
    CreateCheckBox(kFamily, "Семье");
    CreateCheckBox(kHidden, "Спрятать из публичных результатов поиска");
    SetToolTips(kToolTips);
    SetCheck(video.isPublic ? kEverybody : kSelected, true);
    // This box is fixed: it is ticked and disabled, and its state is never stored, because the
    // owner can't be excluded.
    SetCheck(kMe, true);
    EnableControl(kMe, false);
    // A public video includes both groups, so their boxes appear ticked and locked whatever was
    // stored for them. OnCommand applies the same rule when the user switches the radio buttons.
    SetCheck(kFriends, video.forFriends || video.isPublic);
    SetCheck(kFamily, video.forFamily || video.isPublic);
    for (const int id : {kFriends, kFamily}) EnableControl(id, !video.isPublic);
    SetCheck(kHidden, video.hidden);
    BuildLayout();
}

void LFlickrUploadPage::BuildLayout() {
    constexpr Field kFields[] = {
        {kTitleLabel, "Заголовок (опционально):", kTitle, "Название видео, которое будет указано на Flickr"},
        {kDescriptionLabel, "Описание (опционально):", kDescription, "Описание видео, которое будет указано на Flickr"},
        {kTagsLabel, "Теги (опционально):", kTags, "Добавить дополнительные теги к видео"},
        {kSafetyLabel, "Уровень безопасности:", kSafety,
         "Безопасно: Контент подходит для широкой публики, включая детей. Умеренно: все остальное."},
    };
    // The labels must exist before GetLabelWidth measures them, and the fields that get the
    // tooltips were created earlier in Build.
    CreateLabels(kFields);
    const double labelWidth = GetLabelWidth(kFields);

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    AddFields(rows, kFields, labelWidth);
    const auto cell = [this](int id) {
        return LGUILayoutTable::ControlCell{id, {GetButtonWidth(id), kButtonHeight, 0, 0}};
    };
    // Adds one row of audience controls. With label 0 a spacer as wide as the label column takes
    // its place, so the check boxes line up under the first radio button.
    const auto addRow = [&](int label, std::initializer_list<LGUILayoutTable::ControlCell> cells) {
        LGUILayoutTable& row = rows.AddTable({.verticalWeight = 0});
        if (label) {
            row.AddControl(label, {labelWidth, kButtonHeight, 0, 0});
        } else {
            row.AddSpacer({labelWidth, 0, 0, 0});
        }
        row.AddSpacer({kButtonGap, 0, 0, 0});
        row.AddLayoutItemsWithGaps(cells);
        row.AddSpacer({.verticalWeight = 0});
    };
    addRow(kAudienceLabel, {cell(kEverybody)});
    addRow(0, {cell(kSelected), cell(kMe), cell(kFriends), cell(kFamily)});
    addRow(0, {cell(kHidden)});
    rows.AddSpacer({});
    SetLayout(std::move(table));
}

void LFlickrUploadPage::ShowHelp() { OpenHelpTopic("upload_flickr"); }

// Choosing "Всем" ticks both groups and locks them. Choosing "Выбранный" only unlocks them, so
// after a switch from public both are still ticked and the user removes what isn't wanted.
void LFlickrUploadPage::OnCommand(int id, int notifyCode) {
    if (id != kEverybody && id != kSelected) return LUploadPanel::OnCommand(id, notifyCode);
    for (const int group : {kFriends, kFamily}) {
        if (id == kEverybody) SetCheck(group, true);
        EnableControl(group, id == kSelected);
    }
}

// Signing in comes first: if it fails or is cancelled, the function returns before any text or
// choice is stored.
bool LFlickrUploadPage::ValidateAndStore() {
    if (!EnsureSignedIn()) return false;
    MVExportSettings::Flickr& video = context_.settings.flickr;
    video.title = GetEditText(kTitle);
    video.description = GetEditText(kDescription);
    video.tags = GetEditText(kTags);
    video.safety = GetPullDownSelection(kSafety) + 1;
    video.isPublic = IsChecked(kEverybody);
    // For a public video these two are stored as true as well, since the locked boxes are ticked.
    video.forFriends = IsChecked(kFriends);
    video.forFamily = IsChecked(kFamily);
    video.hidden = IsChecked(kHidden);
    return true;
}

bool LFlickrUploadPage::EnsureSignedIn() {
    MVExportSettings::Flickr& video = context_.settings.flickr;
    // The authorization works on this local copy, so a cancelled or failed attempt leaves the
    // stored tokens as they were.
    LFlickrAuth account{video.token, video.tokenSecret, video.userId};
    if (account.IsSignedIn()) return true;
    // The panel's window may be gone when the task ends. Its id is taken beforehand, so that the
    // check after RunTask needs no member of the panel.
    const LWindowId self = Id();
    const LResult result =
        RunTask(this, {.title = "Авторизация Flickr"}, [&](LTaskContext& task) { return account.Authorize(task, {}); });
    if (result != LResult::Done || !FindWindow(self)) return false;
    video.token = account.token;
    video.tokenSecret = account.tokenSecret;
    video.userId = account.userId;
    // A finished task isn't taken as proof: the account itself must report that it is signed in
    // before the export may go on.
    return account.IsSignedIn();
}

}  // namespace

// The class is local to its source, so this function is how the table of panels in the upload page
// creates it.
std::unique_ptr<LUploadPanel> MakeFlickrPanel(const MVExportContext& context) {
    return std::make_unique<LFlickrUploadPage>(context);
}
