/*
 * Compares the program's version with the one named in a small text file on the server. At
 * startup, StartupVersionCheck uses only the number that an earlier LookForNewVersion left in the
 * settings, and reports whether the server should be asked again. CheckForUpdatesCommand instead
 * fetches the file while a dialog waits and uses the answer directly. Both ways go through
 * FetchVersionFile, and an empty address of the file switches them off.
 */
#include "app/news/update_check.h"

#include <cmath>
#include <ctime>

#include "app/program/web_links.h"
#include "corelib/os/program.h"
#include "corelib/settings/settings.h"
#include "corelib/text/dates.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "net/http/fetch.h"

namespace {

constexpr char kSettings[] = "Settings", kNewerVersion[] = "NewerVersion", kCheckedSystem[] = "OSCheck",
               kCrashed[] = "VersionCheckAfterCrash", kCrashCheck[] = "LastCrashCheck", kToldVersion[] = "ToldVersion",
               kNoPrompt[] = "PromptUpdateDisabled";

std::string BuildVersionFileUrl() { return BuildMakerUrl(LMakerHost::Downloads, "/versions/morvane_mac_ru.txt"); }

struct VersionFile {
    int latest = 0;
    std::string infoPage;
};

// Reads the next field. The fields have a fixed order; there may be other text between them.
bool ReadField(std::string_view& text, std::string_view key, std::string& value) {
    const size_t start = text.find(key);
    if (start == text.npos) return false;
    text.remove_prefix(start + key.size());
    value = TrimWhitespace(TakeUntil(text, "&\r\n"));
    return !value.empty();
}

LResult FetchVersionFile(LTaskContext& task, VersionFile& file) {
    constexpr size_t kMostBytes = 2048;
    constexpr int kTimeoutMs = 17'000;
    task.SetStatusLine("Проверка на обновленную версию...");
    task.SetStatusLine("Подождите, это не должно занять много времени...", 1);
    task.SetProgress(0);
    std::string text;
    const LResult result = FetchUrlText(task, BuildVersionFileUrl(), text, kMostBytes, kTimeoutMs);
    if (result != LResult::Done) return result;
    std::string_view rest = text;
    std::string version, download;
    // The reads run from left to right, as the fixed order requires, and stop at the first missing
    // field. The download field must be present although its value isn't kept.
    if (!ReadField(rest, "version=", version) || !ReadField(rest, "info=", file.infoPage) ||
        !ReadField(rest, "download=", download)) {
        return LResult::Failed;
    }
    file.latest = ParseVersion(version);
    task.SetProgress(1);
    // A version that can't be read is 0 and counts as a failure, so it never replaces a stored
    // number.
    return file.latest ? LResult::Done : LResult::Failed;
}

int GetOwnVersion() { return ParseVersion(kProgramVersion); }

// Changes the settings as well as reading them: the mark of a crash is used up by the call. After
// a crash, a program built 7 months ago is due at once, and one built 3 months ago only if the
// last such check is more than 28 days old. Without a crash, it takes 18 months.
bool IsStartupCheckDue() {
    constexpr int kSecondsBetweenCrashChecks = 28 * 24 * 3600, kMonthsAfterCrash = 6, kMonths = 18;
    const LDateTime now = time(nullptr), built = GetBuildDate();
    const bool crashed = ReadSettingBool(kSettings, kCrashed, false);
    DeleteSetting(kSettings, kCrashed);
    if (crashed && (now > AddMonths(built, kMonthsAfterCrash) ||
                    now - ReadSettingNumber(kSettings, kCrashCheck, 0) > kSecondsBetweenCrashChecks)) {
        WriteSettingNumber(kSettings, kCrashCheck, now);
        return true;
    }
    // Once kServedSystem has been stored, age alone is no longer a reason to ask, until a program
    // with another system number runs.
    return now >= AddMonths(built, kMonths) && ReadSettingInt(kSettings, kCheckedSystem, 0) != kServedSystem;
}

void TellOfNoVersion(LWindow& window, const char* why) {
    LMessageBox{.message = "Нет информации о версии", .detail = why}.DoModal(&window);
}

void TellOfLatestVersion(LWindow& window) {
    const std::string newsletter = BuildNewsletterUrl();
    LMessageBox box{.message = "Новейшая версия", .detail = "Вы используете самую свежую версию"};
    if (!newsletter.empty()) {
        box.detail +=
            "\r\n\r\nПодпишитесь на новостную рассылку от Tessaly сегодня, чтобы получать сообщения о будущих "
            "обновлениях.";
        box.buttons[0] = "Подписаться";
        box.buttons[1] = "Может, позже";
    }
    // The first button also returns 1 when there is no newsletter, hence the second check of the
    // address.
    if (box.DoModal(&window) == 1 && !newsletter.empty()) OpenAddress(newsletter);
}

}  // namespace

int ParseVersion(const std::string& text) {
    constexpr double kHighest = 1000;
    const double version = ParseNumber(text).value_or(0);
    // Rounds because the product can fall just below the whole number: 1.15 * 100 is
    // 114.99999999999999, which a plain cast would turn into 114. Text without a number, and
    // values outside the range, give 0.
    return version > 0 && version < kHighest ? static_cast<int>(std::lround(version * 100)) : 0;
}

// Does nothing if the maker's site isn't set up, since users couldn't get a new version from there.
bool StartupVersionCheck(bool& asksServer) {
    asksServer = false;
    if (BuildVersionFileUrl().empty() || BuildProductUrl().empty()) return true;
    // Called once and kept, since a second call would no longer find the mark of a crash.
    const bool isDue = IsStartupCheckDue();
    const int latest = ReadSettingInt(kSettings, kNewerVersion, 0);
    // There is no need to ask while a newer version is already known.
    asksServer = isDue && latest <= GetOwnVersion();
    // A version that the user was told of is offered again only when a check is due; another
    // number is offered at once.
    const bool isNews = isDue || latest != ReadSettingInt(kSettings, kToldVersion, 0);
    if (latest <= GetOwnVersion() || !isNews || ReadSettingBool(kSettings, kNoPrompt, false)) return true;
    // Stored before the question, so that any answer counts as having been told.
    WriteSettingNumber(kSettings, kToldVersion, latest);
    WriteSettingNumber(kSettings, kCheckedSystem, kServedSystem);
    LMessageBox question{.message = "Доступна новая версия",
                         .detail =
                             "Доступны новые функции и исправленные ошибки для Morvane.\r\n\r\n"
                             "Скачать новую версию с " +
                             ReadSetting("ServiceHosts", "MakerSite") + ".",
                         .buttons = {"Получить новую версию", "Может, позже"}};
    if (question.DoModal(nullptr) != 1) return true;
    OpenAddress(BuildProductUrl());
    return false;
}

void LookForNewVersion(LTaskContext& task) {
    VersionFile file;
    if (FetchVersionFile(task, file) != LResult::Done) return;
    WriteSettingNumber(kSettings, kNewerVersion, file.latest);
    // If there is a newer version, this is left to StartupVersionCheck, which stores it when it
    // tells the user.
    if (file.latest <= GetOwnVersion()) WriteSettingNumber(kSettings, kCheckedSystem, kServedSystem);
}

void CheckForUpdatesCommand(LWindow& window) {
    if (BuildVersionFileUrl().empty()) return TellOfNoVersion(window, "Сервер обновлений ещё не настроен.");
    VersionFile file;
    const LResult result = RunTask(&window, {.title = "Проверить обновления"},
                                   [&](LTaskContext& task) { return FetchVersionFile(task, file); });
    if (result == LResult::Cancelled) return;
    if (result != LResult::Done) {
        return TellOfNoVersion(window, "Информация о версии Morvane на данный момент не доступна в сети.");
    }
    if (file.latest <= GetOwnVersion()) return TellOfLatestVersion(window);
    // The setting that turns off the prompt also applies when the user asks for the check.
    if (ReadSettingBool(kSettings, kNoPrompt, false)) return;
    LMessageBox question{
        .message = "Доступна новая версия",
        .detail = "Новая версия Morvane теперь доступна для скачивания. Хотите узнать больше о новой версии?",
        .buttons = {"Просмотр", "Отмена"}};
    if (question.DoModal(&window) == 1) OpenForeignAddress(file.infoPage);
}
