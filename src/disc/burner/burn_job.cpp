/*
 * Writes a compilation to a disc or an image file. Run checks the input and passes a plan to
 * WriteDisc or WriteImage; both let a thread plan the file system and then write the result. For a
 * disc, the drive and the medium are checked first, the disc is erased if necessary while the plan
 * is made, and the free room is compared with the finished plan before writing. Refusals with
 * details leave their text in refusal_, which GetErrorText prefers to the general text for the
 * code.
 */
#include "disc/burner/burn_job.h"

#include <optional>
#include <utility>

#include "corelib/files/file.h"
#include "corelib/log/log.h"
#include "corelib/text/format.h"
#include "disc/burner/drive_media.h"
#include "disc/burner/strategies.h"
#include "disc/image/image_file.h"

namespace {

constexpr char kWait[] = "Пожалуйста, подождите...", kCloseDrive[] = "Пожалуйста, закройте привод, если он открыт";
constexpr double kMegabyte = 1024 * 1024;

LBurnCode WhyDriveCannotWrite(LDiscFamily family) {
    // Indexed by the family, so the order has to match LDiscFamily: CD, DVD, HD DVD, Blu-ray. The
    // same goes for the table in WhyDiscDoesNotFit.
    constexpr LBurnCode kCodes[] = {LBurnCode::DriveWritesNoCd, LBurnCode::DriveWritesNoDvd,
                                    LBurnCode::DriveWritesNoHdDvd, LBurnCode::DriveWritesNoBluray};
    return kCodes[static_cast<int>(family)];
}

LBurnCode WhyDiscDoesNotFit(LDiscFamily family) {
    constexpr LBurnCode kCodes[] = {LBurnCode::DiscIsNoCd, LBurnCode::DiscIsNoDvd, LBurnCode::DiscIsNoHdDvd,
                                    LBurnCode::DiscIsNoBluray};
    return kCodes[static_cast<int>(family)];
}

}  // namespace

LDiscBurnJob::LDiscBurnJob(const LDiscCompilation& disc, LDiscType type, std::string imagePath)
    : disc_(disc), type_(type), imagePath_(std::move(imagePath)) {
    // The options are read once, here; Run doesn't load them again.
    options_.Load();
}

LResult LDiscBurnJob::Run(LTaskContext& task) {
    // Otherwise GetErrorText could still return the refusal of an earlier run.
    refusal_.clear();
    ShowStep(task);
    LDiscPlanOptions plan;
    // The order of these checks matters: ReadBootImage fills plan.bootImage while its condition is
    // evaluated, and the next branch checks the size. Without a boot image, the size is 0 and
    // passes.
    if (disc_.Root().children.empty()) {
        status_ = Refuse(LBurnCode::FileMissing, "Запись диска провалилась, потому что нет файлов для записи.");
    } else if (options_.bootable && !options_.bootImage.empty() && !ReadBootImage(plan.bootImage)) {
        status_ = Refuse(LBurnCode::FileMissing,
                         FormatString("Невозможно открыть источник ISO файла \"%s\".", options_.bootImage));
    } else if (plan.bootImage.size() > LDiscPlanOptions::kMaxBootImage) {
        status_ = Refuse(LBurnCode::CannotMakeFileSystem,
                         FormatString("Загрузочный образ \"%s\" слишком большой. Он может занимать не более 32 МБ.",
                                      options_.bootImage));
    } else if (task.ShouldStop()) {
        status_ = {LBurnCode::Cancelled};
    } else {
        status_ = imagePath_.empty() ? WriteDisc(task, std::move(plan)) : WriteImage(task, std::move(plan));
    }
    // Cancelling isn't a failure, so it isn't logged.
    if (status_.Result() == LResult::Failed) {
        LogMessage("Disc: error %d, sense %x %x %x, %s", status_.code, status_.senseKey, status_.senseCode,
                   status_.senseQualifier, status_.text);
    }
    return status_.Result();
}

std::string LDiscBurnJob::GetErrorText() const { return refusal_.empty() ? BurnErrorText(status_.code) : refusal_; }

void LDiscBurnJob::ShowStep(LTaskContext& task) const {
    task.SetStatusLine(imagePath_.empty() ? "Идет запись на диск" : "Идет запись в ISO образ");
}

LBurnStatus LDiscBurnJob::Refuse(LBurnCode code, const std::string& reason) {
    refusal_ = reason;
    return {code, reason};
}

bool LDiscBurnJob::ReadBootImage(std::string& bytes) const {
    std::optional<std::string> file = ReadWholeFile(options_.bootImage);
    // If the file can't be read, `bytes` stays as it was.
    if (file) bytes = std::move(*file);
    return file.has_value();
}

// The file systems are planned on another thread while the drive is prepared.
LBurnStatus LDiscBurnJob::WaitForPlan(LTaskContext& task, LDataDiscThread& image) const {
    task.SetStatusLine("Генерирование файловой системы");
    task.SetStatusLine(kWait, 1);
    LBurnStatus status = image.Wait(task);
    ShowStep(task);
    return status;
}

LBurnStatus LDiscBurnJob::WriteImage(LTaskContext& task, LDiscPlanOptions plan) {
    LImageFile file;
    // Opened before the planning starts, so that a bad path is reported at once.
    if (!file.Open(imagePath_)) {
        return Refuse(LBurnCode::CannotMakeImage,
                      FormatString("Не удается открыть ISO файл для записи \"%s\".", imagePath_));
    }
    LDataDiscThread image(disc_, type_, std::move(plan));
    if (!image.Start()) return {LBurnCode::CannotMakeFileSystem};
    LBurnStatus status = WaitForPlan(task, image);
    return status.IsDone() ? image.Write(task, file, false) : status;
}

// Burning

LBurnStatus LDiscBurnJob::WriteDisc(LTaskContext& task, LDiscPlanOptions plan) {
    LDiscDrive drive;
    if (options_.drive == LDiscDriveOptions::kNoDrive || !drive.Open(options_.drive)) return {LBurnCode::NoDrive};
    LDiscDriveCaps caps;
    LBurnStatus status = CheckDriveAndMedia(task, drive, caps);
    if (!status.IsDone()) return status;
    const LDiscTypeInfo& info = GetDiscTypeInfo(type_);
    if (!info.iso && !info.udf) return {LBurnCode::CannotMakeFileSystem};  // checked now, before the disc is erased

    // Depends on the opened drive, and has to be set before the plan moves into the thread.
    plan.sectorsPerBlock = drive.SectorsPerWrite();
    LDataDiscThread image(disc_, type_, std::move(plan));
    if (!image.Start()) return {LBurnCode::CannotMakeFileSystem};
    LDiscInfo state;
    // Erasing can take minutes, so the planning thread already runs meanwhile. The number of
    // sectors is read only after WaitForPlan has succeeded, since it comes from the plan.
    status = PrepareMedia(task, drive, caps, state);
    if (status.IsDone()) status = WaitForPlan(task, image);
    if (status.IsDone() && !options_.overburn) status = CheckRoom(task, drive, state, image.Sectors());
    if (status.IsDone() && !options_.overburn)
        status = drive.SetWriteSpeed(task, caps, options_.speed, image.Sectors() - 1);
    if (status.IsDone()) status = WriteToDisc(task, drive, caps, image);
    if (status.IsDone()) {
        (void)drive.SynchronizeCache(task);
        // The drive's cache is written out first, so that the check finds all data on the disc. If
        // the check fails, the steps below still release the disc, and the failure is returned.
        if (options_.verify) status = Verify(task, drive, image);
        drive.AllowRemoval(task);
        if (options_.loadEject) drive.Eject();
    }
    return status;
}

LBurnStatus LDiscBurnJob::CheckDriveAndMedia(LTaskContext& task, LDiscDrive& drive, LDiscDriveCaps& caps) {
    task.SetStatusLine("Проверка дисковода и медиа файлов", 1);
    // A disc in an open tray would count as missing.
    if (options_.loadEject) drive.CloseTray();
    LBurnStatus status = OpenMedia(task, drive, type_);
    if (!status.IsDone()) return status;
    if (!GetDriveCaps(task, drive, caps).IsDone()) caps.cd = true;  // all burners can write CDs
    const LDiscTypeInfo& info = GetDiscTypeInfo(type_);
    // The drive is checked before the medium, because another disc doesn't help if the drive can't
    // write this family.
    if (!caps.CanWrite(info.family)) return {WhyDriveCannotWrite(info.family)};
    if (MediaFitsDiscType(drive.GetMedia(), type_)) return {};
    return Refuse(
        WhyDiscDoesNotFit(info.family),
        FormatString("Тип записываемого вами диска %s, а вы загрузили %s. Пожалуйста, вставьте правильный диск.",
                     info.name, MediaKindName(drive.GetMedia())));
}

// Erases the disc if this is allowed, and refuses discs that can't be written.
LBurnStatus LDiscBurnJob::PrepareMedia(LTaskContext& task, LDiscDrive& drive, const LDiscDriveCaps& caps,
                                       LDiscInfo& info) {
    constexpr uint64_t kSlack = 4'000'000;  // in bytes; reserved for the file systems
    // The plan may not be finished yet, so the size is estimated from the files. It serves only
    // for the speed and the erasing; CheckRoom gets the number from the plan.
    const auto estimate = static_cast<uint32_t>(ToSectors(disc_.Root().roundedSize + kSlack));
    LBurnStatus status = drive.ReadDiscInformation(task, info);
    if (!status.IsDone()) return status;
    const LMediaKind media = drive.GetMedia();
    // DVD+RW and BD-RE discs must be formatted before their first use, so they go through
    // EraseMedia below even though they are blank. The option for erasing isn't needed then, as no
    // data is lost.
    const bool isFresh = info.state == LDiscInfo::Empty && info.lastSession == 0 && info.backgroundFormat == 0 &&
                         (media == LMediaKind::DvdPlusRw || media == LMediaKind::BdRe);
    const bool isBlank = IsMediaBlank(task, drive, info);
    // Discs that can't be erased are refused first, since the advice to turn on erasing would be
    // no help with them.
    if (!isBlank && !info.isErasable) {
        if (options_.loadEject) drive.Eject();
        return Refuse(
            LBurnCode::DiscNotBlank,
            FormatString("Вставленный диск %s - он не пустой и не перезаписываемый, пожалуйста, вставьте другой "
                         "диск в дисковод",
                         MediaKindName(media)));
    }
    if (!isBlank && !options_.eraseRewritable) {
        return Refuse(
            LBurnCode::DiscNotBlank,
            FormatString("%s. Чтобы стереть его, выберите опцию \"Стереть перезаписываемые диски, если они не "
                         "пустые\" и попробуйте снова.",
                         BurnErrorText(LBurnCode::DiscNotBlank)));
    }
    if (!isBlank || isFresh) {
        (void)drive.SetWriteSpeed(task, caps, options_.speed, estimate);
        status = EraseMedia(task, drive, options_.fullErase ? LBlanking::Full : LBlanking::Minimal, estimate);
        // Returned unchanged, since Refuse would turn the cancelling into a failure.
        if (status.Is(LBurnCode::Cancelled)) return status;
        if (!status.IsDone()) {
            return Refuse(LBurnCode::EraseFailed,
                          FormatString("%s. Пожалуйста, попробуйте с другим диском или понизьте скорость записи.",
                                       BurnErrorText(status.code)));
        }
        // Erasing changes the state of the disc, and WriteDisc passes `info` on to CheckRoom.
        status = drive.ReadDiscInformation(task, info);
        ShowStep(task);
    }
    (void)drive.EnableWriteCache(task);  // errors don't matter, since the cache only makes the drive faster
    return status;
}

LBurnStatus LDiscBurnJob::CheckRoom(LTaskContext& task, LDiscDrive& drive, const LDiscInfo& info, uint32_t sectors) {
    uint32_t room = 0;
    LBurnStatus status = GetFreeBlocks(task, drive, info, room);
    if (!status.IsDone() || room >= sectors - 1) return status;
    // kMegabyte is a floating-point number; a quotient of integers would be 0 here.
    const auto toMegabytes = [](uint32_t count) { return count * (kDiscSector / kMegabyte); };
    return Refuse(
        LBurnCode::NoSpace,
        FormatString("У %s объем %4.2fMB, а вы пытаетесь записать %4.2fMB. Пожалуйста, вставьте диск большего "
                     "объема, либо уменьшите количество файлов.",
                     MediaKindName(drive.GetMedia()), toMegabytes(room), toMegabytes(sectors - 1)));
}

// Ejects and reloads the disc first, so that the drive reads the disc and not its own cache.
LBurnStatus LDiscBurnJob::Verify(LTaskContext& task, LDiscDrive& drive, LDataDiscThread& image) const {
    constexpr int kWaitMs = 60'000;
    task.SetProgress(0);
    task.SetStatusLine("Подтверждение записи");
    if (options_.loadEject) {
        drive.Eject();
        drive.CloseTray();
    }
    // The number of tries has no limit: while the disc is missing or the drive isn't ready, each
    // try waits with a budget of 60 seconds, and then the user is asked to close the drive.
    // Cancelling ends this, and other errors are left to the call below.
    for (;;) {
        const LBurnStatus ready =
            drive.WaitUntilReady(task, {.missingIsError = true, .budgetMs = kWaitMs, .stopsOnCancel = true});
        if (task.ShouldStop()) return {LBurnCode::Cancelled};
        if (!ready.Is(LBurnCode::NoDisc) && !ready.Is(LBurnCode::DriveNotReady)) break;
        task.SetStatusLine(kCloseDrive, 1);
        task.Sleep(200);
    }
    task.SetStatusLine(kWait, 1);
    // The same function writes and verifies; `true` selects verifying, while WriteImage passes
    // false.
    return image.Write(task, drive, true);
}
