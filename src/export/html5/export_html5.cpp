/*
 * Turns a private copy of a project into a folder with a web page. ExportHtml5 creates the folder,
 * and WriteFiles converts the composition to a scene, makes its media and writes the page. The
 * order matters, because the media step fills in file names and removes objects that the page must
 * not mention. Once the folder exists, any result but Done deletes it.
 */
#include "export/html5/export_html5.h"

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "export/html5/convert.h"
#include "export/html5/media.h"
#include "export/html5/page.h"
#include "export/run/export_job.h"
#include "export/run/media_watch.h"
#include "media/export.h"

namespace {

LResult WriteFiles(LTaskContext& task, MVHtml5ExportJob& job) {
    MVHtml5Scene scene = ConvertCompositionForHtml5(*job.project->GetActiveComposition(), job.settings);
    LResult result = MakeHtml5Media(task, scene, job.settings, job.cache, job.folder);
    // The last file may still be finished after the user has stopped the task; no page is written
    // then.
    if (result == LResult::Done && task.ShouldStop()) return LResult::Cancelled;
    if (result == LResult::Done && !WriteHtml5Page(scene, job.settings, job.folder)) result = LResult::Failed;
    if (result == LResult::Failed && (scene.isDiskFull || GetFreeMegabytes(job.folder) == 0))
        job.error = DescribeFullDisk(job.folder);
    job.problems = std::move(scene.problems);
    return result;
}

}  // namespace

MVHtml5ExportJob::MVHtml5ExportJob(const MVProject& original, MVManagerFileCache& fileCache,
                                   const MVHtml5ExportSettings& chosen, std::string target)
    : project(original.MakePrivateCopy()), cache(fileCache), settings(chosen), folder(std::move(target)) {}

LResult ExportHtml5(LTaskContext& task, MVHtml5ExportJob& job) {
    job.problems.clear();
    job.error.clear();
    if (!job.project->GetActiveComposition() || !CreateFolderTree(job.folder)) return LResult::Failed;
    // Without an encoder, videos are omitted and reported, as if the user had switched them off.
    job.settings.saveVideo = job.settings.saveVideo && CanEncode(job.settings.video.container.videoCodec);
    // Created before the media are made and asked afterwards, so files that vanish meanwhile turn
    // even a finished export into a failed one.
    const MVMediaWatch media(*job.project->GetActiveComposition());
    LResult result = WriteFiles(task, job);
    if (result != LResult::Cancelled && !media.AreFilesThere()) {
        job.error = media.DescribeLoss();
        result = LResult::Failed;
    }
    if (result != LResult::Done) DeleteFolderTree(job.folder);
    return result;
}
