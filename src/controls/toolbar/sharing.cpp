/*
 * Builds the menu for sharing and carries out its commands. HandleShareCommand shows or hides the
 * icons itself; for the networks it gets an address from AddressFor and opens it in the system. An
 * empty address means that something isn't set up, and leads to a message instead.
 */
#include "controls/toolbar/sharing.h"

#include "controls/toolbar/tabbed_toolbar.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "gui/input/menu.h"
#include "gui/paint/picture_ids.h"
#include "gui/windows/window.h"
#include "net/auth/services.h"
#include "platform/desktop.h"
#include "platform/panels.h"

namespace {

// kShareIcons in the header repeats the numbers of the four networks' commands, so change them in
// both places.
enum Command {
    kHideIcons = 9301,
    kShowIcons = 9302,
    kFacebook = 9310,
    kTwitter = 9311,
    kLinkedIn = 9316,
    kLike = 9320,
};

constexpr MenuTableRow kMenu[] = {
    OpenSubmenu("Настройки обмена"),
    {kLike, "Поставить лайк Tessaly Software в Facebook", LPicture::LikeOnFacebook},
    kMenuSeparator,
    {kFacebook, "Поделиться Morvane на Facebook", LPicture::ShareOnFacebook},
    {kTwitter, "Поделиться Morvane на Twitter", LPicture::Twitter},
    {kLinkedIn, "Поделиться Morvane на LinkedIn", LPicture::Linkedin},
    kMenuSeparator,
    {kHideIcons, "Спрятать иконки обмена"},
    {kShowIcons, "Показать иконки обмена"},
    kCloseSubmenu,
};

std::string AddressFor(int command, const std::string& page) {
    // This page comes from the settings and doesn't depend on `page`, so it is handled before the
    // test for an empty one.
    if (command == kLike) return ReadSetting("ServiceHosts", "MakerPage");
    if (page.empty()) return {};
    if (command == kFacebook) {
        const std::string host = ReadServiceHost("Facebook", "www.facebook.com");
        // FormatString turns each "%%" into "%", so "%%3A%%2F%%2F" arrives in the address as
        // "%3A%2F%2F", the encoded form of "://".
        return FormatString(
            "https://%s/v4.0/dialog/share?app_id=%s&display=page&href=http%%3A%%2F%%2F%s"
            "&redirect_uri=https%%3A%%2F%%2F%s",
            host, ReadServiceCredential("FacebookApp", "100000000000001"), page, host);
    }
    if (command == kTwitter) {
        return FormatString("https://%s/?status=%U%s", ReadServiceHost("Twitter", "twitter.com"),
                            "Я только что скачал Morvane Редактор анимации. Попробуй здесь: ", page);
    }
    // Only LinkedIn is left here, as HandleShareCommand lets no other commands through.
    return FormatString("http://%s/shareArticle?url=%s&title=Tessaly+Software&mini=true",
                        ReadServiceHost("LinkedIn", "www.linkedin.com"), page);
}

}  // namespace

LMenu MakeShareMenu(bool iconsShown) {
    LMenu menu;
    menu.FillFromTable(kMenu);
    // Just one of the two items is enabled, the one that would change something.
    menu.EnableItem(kHideIcons, iconsShown);
    menu.EnableItem(kShowIcons, !iconsShown);
    return menu;
}

bool HandleShareCommand(int command, LTabbedToolBar& toolBar, const std::string& page) {
    switch (command) {
        case kHideIcons: toolBar.HideShareIcons(); return true;
        case kShowIcons: toolBar.ShowShareIcons(); return true;
        case kFacebook:
        case kTwitter:
        case kLinkedIn:
        case kLike: break;
        // False leaves the command to the caller. The commands above return true, even if only the
        // message appears.
        default: return false;
    }
    const std::string address = AddressFor(command, page);
    if (address.empty()) {
        // The toolbar may have no window; the message is then shown without an owner.
        const LWindow* const window = toolBar.GetWindow();
        platform::Alert{.message = "Эта страница ещё не настроена.", .buttons = {"OK"}}.run(
            window ? window->GetNativeWindow() : nullptr);
    } else {
        platform::openUrl(address);
    }
    return true;
}
