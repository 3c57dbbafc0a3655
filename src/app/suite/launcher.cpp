/*
 * Runs a modal dialog with a tab for each category, a list of its programs, a few featured tasks,
 * a search box and links to web pages. Choosing a tab makes ShowTab fill both lists again from the
 * catalogue. A click on a program or task is remembered and queued as a command; StartSuiteProgram
 * then counts the use, installs the program if it is missing and starts it. The selected tab and
 * the time spent in the dialog are saved when it closes.
 */
#include "app/suite/launcher.h"

#include <algorithm>
#include <chrono>

#include "app/page_queries.h"
#include "app/program/web_links.h"
#include "app/suite/program_views.h"
#include "app/suite/related_programs.h"
#include "controls/painted/tab_bar.h"
#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "gui/input/hot_rect_list.h"
#include "gui/paint/picture_ids.h"
#include "gui/windows/dialog.h"
#include "net/mail/system_settings.h"

using platform::Rect;

namespace {

enum Control {
    kTabs = 101,
    kPrograms,
    kTasks,
    kSearchIcon,
    kSearchText,
    kSearch,
    kListIcon,
    kProgramList,
    kNewsletterIcon,
    kNewsletter,
    kLogo = 113,
};
// These are no controls. The tab bar and the logo's hot area send the later ones, and StartSoon
// queues the first.
enum Command { kStart = 1001, kTabChosen = 5012, kLogoClicked = 5020, kLogoHovered };

constexpr char kSettings[] = "Settings", kSelectedTab[] = "SelectedTab", kUsage[] = "SuiteUsage";

constexpr double kWidth = UnitX(91), kMargin = UnitX(1.25);
constexpr double kTabHeight = UnitY(1.7), kProgramsHeight = UnitY(16), kSearchWidth = UnitX(12.5);
constexpr double kIcon = 20, kSearchIconSize = 24;
constexpr platform::Size kLogoSize{112, 40};
constexpr LGuiColor kLinkColor{0, 50, 198};

class LSuiteLauncherDialog : public LDialog {
public:
    explicit LSuiteLauncherDialog(std::string category) : category_(std::move(category)) {}

    void Run(LWindow* owner) {
        // Must match the rows in Layout, which uses four of the five gaps: above the tabs and
        // below the programs, the tasks and the search row. The fifth is left as space at the
        // bottom. The two link rows take 24 each, and the logo with its height of 40 fits beside
        // them.
        const double height = kTabHeight + kProgramsHeight + LSuiteTasksPanel::GetNaturalHeight() + kButtonHeight +
                              2 * (kIcon + 4) + 5 * kRowGap;
        RunModal(owner, {.width = kWidth, .height = height, .title = "Пакет программ от Tessaly Software"});
    }

protected:
    void Build() override {
        tabs_.selectedCommand = kTabChosen;
        tabs_.Attach(*this, kTabs);
        programs_.Attach(*this, kPrograms);
        tasks_.Attach(*this, kTasks);
        programs_.onOpenPage = [](const LSuiteEntry& entry) { OpenSuiteProgramPage(*entry.program); };
        programs_.onStart = [this](const LSuiteEntry& entry) { StartSoon(entry, ""); };
        // ShowTab gives each featured entry exactly one task, so the first element exists. The
        // program list passes an empty text instead, because no single task was chosen there.
        tasks_.onStart = [this](const LSuiteEntry& entry) { StartSoon(entry, entry.tasks[0]->text); };

        CreateImageControl(kSearchIcon, LPicture::SuiteSearch);
        CreateEdit(kSearchText);
        SetInputPrompt(kSearchText, "Найдите другие программы");
        CreateButton(kSearch, "Поиск");
        SetDefaultControl(kSearchText);
        SetDefaultButton(kSearch);

        CreateImageControl(kListIcon, LPicture::ProgramList);
        CreateHyperLink(kProgramList, "Посмотрите остальные наши программы");
        CreateImageControl(kNewsletterIcon, LPicture::Newsletter);
        CreateHyperLink(kNewsletter, "Подпишитесь на нашу рассылку");
        for (const int link : {kProgramList, kNewsletter}) SetStaticTextColor(link, kLinkColor);
        SetToolTip(kProgramList, "Посмотрите полный список продуктов, созданных Tessaly Software");
        SetToolTip(kNewsletter, "Подпишитесь на нашу рассылку, которая сообщает о новых и обновленных продуктах");
        CreateImageControl(kLogo, LPicture::MakerLogo);
        Keep(std::make_unique<LHotRectList>(*this)).Add(kLogo, kLogoClicked, kLogoHovered);
        FillTabs();
    }

    void TearDown() override {
        using namespace std::chrono;
        // Rounded to the nearest second, so 12.6 seconds add 13 to the stored total.
        const auto seconds = round<std::chrono::seconds>(steady_clock::now() - openedAt_).count();
        // Also saved if the caller asked for a certain category, so that one becomes the tab for
        // the next opening without a category.
        WriteSetting(kSettings, kSelectedTab, GetCategory());
        WriteSettingNumber(kUsage, "os", ReadSettingNumber(kUsage, "os", 0) + seconds);
    }

    void Layout(Rect area) override {
        const double width = area.w - 2 * kMargin;
        double y = area.y + kRowGap;
        // Returns the top of the current row and moves y to the next. With y at 10, a height of 30
        // and a gap of 6, it returns 10 and leaves y at 46.
        const auto nextRow = [&](double height) {
            const double top = y;
            y += height + kRowGap;
            return top;
        };
        SetControlRect(kTabs, {area.x + kMargin, y, width, kTabHeight});
        // Adds no gap, so that the tabs touch the program list below them.
        y += kTabHeight;
        SetControlRect(kPrograms, {area.x + kMargin, nextRow(kProgramsHeight), width, kProgramsHeight});
        const double tasks = LSuiteTasksPanel::GetNaturalHeight();
        SetControlRect(kTasks, {area.x + kMargin, nextRow(tasks), width, tasks});

        const double left = area.x + kMargin + kSearchIconSize + kMargin, right = area.right() - kMargin;
        const double search = nextRow(kButtonHeight);
        SetControlRect(kSearchIcon, {area.x + kMargin, search - 1, kSearchIconSize, kSearchIconSize});
        SetControlRect(kSearchText, {left, search, right - kSearchWidth - kMargin - left, kButtonHeight});
        SetControlRect(kSearch, {right - kSearchWidth, search, kSearchWidth, kButtonHeight});

        SetControlRect(kLogo, {right - kLogoSize.w, y, kLogoSize.w, kLogoSize.h});
        for (const auto& [icon, link] : {std::pair{kListIcon, kProgramList}, {kNewsletterIcon, kNewsletter}}) {
            SetControlRect(icon, {area.x + kMargin, y, kIcon, kIcon});
            SetControlRect(link, {left, y, GetControlTextWidth(link), kIcon});
            y += kIcon + 4;
        }
    }

    void OnCommand(int id, int notifyCode) override {
        switch (id) {
            case kTabChosen: return ShowTab();
            case kSearch: return Search();
            case kStart: return StartSuiteProgram();
            case kProgramList: return OpenAddress(BuildMakerUrl(LMakerHost::Site, "/software/index.html"));
            case kNewsletter: return OpenNewsletterPage();
            case kLogoClicked: return OpenAddress(BuildPageUrl("+ru/index"));
            case kLogoHovered: return ShowBubbleTip(kLogo, "Нажмите сюда, чтобы посетить наш сайт");
            default: LDialog::OnCommand(id, notifyCode);
        }
    }

    void ShowHelp() override { OpenHelpTopic("suite"); }

private:
    std::string GetCategory() const {
        const int tab = tabs_.GetSelectedIndex();
        return tab < 0 ? "" : tabs_.GetTab(tab).name;
    }

    void FillTabs() {
        // The saved tab counts only if the caller gave no category.
        if (category_.empty()) category_ = ReadSetting(kSettings, kSelectedTab);
        int selected = 0;
        for (const std::string& category : ListSuiteCategories()) {
            // The count is taken before the tab is added, so it is the index that this tab will
            // get: 4 for "Видео", the fifth category. If nothing matches, the first tab stays
            // selected.
            if (category == category_) selected = tabs_.GetTabCount();
            tabs_.AddTab({.name = category});
        }
        tabs_.SelectTab(selected);
        ShowTab();
    }

    // Fills both lists for the selected tab. It also runs after an installation, to ask again
    // which programs are installed; the featured tasks are then drawn anew and may change.
    void ShowTab() {
        const std::vector<const LSuiteTask*> tasks = ListSuiteTasks(GetCategory());
        std::vector<LSuiteEntry> entries = ListSuitePrograms(tasks, IsSuiteProgramInstalled);
        std::vector<LSuiteEntry> featured;
        for (const LSuiteTask* task : ChooseFeaturedTasks(tasks)) {
            const auto isIts = [&](const LSuiteEntry& entry) {
                // Compares pointers, which works because both lists point into the same catalogue
                // table.
                return std::ranges::find(entry.tasks, task) != entry.tasks.end();
            };
            const auto entry = std::ranges::find_if(entries, isIts);
            // A task whose program isn't in the catalogue has no entry and is left out. Two
            // featured tasks of one program give two entries.
            if (entry != entries.end()) featured.push_back({entry->program, {task}, entry->isInstalled});
        }
        tasks_.Show(std::move(featured));
        // Moved only now, because the featured entries were made from this list.
        programs_.Show(std::move(entries));
    }

    void Search() {
        // Trimmed first, so that a text of nothing but spaces gets the hint instead of a search.
        const std::string text(TrimWhitespace(GetEditText(kSearchText)));
        if (text.empty()) return ShowBubbleTip(kSearch, "Введите ключевые слова для поиска");
        std::string page =
            FormatString("/cgi-bin/search-ru.exe?q=%U&site=%U", text, ReadSetting("ServiceHosts", "MakerSite"));
        AppendMailAccount(page);
        OpenAddress(BuildMakerUrl(LMakerHost::Site, page));
    }

    static void OpenNewsletterPage() {
        const std::string account = GetSystemMailSettings().account;
        std::string page =
            BuildMakerUrl(LMakerHost::Site,
                          "/software/newsletter.html?" + (account.empty() ? "" : FormatString("email=%U", account)));
        // The address can be empty, and then nothing may be appended, or it would no longer be
        // recognized as empty.
        if (!page.empty()) AppendRefData(page);
        OpenAddress(page);
    }

    static void OpenSuiteProgramPage(const LSuiteProgram& program) {
        const std::string_view page(program.page);
        const bool isOnSecond = page.starts_with('+');
        // The flag serves as the number of characters to skip: 1 drops the plus sign, 0 keeps the
        // whole path.
        OpenAddress(BuildMakerUrl(isOnSecond ? LMakerHost::SecondSite : LMakerHost::Site,
                                  FormatString("/%sindex.html?ref=tessalysuite", page.substr(isOnSecond))));
    }

    // The command is queued, since the list is still handling the click.
    void StartSoon(const LSuiteEntry& entry, const std::string& task) {
        // A copy, since the lists may be filled again before the queued command arrives.
        pending_ = entry;
        pendingTask_ = task;
        QueueCommand(kStart);
    }

    // Works on local copies, so that a later click or the end of the dialog can't change the entry
    // during the tasks.
    void StartSuiteProgram() {
        const LSuiteEntry entry = pending_;
        const std::string name = entry.program->name;
        // Comes before the installation, so that the entry still tells whether the program was
        // there when the user clicked.
        RecordSuiteUsage(entry, GetCategory(), pendingTask_);
        // The dialog may be closed while a task or message is showing. The id can still be looked
        // up then, whereas members of this object must not be touched, so each use of the dialog
        // after such a wait follows a new check.
        const LWindowId self = Id();
        if (!entry.isInstalled) {
            const LResult installed = RunTask(this, {.title = "Установить программу"}, [&](LTaskContext& task) {
                return InstallRelatedProgram(task, name, "su");
            });
            if (!FindWindow(self)) return;
            if (installed == LResult::Failed) TellWhereToGet(*entry.program);
            // Only a finished installation goes on to the start. A failed one has just been
            // explained, and any other result ends without a message. The window is looked up
            // again because that message had to wait for the user.
            if (installed != LResult::Done || !FindWindow(self)) return;
            ShowTab();
        }
        (void)RunTask(this, {.title = "Запуск стороннего приложения"},  // the dialog shows failures
                      [&](LTaskContext& task) { return StartRelatedProgram(task, {.name = name}); });
    }

    void TellWhereToGet(const LSuiteProgram& program) {
        const std::string page = BuildMakerUrl(LMakerHost::Site, "/software/index.html");
        // Without a web address, the advice leaves out the page instead of showing an empty place
        // in the sentence.
        const std::string advice =
            page.empty()
                ? FormatString("Установите программу %s и попробуйте снова.", program.name)
                : FormatString("Загрузите программу %s со страницы %s и попробуйте снова.", program.name, page);
        ShowError(this,
                  "Morvane Редактор анимации не может запустить программу, нужную для выполнения выбранной задачи.\n" +
                      advice,
                  "Morvane Редактор анимации");
    }

    std::string category_;
    const std::chrono::steady_clock::time_point openedAt_ = std::chrono::steady_clock::now();
    LTabBar tabs_;
    LSuiteProgramTile programs_;
    LSuiteTasksPanel tasks_;
    // Set by StartSoon and read when the queued command arrives; a second click before that
    // replaces the first.
    LSuiteEntry pending_{};
    std::string pendingTask_;
};

}  // namespace

void ShowSuiteLauncher(LWindow* owner, const std::string& category) {
    // Openings with and without an owner window are counted under separate keys.
    const char* const key = owner ? "oi" : "oe";
    WriteSettingNumber(kUsage, key, ReadSettingNumber(kUsage, key, 0) + 1);
    LSuiteLauncherDialog(category).Run(owner);
}
