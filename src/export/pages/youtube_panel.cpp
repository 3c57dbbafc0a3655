// The panel for YouTube: the video's encoding, texts about it, and who may see it.
#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "corelib/os/help.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "corelib/threads/failure.h"
#include "corelib/threads/queued_notify.h"
#include "corelib/threads/task_context.h"
#include "corelib/threads/thread.h"
#include "dialogs/wait_dialog.h"
#include "export/pages/upload_panel.h"
#include "export/settings/presets.h"
#include "net/upload/youtube.h"

namespace {

// Several values are set by hand, and the gaps between the runs are part of the numbering.
// kPrivacy and its label are in different runs, so a label's id can't be computed from that of its
// control.
enum Control {
    kTitleLabel = 11707,
    kTitle,
    kDescriptionLabel,
    kDescription,
    kCategoryLabel,
    kCategory,
    kKeywordsLabel,
    kKeywords,
    kFormatLabel,
    kFormat,
    kRateLabel,
    kRate,
    kPrivacy,
    kSignOut = 11724,
    kAgreement,
    kTerms,
    kPrivacyLabel = 11729,
    kFormatHelp = 11745,
    kRateHelp,
};

constexpr int kTermsArticle = 10285, kFormatArticle = 10231, kRateArticle = 10232;
constexpr double kDescriptionHeight = UnitY(4);
constexpr char kDetectedSize[] = "Автоопределение по содержимому (%d x %d)";

// These two are compared with YouTubeEscapedLength, not with the plain size of the text.
constexpr size_t kLongestTitle = 100, kLongestDescription = 5000;  // as YouTube counts them
// The first two apply to one keyword after its blanks are collapsed, the last to the joined list
// including its commas.
constexpr size_t kShortestKeyword = 2, kLongestKeyword = 30, kLongestKeywords = 500;

// For a variable rate, `rate` is the maximum. The same number therefore occurs twice in the table,
// and only together with isFixed does it identify an item.
struct Rate {
    double rate;
    bool isFixed;
    const char* name;
};
// The position in this table is the position in the list. The list has one more item at its end,
// the smart rate, which can't be in the table because it depends on the video.
constexpr Rate kRates[] = {
    {24, true, "Постоянная 24fps"},
    {25, true, "Постоянная 25fps"},
    {30, true, "Постоянная 30fps"},
    {48, true, "Постоянная 48fps"},
    {50, true, "Постоянная 50fps"},
    {60, true, "Постоянная 60fps"},
    {24, false, "Переменная (Min 12fps, Max 24fps)"},
    {25, false, "Переменная (Min 12.5fps, Max 25fps)"},
    {30, false, "Переменная (Min 30fps, Max 30fps)"},
    {48, false, "Переменная (Min 24fps, Max 48fps)"},
    {50, false, "Переменная (Min 25fps, Max 50fps)"},
    {60, false, "Переменная (Min 30fps, Max 60fps)"},
};
constexpr double kHighestRate = 60;

// The frame rate of the last item in the list. It depends on the video.
double SmartRate(double videoRate) { return std::min(std::ceil(1.5 * videoRate), kHighestRate); }

bool HasBrackets(std::string_view text) { return text.find_first_of("<>") != text.npos; }

// Replaces runs of blanks by a single one.
std::string CollapseBlanks(std::string_view text) {
    std::string collapsed;
    // Trimming first means that a blank can't end up at either end of the result.
    for (const char c : TrimWhitespace(text)) {
        // Without the cast, the bytes of Cyrillic letters would be negative where char is signed,
        // and would count as blanks.
        const bool isBlank = static_cast<unsigned char>(c) <= ' ';
        // Of a run of blanks only the first is added, and as a space: "big", a tab, two spaces and
        // "dogs" become "big dogs".
        if (!isBlank || !collapsed.ends_with(' ')) collapsed += isBlank ? ' ' : c;
    }
    return collapsed;
}

// Build fills the controls, Entered starts loading the categories on a thread of its own, and
// ValidateAndStore saves the input and signs in. The thread uses this object, so TearDown has to
// end it before the page goes away.
class LYouTubeUploadPage : public LUploadPanel {
public:
    explicit LYouTubeUploadPage(const MVExportContext& context) : LUploadPanel(context) {}

    void Build() override;
    // Waits for the end of the thread, whose function holds `this` and posts to loaded_.
    void TearDown() override { loader_.StopAndWait(); }
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;

    // Loading starts here and not in Build. Entering the page again is harmless, as LoadCategories
    // checks whether there is anything to do.
    void Entered() override { LoadCategories(); }
    bool ValidateAndStore() override;

private:
    void BuildFormats();
    void BuildLayout();
    void LoadCategories();
    void ShowCategories(std::vector<YouTubeCategory> categories);

    bool Refuse(int id, const std::string& text, const std::string& title = {});
    bool StoreTexts();
    bool StoreKeywords();
    bool StoreFormat();
    bool SignIn();

    std::vector<YouTubeCategory> categories_;  // in the order of the list; empty until the service has sent them
    // Takes the categories from the loading thread to ShowCategories, which works with the
    // controls.
    LQueuedNotifyDataHandler loaded_;
    // Declared after loaded_ and so destroyed before it, since the thread posts to that handler.
    LThread loader_;
};

// Building

void LYouTubeUploadPage::Build() {
    const MVExportSettings::YouTube& video = context_.settings.youtube;
    BuildFormats();
    CreateEdit(kTitle);
    SetControlText(kTitle, video.title);
    CreateEditView(kDescription);
    SetControlText(kDescription, video.description);
    CreatePullDownList(kCategory);
    // A placeholder, which ShowCategories replaces. It is disabled, and ValidateAndStore doesn't
    // take it for a category, because categories_ is still empty.
    AddPullDownListItem(kCategory, "Загрузка списка категорий...");
    EnableControl(kCategory, false);
    CreateEdit(kKeywords);
    SetControlText(kKeywords, video.keywords);
    CreatePullDownList(kPrivacy);
    AddPullDownItems(kPrivacy, {"Публичный", "Приватная", "Не в списках"});
    // The position is what gets saved, so a new order of the texts would change the meaning of
    // saved settings.
    SetPullDownSelection(kPrivacy, video.privacy);

    CreateStaticText(kAgreement, "Нажимая 'Создать', вы соглашаетесь с:");
    CreateHyperLink(kTerms, "Пользовательское соглашение YouTube");
    CreateButton(kSignOut, "Выйти из YouTube");
    SetToolTip(kSignOut, "Деавторизовать Morvane право загрузки видео на ваш аккаунт на Youtube");
    ShowControl(kSignOut, IsSignedInToYouTube());
    BuildLayout();
}

void LYouTubeUploadPage::BuildFormats() {
    const MVExportSettings::YouTube& video = context_.settings.youtube;
    const LSize size = context_.source.size;
    CreatePullDownList(kFormat);
    FillPresetCombo(*this, kFormat, kComputerPresets, FormatString(kDetectedSize, size.width, size.height));
    DeletePullDownItem(kFormat, FindPullDownItem(kFormat, kCustomPresetText));  // this page has no settings for it
    // On this page kCustomPreset stands for the first item, the detected size, as StoreFormat
    // saves it that way. It has no name to look for in the list.
    if (video.preset != kCustomPreset) SelectPullDownText(kFormat, PresetDisplayNameFromId(video.preset));

    CreatePullDownList(kRate);
    for (const Rate& rate : kRates) AddPullDownListItem(kRate, rate.name);
    // One and a half times the rate of the video, rounded up, and at most 60: 25 gives 37.5 and so
    // 38, while 50 gives 75 and so 60.
    const double smartRate = SmartRate(context_.source.frameRate);
    AddPullDownListItem(kRate, FormatString("Переменная (Умная макс %.0ffps)", smartRate));
    const auto findRate = [](double wanted, bool isFixed) {
        return std::ranges::find_if(kRates, [&](const Rate& one) {
            return one.isFixed == isFixed && std::abs(one.rate - wanted) <= std::numeric_limits<double>::epsilon();
        });
    };
    // The end of the table means "not found" in all the steps below.
    const Rate* rate = std::end(kRates);
    // A video that keeps its frame rate gets the constant item with that rate, whatever was saved.
    // If the table has none, as for 29.97, the saved choice decides after all.
    if (context_.source.keepsFrameRate) rate = findRate(context_.source.frameRate, true);
    if (rate == std::end(kRates)) rate = findRate(video.frameRate, video.fixedFrameRate);
    // An exact comparison will do, as StoreFormat saved the result of the same function; for a
    // video with another smart rate it fails, and the first item is selected. If the smart rate is
    // 60, the search above has already found the variable 60fps item, which stores the same
    // values.
    const bool isSmart = rate == std::end(kRates) && !video.fixedFrameRate && video.frameRate == smartRate;
    // In the smart case `rate` is the end of the table, so the difference is 12, just the position
    // of the item added after the table's twelve.
    SetPullDownSelection(kRate, rate != std::end(kRates) || isSmart ? static_cast<int>(rate - kRates) : 0);
}

void LYouTubeUploadPage::BuildLayout() {
    constexpr Field kFormats[] = {
        {kFormatLabel, "Формат:", kFormat, "Выберите шаблон кодирования для вашего видео"},
        {kRateLabel, "Частота кадров:", kRate, "Выберите частоту кадров для своего видео"},
    };
    constexpr Field kTexts[] = {
        {kTitleLabel, "Название видео:", kTitle, "Название видео, которое будет указано на YouTube"},
        {kDescriptionLabel, "Описание видео:", kDescription, "Описание видео, которое будет указано на YouTube",
         kDescriptionHeight},
        {kCategoryLabel, "Категория:", kCategory, "Категория, в которую будет помещено видео."},
        {kKeywordsLabel, "Ключ слова (опцион):", kKeywords,
         "Опционально: ключевые слова или теги, которые помогут другим найти ваше видео"},
        {kPrivacyLabel, "Конфиденциальность:", kPrivacy, "Выбрать настройки конфиденциальности на YouTube"},
    };
    CreateLabels(kFormats);
    CreateLabels(kTexts);
    // The labels of both groups get the same width, so that the fields beside them line up.
    const double labelWidth = std::max(GetLabelWidth(kFormats), GetLabelWidth(kTexts));

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    AddFields(rows, kFormats, labelWidth, kFormatHelp);
    AddFields(rows, kTexts, labelWidth);
    rows.AddTable({.verticalWeight = 0})
        .AddLayoutItemsWithGaps({{kAgreement, {GetControlTextWidth(kAgreement), kButtonHeight, 0, 0}},
                                 {kTerms, {.height = kButtonHeight, .verticalWeight = 0}},
                                 {kSignOut, {GetButtonWidth(kSignOut), kButtonHeight, 0, 0}}});
    rows.AddSpacer({});
    SetLayout(std::move(table));
}

void LYouTubeUploadPage::ShowHelp() { OpenHelpTopic("upload_youtube"); }

void LYouTubeUploadPage::OnCommand(int id, int notifyCode) {
    switch (id) {
        // Signing out doesn't touch the input on the page. SignIn asks for an account again when
        // the page is stored.
        case kSignOut: YouTubeSignOut(); return ShowControl(kSignOut, false);
        case kTerms: return OpenKnowledgeBaseArticle(kTermsArticle);
        case kFormatHelp: return OpenKnowledgeBaseArticle(kFormatArticle);
        case kRateHelp: return OpenKnowledgeBaseArticle(kRateArticle);
        default: return LUploadPanel::OnCommand(id, notifyCode);
    }
}

// The categories come from the service while the user fills in the rest.

void LYouTubeUploadPage::LoadCategories() {
    // Loads once, and not twice at the same time. After a failure categories_ is still empty, so
    // entering the page again makes another attempt.
    if (!categories_.empty() || loader_.IsRunning()) return;
    loader_.StartThread([this](LTaskContext& task) {
        std::vector<YouTubeCategory> categories;
        // A failure isn't reported: the list keeps its disabled placeholder, and the page can be
        // stored without a category.
        if (ListYouTubeCategories(task, {}, categories) != LResult::Done) return;
        // The controls belong to the window's thread, so the result is posted instead of shown
        // from here. The lambda has its own copy of the vector, because the local one ends with
        // this function.
        loaded_.PostNotifyData([this, categories] { ShowCategories(categories); });
    });
}

void LYouTubeUploadPage::ShowCategories(std::vector<YouTubeCategory> categories) {
    // The message may have waited in the queue while the window went away.
    if (!IsCreated()) return;
    categories_ = std::move(categories);
    EnableControl(kCategoryLabel, !categories_.empty());
    ClearPullDownList(kCategory);
    for (const YouTubeCategory& category : categories_) AddPullDownListItem(kCategory, category.title);
    // The saved category is found by its id, since its position depends on the list that the
    // service sends. An unknown id selects the first category.
    const auto last = std::ranges::find(categories_, context_.settings.youtube.category, &YouTubeCategory::id);
    SetPullDownSelection(kCategory, last == categories_.end() ? 0 : static_cast<int>(last - categories_.begin()));
    EnableControl(kCategory, true);
}

// Checking and storing

bool LYouTubeUploadPage::Refuse(int id, const std::string& text, const std::string& title) {
    // Returns false, so that a check can show its message and give up in one statement.
    ShowBubbleTip(id, text, title);
    return false;
}

bool LYouTubeUploadPage::ValidateAndStore() {
    MVExportSettings::YouTube& video = context_.settings.youtube;
    // Each step stores its part as soon as that is valid, so a refusal in a later step leaves the
    // earlier parts in the settings. Signing in comes last, when there is nothing left to correct.
    if (!StoreTexts() || !StoreKeywords()) return false;
    // No selection, -1, becomes a huge number here, so the single comparison below covers it as
    // well as categories that haven't arrived.
    const auto category = static_cast<size_t>(GetPullDownSelection(kCategory));
    video.category = category < categories_.size() ? categories_[category].id : "";
    video.privacy = GetPullDownSelection(kPrivacy);
    return StoreFormat() && SignIn();
}

bool LYouTubeUploadPage::StoreTexts() {
    MVExportSettings::YouTube& video = context_.settings.youtube;
    const std::string title = GetEditText(kTitle), description = CleanDescription(GetEditText(kDescription));
    if (title.empty()) return Refuse(kTitle, "Требуется название.");
    if (HasBrackets(title)) return Refuse(kTitle, "Заголовок не может содержать символы < или >");
    if (YouTubeEscapedLength(title) > kLongestTitle) return Refuse(kTitle, "Слишком длинный заголовок");
    if (description.empty()) return Refuse(kDescription, "Требуется описание.");
    if (HasBrackets(description)) return Refuse(kDescription, "Описание не может содержать символы < или >");
    if (YouTubeEscapedLength(description) > kLongestDescription) {
        return Refuse(kDescription, "Слишком длинное описание");
    }
    // Both texts are stored only after both have passed, so a bad description doesn't leave a new
    // title behind.
    video.title = title;
    video.description = description;
    return true;
}

bool LYouTubeUploadPage::StoreKeywords() {
    const std::string typed = GetEditText(kKeywords);
    if (typed.find_first_of("\"<>") != typed.npos) {
        return Refuse(kKeywords, "Ключевые слова не могут включать в себя символы \", <, или >");
    }
    std::string keywords;
    // TakeUntil leaves the comma at the start of `rest`, and the loop step removes it. At the end
    // of the text nothing is left, and removing a character from an empty view would be undefined.
    // "cats, , big   dogs" gives "cats", an empty word and "big dogs".
    for (std::string_view rest = typed; !rest.empty(); rest.remove_prefix(rest.empty() ? 0 : 1)) {
        const std::string word = CollapseBlanks(TakeUntil(rest, ","));
        // Skips what stands between two commas or after the last one, so that "cats,,dogs" isn't
        // refused.
        if (word.empty()) continue;
        if (word.size() < kShortestKeyword) {
            return Refuse(kKeywords, FormatString("Слишком короткое ключевое слово: %s", word));
        }
        if (word.size() > kLongestKeyword) {
            return Refuse(kKeywords, FormatString("Слишком длинное ключевое слово: '%s'\nВсе ключевые слова должны "
                                                  "быть разделены с помощью ','",
                                                  word));
        }
        keywords += (keywords.empty() ? "" : ",") + word;
    }
    // The commas count: 16 keywords of 30 chars make 480 + 15 = 495 and pass, 17 make 510 + 16 =
    // 526 and don't.
    if (keywords.size() > kLongestKeywords) return Refuse(kKeywords, "Общая длина ключевых слов слишком большая");
    // Saves the tidied list and not the typed text, so the field shows that form when the page is
    // built again.
    context_.settings.youtube.keywords = keywords;
    return true;
}

bool LYouTubeUploadPage::StoreFormat() {
    MVExportSettings::YouTube& video = context_.settings.youtube;
    // Also true if nothing is selected.
    const bool isDetected = GetPullDownSelection(kFormat) <= 0;
    video.preset = isDetected ? kCustomPreset : PresetIdFromDisplayName(GetPullDownText(kFormat));
    // Only the detected format has a size of its own here. With a preset, its id is stored and the
    // size is set to zero, so that no earlier size remains.
    video.width = isDetected ? context_.source.size.width : 0;
    video.height = isDetected ? context_.source.size.height : 0;

    const int rate = GetPullDownSelection(kRate);
    if (rate < 0)
        return Refuse(kRate, "Пожалуйста, выберите правильную частоту кадров.", "Неверная частота кадров видео");
    // Position 12, the first after the table, is the smart rate. Both lines below must test this
    // before they use `rate` as an index.
    const bool isSmart = rate >= std::ssize(kRates);
    video.frameRate = isSmart ? SmartRate(context_.source.frameRate) : kRates[rate].rate;
    video.fixedFrameRate = !isSmart && kRates[rate].isFixed;
    return true;
}

bool LYouTubeUploadPage::SignIn() {
    // RunTask shows a dialog, during which the page may be closed. The id allows a check for that
    // afterwards without using any member.
    const LWindowId self = Id();
    const LResult result = RunTask(this, {.title = "Авторизация с YouTube"}, [](LTaskContext& task) {
        // The check takes the first fifth of the progress, signing in the other four.
        constexpr double kChecked = 0.2;
        task.SetStatusLine("Проверка авторизации с YouTube");
        LRangeTaskContext checking(task, 0, kChecked);
        LShareTaskContext signingIn(task, kChecked, 1 - kChecked);
        std::string trouble;
        const LResult known = YouTubeRefreshToken(checking, {}, trouble);
        // Done needs no further sign-in, and Cancelled must not open one.
        if (known != LResult::Failed) return known;
        // An error text stands for a real problem, which is reported. Only a failure without one
        // leads to signing in.
        if (!trouble.empty()) return Fail(task, trouble);
        return YouTubeSignIn(signingIn, {});
    });
    if (!FindWindow(self)) return false;
    ShowControl(kSignOut, IsSignedInToYouTube());  // the account may have no channel, so the user needs another one
    return result == LResult::Done;
}

}  // namespace

std::unique_ptr<LUploadPanel> MakeYouTubePanel(const MVExportContext& context) {
    return std::make_unique<LYouTubeUploadPage>(context);
}
