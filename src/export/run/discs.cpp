#include "export/run/discs.h"

#include <optional>
#include <utility>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "disc/burner/burn_job.h"
#include "disc/burner/drive_list.h"

namespace {

const LWaitOptions kMaking = {.title = "Создание фильма...",
                              .cancelQuestion = "Вы уверены, что хотите отменить операцию?",
                              .showsTimeLeft = true};

// Where the film lies until it is on the disc.
class WorkingFolder {
public:
    WorkingFolder() : path_(MakeTemporaryFolder()) {}
    ~WorkingFolder() {
        if (!path_.empty()) DeleteFolderTree(path_);
    }
    const std::string& Path() const { return path_; }

private:
    const std::string path_;
};

LResult Fail(MVExportJob& job, const std::string& error) {
    job.error = error;
    return LResult::Failed;
}

bool WantsAnotherCopy(LWindow* owner) {
    LMessageBox question{.message = "Записать еще диск",
                         .detail =
                             "Хотите записать еще один такой же диск? Если да, вставьте новый диск прежде, чем "
                             "продолжать.",
                         .buttons = {"Записать еще диск", "Готово"}};
    return question.DoModal(owner) == 1;
}

// Nothing when the drive's disc can't be written; the job has the reason.
std::optional<LDiscType> ChooseDiscType(LWindow* owner, MVExportJob& job) {
    std::vector<LDiscDriveRecord> drives;
    const LResult scanned = RunTask(owner, {.title = "Обнаружение записывающих устройств"}, [&](LTaskContext& task) {
        drives = ScanDrives(task);
        return LResult::Done;
    });
    const auto index = static_cast<size_t>(job.settings.disc.drive);
    if (scanned != LResult::Done || index >= drives.size()) {
        job.error = "Не удалось инициализировать дисковод.";
        return {};
    }
    const LDiscDriveRecord& drive = drives[index];
    if (drive.media == LMediaKind::None) {
        job.error = BurnErrorText(LBurnCode::NoDisc);
        return {};
    }
    LDiscDriveOptions options;
    options.Load();
    if (!drive.isBlank && !(IsRewritableMedia(drive.media) && options.eraseRewritable)) {
        job.error = "Диск, который вы вставили содержит данные. Пожалуйста, вставьте чистый диск.";
        return {};
    }
    return NarrowDiscType(LDiscType::AnyData, drive.media);
}

// A disc with nothing but the film as a file.
LResult WriteDataDisc(LWindow* owner, MVExportJob& job) {
    MVExportSettings::Disc& disc = job.settings.disc;
    const bool makesImage = disc.drive == MVExportSettings::kNoDrive;
    const std::optional<LDiscType> type = makesImage ? LDiscType::JolietDvd : ChooseDiscType(owner, job);
    if (!type) return LResult::Failed;
    const WorkingFolder folder;
    if (folder.Path().empty()) return Fail(job, "Не удалось создать видео файл.");
    disc.filmPath = JoinPath(folder.Path(), SanitizeFileName(disc.name), GetOutputExtension(job.output));
    LResult result = RunTask(owner, kMaking, [&](LTaskContext& task) { return RunExportJob(task, job); });
    if (result != LResult::Done) {
        if (result == LResult::Failed && job.error.empty()) job.error = "Не удалось создать видео файл.";
        return result;
    }

    LDiscCompilation content(disc.name);
    if (!content.Root().AddFile(disc.filmPath)) return Fail(job, BurnErrorText(LBurnCode::FileMissing));
    do {
        LDiscBurnJob burning(content, *type, makesImage ? disc.imagePath : "");
        burning.SetDrive(disc.drive);
        result = RunTask(owner, kMaking, [&](LTaskContext& task) { return burning.Run(task); });
        if (result == LResult::Failed) job.error = burning.GetErrorText();
    } while (result == LResult::Done && !makesImage && WantsAnotherCopy(owner));
    return result;
}

class DiscService : public MVDiscService {
public:
    explicit DiscService(MVMakeDiscPage makePage) : makePage_(std::move(makePage)) {}

    bool Serves(MVDestination destination) const override {
        return destination == MVDestination::DvdData || destination == MVDestination::BlurayData;
    }
    std::unique_ptr<LExportPage> MakePage(const MVExportContext& context) override { return makePage_(context); }
    LResult WriteDisc(LWindow* owner, MVExportJob& job) override { return WriteDataDisc(owner, job); }

private:
    const MVMakeDiscPage makePage_;
};

}  // namespace

std::shared_ptr<MVDiscService> MakeDiscService(MVMakeDiscPage makePage) {
    return std::make_shared<DiscService>(std::move(makePage));
}
