#include "disc/burner/burn_job.h"

#include <optional>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "disc/image/image_file.h"
#include "disc/image/image_thread.h"

namespace {

constexpr char kWait[] = "Пожалуйста, подождите...";

}  // namespace

LDiscBurnJob::LDiscBurnJob(const LDiscCompilation& disc, LDiscType type, std::string imagePath)
    : disc_(disc), type_(type), imagePath_(std::move(imagePath)) {
    options_.Load();
}

LResult LDiscBurnJob::Run(LTaskContext& task) {
    task.SetStatusLine(imagePath_.empty() ? "Идет запись на диск" : "Идет запись в ISO образ");
    if (disc_.Root().children.empty())
        return Refuse(task, "Запись диска провалилась, потому что нет файлов для записи.");
    LDiscPlanOptions plan;
    if (options_.bootable && !options_.bootImage.empty()) {
        std::optional<std::string> bytes = ReadWholeFile(options_.bootImage);
        if (!bytes) {
            return Refuse(task, FormatString("Невозможно открыть источник ISO файла \"%s\".", options_.bootImage));
        }
        plan.bootImage = std::move(*bytes);
    }
    if (task.ShouldStop()) return Finish({LBurnCode::Cancelled});
    LDataDiscThread image(disc_, type_, std::move(plan));
    return WriteImage(task, image);
}

std::string LDiscBurnJob::GetErrorText() const { return isTold_ ? "" : BurnErrorText(status_.code); }

LResult LDiscBurnJob::Refuse(LTaskContext& task, const std::string& message) {
    task.SetStatus(message);
    isTold_ = true;
    status_ = {LBurnCode::CannotMakeImage, message};
    return LResult::Failed;
}

LResult LDiscBurnJob::Finish(LBurnStatus status) {
    status_ = std::move(status);
    return status_.Result();
}

LResult LDiscBurnJob::WriteImage(LTaskContext& task, LDataDiscThread& image) {
    LImageFile file;
    if (!file.Open(imagePath_))
        return Refuse(task, FormatString("Не удается открыть ISO файл для записи \"%s\".", imagePath_));
    task.SetStatusLine("Генерирование файловой системы");
    task.SetStatusLine(kWait, 1);
    if (!image.Start()) return Finish({LBurnCode::CannotMakeFileSystem});
    LBurnStatus status = image.Wait(task);
    if (!status.IsDone()) return Finish(std::move(status));
    task.SetStatusLine("Идет запись в ISO образ");
    return Finish(image.Write(task, file, false));
}
