// The menus and commands that concern the whole program, and the web pages of the help menu.
#include <algorithm>

#include "app/news/update_check.h"
#include "app/page_queries.h"
#include "app/program/program_window.h"
#include "app/program/web_links.h"
#include "controls/toolbar/sharing.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "editor/command_ids.h"
#include "gui/paint/picture_ids.h"

namespace {

// These ids arrive in OnCommand as plain integers, together with the ids of the editor's commands
// and of the base class, so a new value must not collide with any of those.
enum Command {
    kAbout = CommandCode("abou"),
    kQuit = CommandCode("quit"),
    kCloseWindow = CommandCode("clos"),
    kZoom = CommandCode("maxi"),
    kMinimise = CommandCode("mini"),
    kHelpTopics = 9020,
    kProductPage = 3333,
    kMakerPage = 3334,
    kSupportPage = 3336,
    kSuggestionPage = 3337,
    kBugPage = 3338,
    kNewsletterPage = 3340,
    kForumPage = 3341,
    kMakerOnFacebook = 9030,
    kMakerOnTwitter = 9031,
    kCheckForUpdates = 9405,
};

// Each OpenSubmenu needs its own kCloseSubmenu. AddProgramMenus counts on this table giving
// exactly three top-level menus, with the program's own menu first: if a menu is added or removed
// here, the offsets of its rotation must change too.
constexpr MenuTableRow kMenus[] = {
    OpenSubmenu("Morvane"),
    {kAbout, "О программе Morvane"},
    kMenuSeparator,
    {kCmdOptions, "Настройки..."},
    kMenuSeparator,
    {kQuit, "Выход Morvane"},
    kCloseSubmenu,

    OpenSubmenu("Окно"),
    {kZoom, "На весь экран"},
    {kMinimise, "Минимизировать"},
    kCloseSubmenu,

    OpenSubmenu("Справка"),
    {kHelpTopics, "Morvane Редактор анимации Справка"},
    kMenuSeparator,
    {kProductPage, "Morvane Домашняя страница"},
    {kSupportPage, "Страница технической поддержки"},
    {kSuggestionPage, "Отправить предложение или отзыв"},
    {kBugPage, "Отправить сообщение об ошибке"},
    {kNewsletterPage, "Подписаться на новости"},
    kMenuSeparator,
    {kMakerOnFacebook, "Поставить лайк Tessaly Software в Facebook", LPicture::LikeOnFacebook},
    {kMakerOnTwitter, "Отслеживать Tessaly Software в Twitter", LPicture::Twitter},
    kMenuSeparator,
    {kMakerPage, "Tessaly Software Домашняя страница"},
    kMenuSeparator,
    {kCheckForUpdates, "Проверить, есть ли новая версия"},
    kCloseSubmenu,
};

// The key for kCloseWindow belongs to an item that isn't in kMenus. AddProgramMenus adds that item
// to the file menu, and applies this table last, when the items exist.
constexpr LKeyToCommandMap kShownKeys[] = {
    {LKey::Command | 'Q', kQuit},
    {LKey::Command | 'W', kCloseWindow},
    {LKey::Command | 'M', kMinimise},
    {LKey::F1, kHelpTopics},
};

// Returns "" for a command without a page and for a host that isn't set up. OpenAddress turns that
// into a message, so callers needn't check.
std::string AddressOf(int command) {
    const std::string about = "?software=Morvane&version=7.55MAC&lang=ru";
    switch (command) {
        case kProductPage: return BuildProductUrl();
        case kMakerPage: return BuildPageUrl("+ru/index");
        case kSupportPage: return BuildMakerUrl(LMakerHost::Site, "/animation/ru/support.html");
        case kSuggestionPage: return BuildMakerUrl(LMakerHost::Site, "/software/suggestion.html" + about);
        case kNewsletterPage: return BuildNewsletterUrl();
        case kBugPage:
            // The question mark that starts the query comes from `about`, so the other parameters
            // are joined with "&". They are collected even if the host turns out to be missing and
            // the result is "".
            return BuildMakerUrl(
                LMakerHost::SecondSite,
                FormatString("/software/bug.html%s&iid=%s&data=%s&rdf=%s&appbits=64", about,
                             ReadSetting("Software", "IID"), BuildSystemInfoQuery(), BuildReferralQuery()));
        case kForumPage: return ReadSetting("ServiceHosts", "MakerForum");
        case kMakerOnFacebook: return ReadSetting("ServiceHosts", "MakerPage");
        case kMakerOnTwitter: return ReadSetting("ServiceHosts", "MakerOnTwitter");
        default: return {};
    }
}

}  // namespace

// Call it after BuildMenus, which replaces menu_ and would drop what is added here.
void LMainWindow::AddProgramMenus() {
    menu_.FillFromTable(kMenus);
    auto& items = menu_.Native()->items;
    // The three new menus are the last items. With File, Edit, Morvane, Window, Help, the range
    // ends before Window, and its last item goes first: Morvane, File, Edit, Window, Help.
    std::rotate(items.begin(), items.end() - 3, items.end() - 2);  // moves the program's own menu to the front
    menu_.Native()->changed();
    // The menu is found by its visible title, and comes from the rows given to BuildMenus. If they
    // have no such title, the item for closing the window is left out.
    if (const platform::Ref<platform::Menu> file = menu_.FindSubmenu("Файл")) {
        LMenu fileMenu(file);
        fileMenu.AddSeparator();
        fileMenu.AddItem(kCloseWindow, "Закрыть окно");
    }
    for (const LKeyToCommandMap& shown : kShownKeys) menu_.SetItemShortcut(shown.command, shown.key);
}

// Commands are tried in a fixed order: first the ids of this file, then the share commands, and at
// last the base class.
void LMainWindow::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kAbout: return aboutBox_.ShowAboutBox(*this);
        case CommandCode("pref"): return ShowOptions();
        // The result can be ignored: if a dialog is open or the user cancels, the window simply
        // stays.
        case kQuit: QuitRequested(); return;
        // Goes through the virtual OnCommand again, so that a derived window sees the same cancel
        // command as from any other source.
        case kCloseWindow: return OnCommand(kCommandCancel, notifyCode);
        case kZoom: return GetNativeWindow()->zoom();
        case kMinimise: return GetNativeWindow()->minimise(true);
        case kHelpTopics: return ShowHelp();
        case kCheckForUpdates: return CheckForUpdatesCommand(*this);
        case kProductPage:
        case kMakerPage:
        case kSupportPage:
        case kSuggestionPage:
        case kBugPage:
        case kNewsletterPage:
        case kForumPage:
        case kMakerOnFacebook:
        case kMakerOnTwitter: return OpenAddress(AddressOf(id));
        default: break;
    }
    const std::string page = BuildProductUrl();
    const size_t scheme = page.find("://");
    const std::string shared = page.empty() ? page : FormatString("%U", page.substr(scheme + 3));
    if (!HandleShareCommand(id, toolBar_, shared)) LTabbedToolBarDialog::OnCommand(id, notifyCode);
}
