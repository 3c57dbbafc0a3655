/*
 * Turns page names into addresses and hands them to the browser. The builders end in
 * BuildMakerUrl, which reads the host from the settings and returns "" if it is missing; that
 * empty string travels up to OpenAddress, which shows a message instead. Help topics prefer the
 * installed manual and fall back to it again if there is no help site.
 */
#include "app/program/web_links.h"

#include <array>

#include "app/page_queries.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/help.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "net/http/url.h"
#include "platform/desktop.h"

std::string BuildMakerUrl(LMakerHost host, const std::string& path) {
    // The names are in the order of LMakerHost, whose value is the index. A new host needs a name
    // at the same position.
    constexpr std::array kNames = {"MakerSite", "MakerSecondSite", "MakerHelp", "MakerDownloads"};
    const std::string name = ReadSetting("ServiceHosts", kNames[static_cast<size_t>(host)]);
    if (name.empty()) return {};
    return (host == LMakerHost::Help ? "http://" : "https://") + name + path;
}

std::string BuildPageUrl(const std::string& path) {
    const bool isMarked = path.starts_with('+');
    const LMakerHost host = isMarked || path == "ru/index" ? LMakerHost::Site : LMakerHost::SecondSite;
    // The bool counts as 0 or 1 and so cuts off the plus: "+ru/index" gives "/ru/index.html" on
    // the main site, "kb/10227" gives "/kb/10227.html" on the second. The plain "ru/index" goes to
    // the main site too.
    return BuildMakerUrl(host, "/" + path.substr(isMarked) + ".html");
}

// The result may be a path in the resources folder instead of a web address. Usage data is
// appended only to the address of the help site.
std::string BuildHelpUrl(const std::string& topic) {
    const std::string manual = JoinPath(GetResourcesFolder(), "help"), page = JoinPath(manual, topic, ".html");
    if (FileExists(page)) return page;
    std::string url = BuildMakerUrl(LMakerHost::Help, "/help/en/morvane/mac/" + topic + ".html");
    if (url.empty()) return JoinPath(manual, "index.html");
    AppendReferralQuery(url);
    AppendUsageQuery(url);
    // The number of runs is raised at the end of a run, so the current one is added here.
    AppendFormat(url, "&days=%d&runs=%d", DaysSinceInstall(), ReadSettingInt("Settings", "Runs", 0) + 1);
    return url;
}

std::string BuildArticleUrl(const std::string& number) {
    constexpr char kDiscs[] = "10227", kRawSound[] = "10259", kTermsOfYouTube[] = "10285";
    const std::string url = BuildPageUrl("kb/" + number);
    // The manual has no answer for these two articles, so they may return "", and the user is told
    // that the page isn't set up.
    if (!url.empty() || number == kRawSound || number == kTermsOfYouTube) return url;
    return BuildHelpUrl(number == kDiscs ? "finalise_burning" : "formats");
}

std::string BuildProductUrl() { return BuildMakerUrl(LMakerHost::Site, "/animation/ru/index.html"); }

std::string BuildNewsletterUrl() {
    std::string url = BuildMakerUrl(
        LMakerHost::Site, "/software/newsletter.html?software=Morvane&appname=Morvane&version=7.55MAC&lang=ru");
    // An account appended to "" would hide from OpenAddress that the host is missing.
    if (!url.empty()) AppendMailAccount(url);
    return url;
}

void OpenAddress(const std::string& address) {
    if (address.empty()) {
        LMessageBox{.message = "Эта страница ещё не настроена.", .detail = "Её адреса нет в настройках программы."}
            .DoModal(nullptr);
    } else {
        platform::openUrl(address);
    }
}

void OpenForeignAddress(const std::string& address) {
    const std::string full = address.find("://") == address.npos ? "https://" + address : address;
    if (LUrl::Parse(full)) platform::openUrl(full);
}

void ConnectHelp() {
    SetHelpOpener([](LHelpPage kind, const std::string& name) {
        switch (kind) {
            case LHelpPage::Topic: return OpenAddress(BuildHelpUrl(name));
            case LHelpPage::Article: return OpenAddress(BuildArticleUrl(name));
            case LHelpPage::Site: return OpenAddress(BuildPageUrl(name));
        }
    });
}
