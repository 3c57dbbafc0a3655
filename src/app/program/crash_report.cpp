/*
 * Asks the user about a run that ended badly, opens the problem page and passes the crash log on.
 * There are two ways in: RunCrashHandlerMode in the new process right after a crash, and
 * CheckPreviousRun in a later start. Both give OfferReport the earliest time that a matching log
 * may have. The sender must be set before that, or the log is only shown.
 */
#include "app/program/crash_report.h"

#include <ctime>
#include <random>

#include <unistd.h>

#include "app/page_queries.h"
#include "app/program/crash_log.h"
#include "app/program/web_links.h"
#include "corelib/files/folder_tree.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "gui/system_services.h"
#include "platform/desktop.h"

namespace {

constexpr char kTitle[] = "Было обнаружено неправильное выключение";

LCrashLogSender sendLog;

// Uses UTC, with tm_year counted from 1900 and tm_mon from 0, so 124 and 0 give "2024-01". The
// random number from 0 to 9999 makes equal names unlikely for crashes in the same second.
std::string MakeCrashName() {
    const time_t now = time(nullptr);
    tm utc;
    gmtime_r(&now, &utc);
    return FormatString("Mac_Morvane_%.4d-%.2d-%.2d-%.2d-%.2d-%.2d-%04d.crash", utc.tm_year + 1900, utc.tm_mon + 1,
                        utc.tm_mday, utc.tm_hour, utc.tm_min, utc.tm_sec, std::random_device()() % 10'000);
}

std::string BuildProblemUrl(const std::string& crashName) {
    return BuildMakerUrl(
        LMakerHost::Site,
        FormatString("/software/bug.html?software=Morvane&version=7.55&lang=ru&xi=AbTermOrHang-Mac1300&iid=%s&data=%s"
                     "&rdf=%s",
                     ReadSetting("Software", "IID"), BuildCrashDataQuery(crashName), BuildReferralQuery()));
}

void ShowLog(const std::string& log) {
    LMessageBox box{.message = "Отчет об ошибке сохранен на вашем компьютере",
                    .detail =
                        "Отправить его разработчикам пока нельзя: сервер не настроен. Вы можете посмотреть "
                        "отчет и передать его сами:\n" +
                        log,
                    .buttons = {"Открыть отчет", "Закрыть", "Показать в папке"}};
    // Buttons are numbered from 1 in the order of the list, so 2 is the button that closes the
    // box.
    switch (box.DoModal(nullptr)) {
        case 1: platform::openUrl(log); break;
        case 3: RevealInFinder(log); break;
        default: break;
    }
}

// The page address and the sender get the same name, which ties the report to its log. Without a
// log the name is empty, and just the page is opened.
void ReportProblem(const std::string& log) {
    const std::string name = log.empty() ? std::string() : MakeCrashName();
    const std::string page = BuildProblemUrl(name);
    if (log.empty() || !page.empty()) OpenAddress(page);
    if (log.empty()) return;
    if (!sendLog) return ShowLog(log);
    const LResult result = RunTask(nullptr, {.title = "Загрузка файла аварийного дампа"}, [&](LTaskContext& task) {
        task.SetStatusLine("Загрузка файла аварийного дампа");
        return sendLog(task, log, name);
    });
    // The log is deleted only after it was sent. After a failure it stays on the disk, until a
    // later crash handler run finds it older than 90 days.
    if (result == LResult::Done) unlink(log.c_str());
}

// The question is asked even if no log was found, since the user can still describe the problem on
// the page.
void OfferReport(LDateTime since) {
    const std::string log = FindNewestOwnCrashLog(since);
    if (!log.empty()) DemangleCrashLog(log);
    LMessageBox box{.message = kTitle,
                    .detail =
                        "Ой! Morvane была закрыта по непонятным причинам. Помогите исправить эту проблему, нажав "
                        "ниже 'Сообщить об ошибке' и составив отчет об ошибке для наших разработчиков.\r\n\r\nМы "
                        "ценим вашу помощь!",
                    .buttons = {"Заявить об ошибке", "Нет"}};
    if (box.DoModal(nullptr) == 1) ReportProblem(log);
}

}  // namespace

void SetCrashLogSender(LCrashLogSender sender) { sendLog = std::move(sender); }

void CheckPreviousRun(LDateTime start) {
    LMessageBox box{.message = kTitle,
                    .detail =
                        "Программа Morvane зависла или закрылась при последнем запуске?\r\n\r\nВыберите "
                        "'Закрылась', если Morvane перестала работать. Выберите 'Другое' если произошло что-то "
                        "еще (например, компьютер завис или сам перезагрузился) или вы не заметили ничего "
                        "необычного или не помните.",
                    .buttons = {"Закрылась", "Что-то другое"}};
    if (box.DoModal(nullptr) == 1) OfferReport(start);
}

int RunCrashHandlerMode() {
    // Leaves time for writing the log and starting this process. If the crash was at 1000 and this
    // line runs at 1015, logs from 955 on are considered.
    constexpr int kLongestStart = 60;         // in seconds since the crash
    constexpr int kOldLogs = 90 * 24 * 3600;  // in seconds
    LPlainTaskContext task;
    (void)DeleteFilesOlderThan(task, GetCrashLogFolder(), kOldLogs);  // errors are ignored: the next crash tries again
    OfferReport(time(nullptr) - kLongestStart);
    return 0;
}
