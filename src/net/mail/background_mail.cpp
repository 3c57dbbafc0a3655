/*
 * Sends mail in the way chosen in the settings, and runs a worker thread that sends queued mail in
 * the background. Send puts a job into pending_, from which the worker takes it; a failed job
 * moves to retries_ and is tried again after growing pauses. lock_ guards pending_, which callers
 * and the worker share, while retries_ is left to the worker until the destructor has stopped it.
 */
#include "net/mail/background_mail.h"

#include <algorithm>
#include <utility>

#include <unistd.h>

#include "corelib/log/log.h"
#include "corelib/settings/settings.h"
#include "net/mail/local.h"
#include "net/mail/smtp.h"
#include "net/mail/system_settings.h"

using Clock = std::chrono::steady_clock;

namespace {

constexpr char kSection[] = "Email";
constexpr int kMostRetries = 15;

bool IsOn(const char* key, bool usually) {
    const std::string value = ReadSetting(kSection, key);
    return value.empty() ? usually : value != "0";
}

// On first use, copies the system's mail settings to ours.
void EnsureEmailDefaults() {
    if (IsOn("DefaultsSet", false)) return;
    // Set before copying, so the copying is tried once, even if the system has no mail settings.
    WriteSetting(kSection, "DefaultsSet", "1");
    const LSystemMailSettings system = GetSystemMailSettings();
    const auto begin = [](const char* key, const std::string& value) {
        if (!value.empty() && !SettingExists(kSection, key)) WriteSetting(kSection, key, value);
    };
    begin("MailSMTPHost", system.smtpHost);
    begin("ReplyToEmail", system.account);
}

// Writes all messages to the log, since this thread has no window to show them.
class LoggingTask : public LQuietTaskContext {
public:
    using LQuietTaskContext::LQuietTaskContext;
    void SetStatus(const std::string& text) override { LogMessage("Посылается Email: %s", text); }
    void SetStatusLine(const std::string& text, unsigned) override { SetStatus(text); }
};

void DeleteFiles(const LMailJob& job) {
    if (!job.deletesFiles) return;
    for (const std::string& path : job.request.attachments) unlink(path.c_str());
}

}  // namespace

LResult SendMail(LTaskContext& task, LMailRequest& request) {
    task.SetStatusLine("Подготовка сообщения", 1);
    EnsureEmailDefaults();
    // With no settings stored, the Mail app is used. SMTP is reached only if "UseAppleMail" is "0"
    // and "UseSendMail" is missing or "0".
    if (IsOn("UseAppleMail", true)) return SendMailWithMailApp(task, request);
    if (IsOn("UseSendMail", false)) return SendMailWithSendmail(task, request);
    if (!IsOn("UseSMTPHost", true)) return SendMailSmtp(task, request, {});
    return SendMailSmtp(task, request,
                        {.relay = ReadSetting(kSection, "MailSMTPHost"),
                         .userName = ReadSetting(kSection, "SMTPUserName"),
                         .password = ReadEncipheredSetting(kSection, "SMTPPassword"),
                         .sendsDirectly = IsOn("SendDirect", true),
                         .usesTls = IsOn("UseSSL", false)});
}

LBackgroundEmailThread::~LBackgroundEmailThread() {
    // The thread must end first, as it uses both lists. Jobs still waiting are dropped along with
    // their files.
    thread_.StopAndWait();
    std::ranges::for_each(pending_, DeleteFiles);
    std::ranges::for_each(retries_, DeleteFiles);
}

void LBackgroundEmailThread::Start() {
    thread_.StartThread([this](LTaskContext& task) { Run(task); }, LThreadPriority::Background);
}

void LBackgroundEmailThread::Send(LMailJob job) {
    std::lock_guard guard(lock_);
    pending_.push_back(std::move(job));
    // Still under the lock: otherwise the worker could finish the job and set idle_ before this
    // clears it.
    idle_.Drain();
    newJob_.Set();
}

void LBackgroundEmailThread::Run(LTaskContext& task) {
    SetThreadLogName("BGEmail");
    LoggingTask logging(task);
    while (!task.ShouldStop()) {
        // Drained before looking for jobs, so a job added after the look sets the signal again and
        // ends the wait. Drained after the look, that signal could be lost.
        newJob_.Drain();
        LMailJob job;
        if (TakeJob(job)) {
            Finish(job, sender_(logging, job.request));
        } else {
            task.WaitSignal(newJob_, TimeToNextRetry());
        }
    }
    idle_.Set();
}

bool LBackgroundEmailThread::TakeJob(LMailJob& job) {
    std::list<LMailJob>* from = &pending_;
    std::lock_guard guard(lock_);
    auto found = pending_.begin();
    if (found == pending_.end()) {
        // Jobs that wait for a retry don't count as work here.
        idle_.Set();
        from = &retries_;
        // The wait grows with each failure: one pause after the first, three after the third.
        found = std::ranges::find_if(
            retries_, [&](const LMailJob& failed) { return Clock::now() - failed.failedAt > failed.retries * pause; });
        if (found == retries_.end()) return false;
    }
    job = std::move(*found);
    from->erase(found);
    return true;
}

int LBackgroundEmailThread::TimeToNextRetry() const { return retries_.empty() ? -1 : static_cast<int>(pause.count()); }

void LBackgroundEmailThread::Finish(LMailJob& job, LResult result) {
    // Done and Cancelled both end the job. With 15 retries, a job is tried 16 times, over at least
    // 120 pauses.
    if (result != LResult::Failed || job.retries == kMostRetries) return DeleteFiles(job);
    ++job.retries;
    job.failedAt = Clock::now();
    retries_.push_back(std::move(job));
}
