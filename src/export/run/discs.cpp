/*
 * Puts a finished film on a disc or into a disc image, either as a plain file on a data disc or as
 * a DVD or Blu-ray for players. DiscService picks the way by the destination. Both ways check the
 * drive first, then create the video in a temporary folder, and then burn it, if wanted several
 * times from the same result. The job is passed through all steps: its settings name the drive and
 * the image, and `error` receives the reason for a failure, while a cancelled step returns its
 * result without a text.
 */
#include "export/run/discs.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "corelib/files/path.h"
#include "corelib/files/unfinished_folder.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "disc/authoring/author_disc.h"
#include "disc/burner/burn_job.h"
#include "disc/burner/drive_list.h"
#include "export/run/run_export.h"
#include "media/output/output_limits.h"

namespace {

constexpr char kNoVideo[] = "Не удалось создать видео файл.";
constexpr char kNoDrive[] = "Не удалось инициализировать дисковод.";
constexpr char kNoDisc[] =
    "В вашем дисководе нет диска. Пожалуйста, вставьте диск.\n\nВы также могли получить эту ошибку, если вставленный "
    "диск не поддерживается вашим дисководом; например, вы загрузили DVD-R в дисковод, который не может их записывать "
    "(CD-ROM или DVD-ROM).";
constexpr char kNotBlank[] = "Диск, который вы вставили содержит данные. Пожалуйста, вставьте чистый диск.";

// Lets a step record its error and return in one statement.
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
    // 1 is the first button; any other answer ends the copying.
    return question.DoModal(owner) == 1;
}

// Scans again on every call, so that it sees a disc that was just inserted. Returns nothing if the
// scan was cancelled or the drive is gone.
std::optional<LDiscDriveRecord> FindDrive(LWindow* owner, int number) {
    std::vector<LDiscDriveRecord> drives;
    const LResult scanned = RunTask(owner, {.title = "Обнаружение записывающих устройств"}, [&](LTaskContext& task) {
        // The lambda may fill the local list by reference, as RunTask returns only after the task
        // has ended.
        drives = ScanDrives(task);
        return LResult::Done;
    });
    const auto found = std::ranges::find(drives, number, &LDiscDriveRecord::number);
    if (scanned != LResult::Done || found == drives.end()) return {};
    return *found;
}

bool CanBeErased(const LDiscDriveRecord& drive) {
    LDiscDriveOptions options;
    options.Load();
    // Takes both: a medium that can be erased, and the user's setting that allows it.
    return IsRewritableMedia(drive.media) && options.eraseRewritable;
}

// Data discs, which contain the video as a file

// Returns nothing if the disc in the drive can't be written; job.error has the reason.
std::optional<LDiscType> ChooseDataDiscType(LWindow* owner, MVExportJob& job) {
    const auto drive = FindDrive(owner, job.settings.disc.drive);
    if (!drive) {
        job.error = kNoDrive;
    } else if (drive->media == LMediaKind::None) {
        job.error = kNoDisc;
    } else if (!drive->isBlank && !CanBeErased(*drive)) {
        job.error = kNotBlank;
    } else {
        // The medium decides which kind of data disc it becomes.
        return NarrowDiscType(LDiscType::AnyData, drive->media);
    }
    return {};
}

LResult RunDataDiscExport(LWindow* owner, MVExportJob& job) {
    MVExportSettings::Disc& disc = job.settings.disc;
    const bool makesImage = disc.drive == MVExportSettings::kNoDrive;
    // An image has no medium to go by, so its type is fixed.
    const std::optional<LDiscType> type = makesImage ? LDiscType::JolietDvd : ChooseDataDiscType(owner, job);
    // ChooseDataDiscType has already set the error.
    if (!type) return LResult::Failed;
    // Has to exist until the function ends, since each copy reads the video from it.
    const LUnfinishedFolder folder(GetCachesFolder());  // for the video until it is on the disc
    if (folder.GetPath().empty()) return Fail(job, kNoVideo);
    disc.videoPath = JoinPath(folder.GetPath(), SanitizeFileName(disc.name), GetOutputExtension(job.output));
    LResult result = RunTask(owner, DescribeExportStep(), [&](LTaskContext& task) { return RunExportJob(task, job); });
    if (result != LResult::Done) {
        // A more precise error from the export is kept. Cancelling is no error and gets no text.
        if (result == LResult::Failed && job.error.empty()) job.error = kNoVideo;
        return result;
    }

    LDiscCompilation content(disc.name);
    if (!content.Root().AddFile(disc.videoPath)) return Fail(job, BurnErrorText(LBurnCode::FileMissing));
    // The video is rendered once, above; only the burning repeats, with a new burn job for each
    // copy. An image is written a single time.
    do {
        LDiscBurnJob burning(content, *type, makesImage ? disc.imagePath : "");
        burning.SetDrive(disc.drive);
        result = RunTask(owner, DescribeExportStep(), [&](LTaskContext& task) { return burning.Run(task); });
        if (result == LResult::Failed) job.error = burning.GetErrorText();
    } while (result == LResult::Done && !makesImage && WantsAnotherCopy(owner));
    return result;
}

// Video discs, for players

constexpr int64_t kBlurayBytes = 26'843'545'600;  // the size of an image

// job.error must be empty on entry, because the result is derived from it at the end.
bool FitsVideo(const LDiscDriveRecord& drive, LDiscType type, MVExportJob& job) {
    if (drive.media == LMediaKind::None) {
        job.error = kNoDisc;
    } else if (!MediaFitsDiscType(drive.media, type)) {
        job.error =
            FormatString("Тип записываемого вами диска %s, а вы загрузили %s. Пожалуйста, вставьте правильный диск.",
                         GetDiscTypeInfo(type).name, MediaKindName(drive.media));
    } else if (!drive.isBlank && drive.media != LMediaKind::BdRe && !CanBeErased(drive)) {
        // A BD-RE doesn't get here even with data on it and whatever the setting for erasing says.
        job.error = kNotBlank;
    }
    return job.error.empty();
}

// Widened before the multiplication, because the 4.7 GB of a DVD don't fit into 32 bits.
int64_t GetFreeBytes(const LDiscDriveRecord& drive) { return int64_t{drive.freeSectors} * kDiscSector; }

// Rendering takes long, and the disc may have been removed meanwhile.
LResult WaitForDisc(LWindow* owner, MVExportJob& job, LDiscType type, int64_t bytes) {
    // Scans and asks again until a suitable disc is found or the user gives up. `bytes` is the
    // space the film was made for, not its actual size.
    for (;;) {
        const auto drive = FindDrive(owner, job.settings.disc.drive);
        LMessageBox question{.message = "Ошибка", .buttons = {"Продолжить", "Отмена"}, .style = LMessageBox::Warning};
        if (!drive) {
            question.detail = "Не удалось инициализировать дисковод для записи. Хотите попробовать снова?";
            question.buttons[0] = "Повторить";
        } else if (drive->media == LMediaKind::None) {
            question.detail = "Пожалуйста, заново вставьте диск, затем нажмите Продолжить.";
        } else if (!MediaFitsDiscType(drive->media, type)) {
            question.message = "Неверный тип диска";
            question.detail = FormatString(
                "Вставлен неверный тип диска. Пожалуйста, заново вставьте %s диск, затем нажмите Продолжить.",
                type == LDiscType::BlurayVideo ? "BD" : "DVD");
        } else if (drive->freeSectors > 0 && GetFreeBytes(*drive) < bytes) {  // 0 if unknown
            question.detail =
                "Диск, который вы вставили, меньше, чем тот, что был раньше. Это значит, что ваш фильм может не "
                "поместиться на диск. Пожалуйста, вставьте предыдущий диск, затем нажмите Продолжить.";
        } else {
            // Reached with a disc of the right type that is large enough, or whose free space is
            // unknown.
            return LResult::Done;
        }
        // Giving up counts as cancelling if the drive is there, but as a failure if it can't be
        // found.
        if (question.DoModal(owner) != 1) return drive ? LResult::Cancelled : Fail(job, kNoDrive);
    }
}

bool HasNextDisc(LWindow* owner) {
    LMessageBox question{.message = "Записать еще диск",
                         .detail = "Пожалуйста, вставьте следующий диск, чтобы записать копию вашего фильма.",
                         .buttons = {"Продолжить", "Отмена"}};
    return question.DoModal(owner) == 1;
}

// Chooses the bit rates with which the film fills the disc.
bool FitBitrate(MVExportJob& job, int64_t bytes) {
    LOutputSettings::Dvd& video = job.output.dvd;
    // Music would lose its high notes with the lowest rate, which is offered at first.
    constexpr int kLowestSound = 96, kGoodSound = 192;
    // Only the value 96 is raised; any other rate is taken for the user's choice and kept.
    if (video.audioBitrate == kLowestSound) video.audioBitrate = kGoodSound;
    video.maxBitrate = 9000;
    // The sound takes its share of the space first, so its rate must be final before this line.
    video.averageBitrate = ComputeDiscVideoBitrate(job.length, video.audioBitrate, video.maxBitrate, bytes);
    // Below 1, there is no room for a picture, and the caller reports that the space is too small.
    return video.averageBitrate >= 1;
}

LDiscClip MakeFilm(const MVExportJob& job) {
    LDiscClip film{.video = job.MakeVideo(), .sound = job.MakeSound()};
    // The film needs a chapter at its start even without bookmarks.
    film.chapters.Insert(0);
    for (const LTimeLineBookmark& bookmark : job.composition->bookmarks) {
        // Bookmarks may lie behind the exported part, and a chapter at or after its end would lead
        // nowhere.
        if (bookmark.time < job.length) film.chapters.Insert(bookmark.time);
    }
    return film;
}

// The size of the video is limited by the disc in the drive, or by the largest image.
LResult RunVideoDiscExport(LWindow* owner, MVExportJob& job, LDiscType type) {
    const MVExportSettings::Disc& disc = job.settings.disc;
    const bool makesImage = disc.drive == MVExportSettings::kNoDrive, isDvd = type == LDiscType::DvdVideo;
    // Image sizes, as a first assumption; the Blu-ray one is 25 x 1024³ bytes. With a drive, the
    // free space of its disc replaces them if it is known.
    int64_t bytes = isDvd ? kDvdImageBytes : kBlurayBytes;
    if (!makesImage) {
        const auto drive = FindDrive(owner, disc.drive);
        if (!drive) return Fail(job, kNoDrive);
        if (!FitsVideo(*drive, type, job)) return LResult::Failed;
        if (drive->freeSectors > 0) bytes = GetFreeBytes(*drive);  // 0 if unknown
    }
    // Only an automatic DVD bit rate is fitted. This has to happen before SaveToProfile, as the
    // project below takes its settings from the profile.
    if (isDvd && disc.dvd.autoBitrate && !FitBitrate(job, bytes)) {
        return Fail(job, BurnErrorText(LBurnCode::NoSpace));
    }
    job.output.SaveToProfile();

    const LUnfinishedFolder folder(GetCachesFolder());  // for the video until it is on the disc
    if (folder.GetPath().empty()) return Fail(job, kNoVideo);
    const LDiscAuthoringRequest request(type);
    // The request is const, but it only points to the project, which may still be changed. Both
    // runs below use this one object.
    LDiscAuthoringProject& project = *request.project;
    project.outputFolder = folder.GetPath();
    project.profile = job.output.profile;
    project.compilation.SetLabel(disc.name);
    if (makesImage) project.imagePath = disc.imagePath;
    project.drive = disc.drive;
    AddClipToTitle(project.GetTitle(1), disc.name, MakeFilm(job));
    // Authoring and burning differ only in the mode. The error of a failed run is copied from the
    // project to the job.
    const auto run = [&](LDiscAuthoringProject::Mode mode) {
        project.mode = mode;
        const LResult result =
            RunTask(owner, DescribeExportStep(), [&](LTaskContext& task) { return AuthorDisc(task, request); });
        if (result == LResult::Failed) job.error = project.error;
        return result;
    };

    // Creates the disc's files in the folder, from which every copy is burned without rendering
    // again.
    LResult result = run(LDiscAuthoringProject::Mode::Author);
    if (result == LResult::Done && !makesImage) result = WaitForDisc(owner, job, type, bytes);
    if (result != LResult::Done) return result;
    LDiscDriveOptions options;
    options.Load();
    for (int copy = 1;; ++copy) {
        result = run(LDiscAuthoringProject::Mode::Burn);
        // With three copies set, it burns, asks, burns, asks, burns and returns. Declining the
        // next disc returns Done, because the copies so far succeeded.
        if (result != LResult::Done || makesImage || copy >= options.copies || !HasNextDisc(owner)) return result;
    }
}

// Connects the disc export to the rest of the program through an interface. The page is made by a
// function passed in, so this code doesn't depend on the page's class.
class DiscService : public MVDiscService {
public:
    explicit DiscService(MVMakeDiscPage makePage) : makePage_(std::move(makePage)) {}

    bool Serves(MVDestination destination) const override {
        return FindDestination(destination)->step == MVExportStep::Disc;
    }
    std::unique_ptr<LExportWizardPage> MakePage(const MVExportContext& context) override { return makePage_(context); }
    LResult WriteDisc(LWindow* owner, MVExportJob& job) override {
        switch (job.settings.destination) {
            case MVDestination::DvdVideo: return RunVideoDiscExport(owner, job, LDiscType::DvdVideo);
            case MVDestination::BlurayVideo: return RunVideoDiscExport(owner, job, LDiscType::BlurayVideo);
            // Every other destination gets a data disc with the video as a file.
            default: return RunDataDiscExport(owner, job);
        }
    }

private:
    const MVMakeDiscPage makePage_;
};

}  // namespace

std::shared_ptr<MVDiscService> MakeDiscService(MVMakeDiscPage makePage) {
    return std::make_shared<DiscService>(std::move(makePage));
}
