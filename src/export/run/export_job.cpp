/*
 * Renders a composition into a movie file, or into a folder of numbered images with a sound file
 * beside them. The job's constructor does the planning: it copies the project, lets the
 * destination's preset fill the output settings and derives from them the format in which frames
 * are rendered. RunExportJob then works out the path, refuses targets that can't be written or
 * that the project uses, and connects the job's video and sound to the writers of one session,
 * which Encode pumps through. A failure comes back as the result, with a text in job.error where a
 * reason is known.
 */
#include "export/run/export_job.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>

#include <unistd.h>

#include "audio/core/limiter.h"
#include "audio/files/wave.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/files/unfinished_folder.h"
#include "corelib/os/memory.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "media/export.h"
#include "media/nodes.h"
#include "media/output/picture_kinds.h"
#include "media/output/video_plan.h"
#include "media/picture_writers.h"
#include "model/time_math.h"
#include "project/project_items.h"
#include "render/composition_source.h"
#include "render/sound_mix.h"

namespace {

constexpr LSize kLargestOwnSize{1920, 1080};  // if the settings have no size
constexpr char kSoundName[] = "sound.wav";    // beside numbered images

LResult Fail(MVExportJob& job, const std::string& error) {
    job.error = error;
    return LResult::Failed;
}

// Returns the format for rendering. It is the format of the file, so that images aren't scaled afterwards. If the
// aspect ratio differs by less than a pixel, the composition takes that of the file and fills the image.
LMediaVideoFormat PlanPictures(const MVExportJob& job, MVSourceComposition& composition) {
    LSize size = job.format.GetSize();
    double frameRate = job.format.frameRate;
    // Without a plan, the size and the rate that the preset left in job.format stay in use.
    if (const auto plan = PlanVideo(job.output, job.format, kExportSampleRate, kExportChannels)) {
        size = plan->shownSize;
        frameRate = plan->video.format.frameRate;
    }
    // A file of 29.97 frames per second has exactly 30000/1001. If the frames were rendered at those times, objects
    // that begin on a frame of the composition could appear one frame late. But 23.98 stands for 24000/1001, too: after
    // some minutes, its frames would lag behind the sound.
    const double ownRate = composition.format.frameRate;
    // Milliseconds by which the last frame would be off. For 29.97 against 30000/1001, an hour
    // gives 3600000 * 0.000001 = 3.6 ms, far below half a frame (16.7 ms), so the composition's
    // own rate is taken. For 23.98 against 24000/1001, the rates differ by 0.000166, which exceeds
    // half a frame (20.9 ms) after about two minutes.
    const double lag = static_cast<double>(composition.duration) * std::abs(ownRate / frameRate - 1);
    if (GetExactFrameRate(ownRate).ToDouble() == frameRate && lag < FrameLength(frameRate) / 2) frameRate = ownRate;
    const double aspect = composition.GetAspect();
    const LSize fitting = FitComposition(composition, size);
    // Example: a composition of 1366:768 in a file of 1280x720 would be 1280.6 pixels wide. That
    // is less than one pixel off, so it fills the image.
    const bool fills =
        std::abs(size.height * aspect - size.width) < 1 || std::abs(size.width / aspect - size.height) < 1;
    if (fills) {
        composition.aspect = {size.width, size.height};
    } else if (job.output.resizeType == static_cast<int>(LResizeType::Crop)) {
        // Cropping needs images that cover the file in both directions. A 4:3 composition fits
        // into 1920x1080 as 1440x1080; the scale is max(1.33, 1), so 1920x1440 is rendered and
        // there is height to cut off. A 1:10 composition fits as 108x1080 and would need 17.8, but
        // stops at 3 with 324x3240.
        const double scale = std::max(1.0 * size.width / fitting.width, 1.0 * size.height / fitting.height);
        constexpr double kMost = 3;  // limits the enlargement for very wide or high compositions
        size = {static_cast<int>(std::lround(fitting.width * std::min(scale, kMost))),
                static_cast<int>(std::lround(fitting.height * std::min(scale, kMost)))};
    } else {
        size = fitting;
    }
    LMediaVideoFormat format = job.format;
    format.SetSize(size);
    // Frames are rendered at a constant rate, whatever the preset has put into the format.
    // WriteFile tells the session separately whether the file may have a variable one.
    format.frameRate = format.variableRate = frameRate;
    format.variable = false;
    return format;
}

// A file of the project that the export would replace; "" if there is none.
std::string FindReplacedSource(const MVExportJob& job) {
    // Compares the files themselves and not the spelling of their paths, so that links are
    // recognized, too. If the target doesn't exist yet, equivalent() reports an error and returns
    // false: a new file replaces nothing.
    const auto isSame = [](const std::string& a, const std::string& b) {
        std::error_code isMissing;
        return std::filesystem::equivalent(a, b, isMissing);
    };
    const char* const extension = FindPictureKind(job.settings.pictures.format).extension;
    const auto isReplaced = [&](const std::string& file) {
        if (job.settings.destination != MVDestination::ImageSequence) return isSame(file, job.path);
        const std::string name = GetFileName(file);
        // Reads the number from the name and builds the name again from it. If the two differ, the
        // export wouldn't write a file of that name, so other pictures in the target folder don't
        // block it.
        const bool isPicture = name == NameNumberedPicture(ParseInt(FileTitle(name)), extension);
        return (isPicture || name == kSoundName) && isSame(GetParentFolder(file), job.path);
    };
    const auto found = std::ranges::find_if(job.sources, isReplaced);
    return found == job.sources.end() ? "" : *found;
}

// Checks before rendering whether the file can be written. Returns "" if there is no problem.
std::string FindWriteProblem(const MVExportJob& job) {
    // The destination must be one that FindDestination knows, since its result is used at once;
    // MakeAndDeliver turns others away before. An upload is rendered into a temporary file, so no
    // file chosen by the user is at stake.
    const MVExportStep step = FindDestination(job.settings.destination)->step;
    if (step == MVExportStep::Upload) return "";
    if (const std::string source = FindReplacedSource(job); !source.empty()) {
        return FormatString(
            "Этот файл используется в проекте:\n%s\n\nПожалуйста, выберите другое имя или другую папку.", source);
    }
    const bool isFile = step != MVExportStep::Pictures;
    if (isFile && FileExists(job.path) && (access(job.path.c_str(), W_OK) != 0 || IsFileLocked(job.path))) {
        return FormatString(
            "Похоже, указанный путь к файлу заблокирован:\n%s\n\nПожалуйста, убедитесь, что этот файл не открыт другим "
            "приложением, и что он разрешает запись.",
            job.path);
    }
    // For images, the path is the folder itself. For a file, its folder must be writable even if
    // the file exists and could be overwritten.
    const std::string folder = isFile ? GetParentFolder(job.path) : job.path;
    return IsFolderWritable(folder) ? "" : "Указанная папка не может быть записана в:\n" + folder;
}

// The sound file beside numbered images. It gets its final name after the last image.
class SoundBesidePictures {
public:
    // Peaks beyond full scale don't fit into 16-bit samples, hence the limiter. It must be in
    // place before Encode starts to read session.sound.
    SoundBesidePictures(LExportSession& session, const std::string& folder) : folder_(folder), newFolder_(folder) {
        session.sound = LSoundLimiterEffect().Apply(session.sound);
        session.soundWriter =
            CreatePcmFileWriter(JoinPath(newFolder_.GetPath(), kSoundName), kExportSampleRate, kExportChannels, 16);
    }

    // Call it after the session has let go of the sound writer, so that a finished file is
    // renamed. An older sound file of that name is replaced; false means that the new one couldn't
    // be moved.
    bool Keep() {
        return rename(JoinPath(newFolder_.GetPath(), kSoundName).c_str(), JoinPath(folder_, kSoundName).c_str()) == 0;
    }

private:
    const std::string folder_;
    const LUnfinishedFolder newFolder_;
};

// For images, this is the folder above theirs. DescribeFullDisk reduces it to the root of the
// volume anyway.
LResult FailWithFullDisk(MVExportJob& job) { return Fail(job, DescribeFullDisk(GetParentFolder(job.path))); }

// Call it while session.videoWriter is still the real writer, because its status tells a full disk
// from other failures. A cancelled export stays cancelled, even if the disk is full as well.
LResult Encode(LTaskContext& task, LExportSession& session, MVExportJob& job) {
    const LResult result = EncodePump(task, session, "Экспортирование видео...");
    const bool isDiskFull = session.videoWriter->GetStatus() == LMediaStatus::DiskFull;
    return result == LResult::Failed && isDiskFull ? FailWithFullDisk(job) : result;
}

// The clean-up depends on the order: first the sound writer is released, then the unfinished
// folders of sound and images go, and the target folder is removed last, as rmdir fails while
// anything is in it.
LResult WritePictures(LTaskContext& task, LExportSession& session, MVExportJob& job) {
    const MVExportSettings::Pictures& pictures = job.settings.pictures;
    LResult result = LResult::Failed;
    if (!OpenImageSequence(session, job.path, {pictures.format, pictures.quality, {pictures.width, pictures.height}})) {
        job.error = "Не удалось инициализировать выходное видео.";
    } else if (session.sound->IsUsable()) {
        SoundBesidePictures sound(session, job.path);
        // If the sound file couldn't even be created, nothing is rendered, and the result keeps
        // its initial value Failed.
        if (!session.soundWriter->IsFailed()) result = Encode(task, session, job);
        if (session.soundWriter->IsFailed() && result == LResult::Failed)
            result = FailWithFullDisk(job);  // nothing else can fail for a plain sound file
        // Releases the file writer before Keep() gives the file its final name.
        session.soundWriter = MakeNullSoundWriter();
        if (result == LResult::Done && !sound.Keep()) result = LResult::Failed;
    } else {
        result = Encode(task, session, job);
    }
    session.videoWriter = MakeCounted<LNullVideoWriter>();                           // removes its unfinished folder
    if (result != LResult::Done && !pictures.folderExists) rmdir(job.path.c_str());  // only if it is empty
    return result;
}

// Opens the output for the path and the settings, then encodes. If it can't be opened, the message
// depends on the settings: for an AVI with writer 1 it asks for another compressor.
LResult WriteFile(LTaskContext& task, LExportSession& session, MVExportJob& job) {
    session.isVariable = !job.output.fixedFrameRate;
    if (BuildAudioConversionChain(task, session, session.sound, job.path, job.output))
        return Encode(task, session, job);
    const bool isOwnCompressor = job.output.kind == LOutputKind::Avi && job.output.avi.writer == 1;
    return Fail(job, isOwnCompressor
                         ? "Невозможно использовать выбранный видео компрессор. Пожалуйста, выберите другой "
                           "видео компрессор."
                         : "Не удалось инициализировать выходное видео.");
}

// Clears the error first, so that a repeated run doesn't show an old one. The path is taken from
// the settings here, so whoever chooses it, such as MakeAndUpload, must do so before. Targets are
// checked before the sources are created, to fail without a long wait.
LResult Run(LTaskContext& task, MVExportJob& job) {
    job.error.clear();
    job.path = job.settings.GetDestinationPath();
    if (job.path.empty() || !job.composition) return Fail(job, "Недопустимый тип экспорта.");
    if (const std::string reason = FindWriteProblem(job); !reason.empty()) return Fail(job, reason);

    task.SetStatusLine("Инициализация источников...");
    LExportSession session;
    session.video = job.MakeVideo();
    session.sound = job.MakeSound();
    const bool makesPictures = job.settings.destination == MVDestination::ImageSequence;
    return makesPictures ? WritePictures(task, session, job) : WriteFile(task, session, job);
}

}  // namespace

std::string DescribeFullDisk(const std::string& folder) {
    return FormatString("Недостаточно свободного места на диске %s.", GetVolumeRoot(folder));
}

// Rounds to whole pixels, but to no less than 1, since an image can't have an empty side. Example:
// 10000:1 in 1920x1080 has a height of 0.19, which would be rounded to 0 and becomes 1.
LSize FitComposition(const MVSourceComposition& composition, LSize size) {
    double width = 0, height = 0;
    FitSizeKeepingAspectF(composition.aspect.width, composition.aspect.height, size.width, size.height, width, height);
    return {std::max(static_cast<int>(std::lround(width)), 1), std::max(static_cast<int>(std::lround(height)), 1)};
}

// Plans on a private copy, so that the changes to aspect ratio and duration below don't reach the
// user's project. The cache is kept as a reference and must outlive the job. Without an active
// composition, the job stays without one, and Run refuses it.
MVExportJob::MVExportJob(const MVProject& project, MVManagerFileCache& fileCache, const MVExportSettings& chosen)
    : settings(chosen), cache(fileCache) {
    for (const MVMediaSource* item : CollectMediaItems(project)) sources.push_back(item->path);
    const std::shared_ptr<MVProject> copy = project.MakePrivateCopy();
    MVSourceComposition* const active = copy->GetActiveComposition();
    if (!active) return;
    output.profile = kOutputProfile;
    output.SetDefaults();
    // The starting format, which the preset may change. A square composition gets 1080x1080.
    const LSize ownSize = FitComposition(*active, kLargestOwnSize);
    format = LMediaVideoFormat(LImageFormat(PixelBGRA32, ownSize.width, ownSize.height), active->format.frameRate);
    settings.ApplyDestinationPreset(output, format);
    // Needs the output and format that the preset has just set, and replaces the format with the
    // one for rendering.
    format = PlanPictures(*this, *active);
    // Drops the empty time after the last object. If there is no such end, the duration stays as
    // it is.
    if (const int64_t end = GetLastEnd(*active); end > 0) active->duration = end;
    length = active->duration;
    media = MVMediaWatch(*active);
    // Points to the active composition but shares the ownership of the whole copied project, which
    // therefore lives as long as this pointer.
    composition = {copy, active};
}

// The watch makes reading fail once a file is lost. The sound has no such watch, so a loss is
// noticed through the video.
LMediaSourceRef MVExportJob::MakeVideo() const {
    return media.Watch(CreateCompositionVideoSource(composition, format));
}

LSoundSource MVExportJob::MakeSound() const {
    return CreateCompositionSoundSource(cache, *composition, kExportSampleRate, kExportChannels);
}

// Run is a function of its own so that its session, with the sources and writers, is destroyed
// before the memory is released.
LResult RunExportJob(LTaskContext& task, MVExportJob& job) {
    const LResult result = Run(task, job);
    ReleaseUnusedMemory();  // exports need several times as much as editing
    return result;
}
