#include "export/run/discs.h"

#include <utility>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "disc/burner/burn_job.h"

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

// A disc with nothing but the film as a file.
LResult WriteDataDisc(LWindow* owner, MVExportJob& job) {
    MVExportSettings::Disc& disc = job.settings.disc;
    const bool makesImage = disc.drive == MVExportSettings::kNoDrive;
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
        LDiscBurnJob burning(content, LDiscType::JolietDvd, makesImage ? disc.imagePath : "");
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
