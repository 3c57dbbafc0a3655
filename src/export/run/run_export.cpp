/*
 * Takes an export from the chosen destination to its delivery, with progress windows and questions
 * to the user. MakeAndDeliver picks the way: a plain export runs the job as one task, a disc is
 * left to the disc service, and an upload first renders into a temporary file and then sends it.
 * The job carries the path, the error and the fate of the local copy between these steps and back
 * to the caller.
 */
#include "export/run/run_export.h"

#include <unistd.h>

#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "dialogs/message_box.h"

namespace {

// Collects the reason of a failed upload for a single message.
class UploadTask : public LQuietTaskContext {
public:
    using LQuietTaskContext::LQuietTaskContext;
    // Keeps the latest status text instead of showing it. If the service fails, that text serves
    // as the reason.
    void SetStatus(const std::string& text) override { reason = text; }
    void SetProgress(double fraction) override { inner_.SetProgress(fraction); }

    std::string reason;
};

std::string TellWhereCopyIs(const MVExportJob& job) { return "Копия вашего фильма была сохранена сюда: \n" + job.path; }

// False if the user doesn't want to replace the existing file, or if it stays in use.
bool CheckDiscImageTarget(LWindow* owner, const std::string& path) {
    if (FileExists(path) &&
        !ConfirmBox(owner, "В выбранной вами папке уже есть файл. Хотите перезаписать?", "Morvane", "Перезаписать")) {
        return false;
    }
    // Asks again as long as the file is locked, so the user can close the other application and go
    // on. Button 1 is the first one, which repeats.
    while (IsFileLocked(path)) {
        LMessageBox question{.message = "Morvane Редактор анимации",
                             .detail =
                                 "Не удалось открыть файл для записи. Убедитесь, что он не используется другим "
                                 "приложением, и повторите попытку.",
                             .buttons = {"Повторить", "Отмена"},
                             .style = LMessageBox::Warning};
        if (question.DoModal(owner) != 1) return false;
    }
    return true;
}

// Repeats the upload until it succeeds or the user gives up. The video is kept.
LResult Upload(LWindow* owner, MVExportJob& job, MVUploadService& uploads) {
    for (;;) {
        std::string reason;
        const LResult result = RunTask(owner, DescribeExportStep("Идет загрузка..."), [&](LTaskContext& task) {
            task.SetStatusLine("Идет загрузка...");  // until the service says more
            UploadTask upload(task);
            const LResult end = uploads.Upload(upload, job);
            reason = upload.reason;
            return end;
        });
        if (result == LResult::Done) {
            // The local file is deleted after a successful upload, and only if the settings ask
            // for it.
            if (job.settings.upload.deleteFile) unlink(job.path.c_str());
            return result;
        }
        // Set before the messages, which name the copy. A retry resets it, so that a later success
        // doesn't report a kept copy.
        job.isCopyKept = true;
        if (result == LResult::Cancelled) {
            LMessageBox{.message = "Загрузка отменена",
                        .detail = "Загрузка отменена. " + TellWhereCopyIs(job),
                        .style = LMessageBox::Warning}
                .DoModal(owner);
            return result;
        }
        if (reason.empty()) reason = "Проверьте подключение к Интернету и повторите попытку.";
        LMessageBox question{.message = "Не удалось загрузить файл.",
                             .detail = reason + "\n\n" + TellWhereCopyIs(job),
                             .buttons = {"Повторить", "Отмена"},
                             .style = LMessageBox::Warning};
        if (question.DoModal(owner) != 1) return result;
        job.isCopyKept = false;
    }
}

LResult MakeAndUpload(LWindow* owner, MVExportJob& job, MVUploadService& uploads) {
    // Must be set before the job runs, because Run takes its path from the settings.
    job.settings.upload.path = MakeTemporaryFile(GetOutputExtension(job.output));
    const LResult result = RunTask(owner, DescribeExportStep(), [&](LTaskContext& task) {
        task.SetStatusLine("Проверка статуса авторизации");
        UploadTask check(task);
        // Asks the service before rendering, so that a missing login doesn't cost the user the
        // whole rendering time. An error that the service has set itself takes precedence over its
        // last status text.
        if (uploads.CanUpload(check, job)) return RunExportJob(task, job);
        if (job.error.empty()) job.error = check.reason;
        return task.ShouldStop() ? LResult::Cancelled : LResult::Failed;
    });
    if (result == LResult::Done) return Upload(owner, job, uploads);
    // Reached if there is no finished video. After a failed upload the file stays, as Upload has
    // returned above.
    unlink(job.settings.upload.path.c_str());
    return result;
}

LResult MakeAndDeliver(LWindow* owner, MVExportJob& job, const MVExportServices& services) {
    const MVDestinationInfo* const info = FindDestination(job.settings.destination);
    // Serve is asked before services.uploads or services.discs is used.
    if (!info || !services.Serve(*info)) {
        job.error = "Недопустимый тип экспорта.";
        return LResult::Failed;
    }
    if (info->step == MVExportStep::Upload) return MakeAndUpload(owner, job, *services.uploads);
    if (info->step == MVExportStep::Disc) {
        const MVExportSettings::Disc& disc = job.settings.disc;
        // Without a drive, the disc goes into an image file, which may exist already. If the user
        // declines to replace it, the export counts as cancelled and shows no error.
        const bool makesImage = disc.drive == MVExportSettings::kNoDrive;
        if (makesImage && !CheckDiscImageTarget(owner, disc.imagePath)) return LResult::Cancelled;
        return services.discs->WriteDisc(owner, job);
    }
    return RunTask(owner, DescribeExportStep(), [&](LTaskContext& task) { return RunExportJob(task, job); });
}

}  // namespace

LWaitOptions DescribeExportStep(const char* title) {
    return {.title = title, .cancelQuestion = "Вы уверены, что хотите отменить операцию?", .showsTimeLeft = true};
}

LResult RunExportWithProgress(LWindow* owner, MVExportJob& job, const MVExportServices& services) {
    const LResult result = MakeAndDeliver(owner, job, services);
    // The video is no longer being read here, as DescribeLoss requires. A lost file explains a
    // failure better than the error of the step that stumbled over it, so it replaces that text;
    // other results stay untouched.
    const std::string loss = job.media.DescribeLoss();
    if (result == LResult::Failed && !loss.empty()) job.error = loss;
    return result;
}
