/*
 * Fetches sample projects, their thumbnails and their media from a server folder into a local one
 * with the same subfolders. The manifest is parsed into samples, and ReadManifest sees only the
 * local copy, which DownloadManifest stores. DownloadSample then loads a project, from the disk if
 * possible, points absent media to the local resources folder, fetches what is not there yet, and
 * saves the project if paths had to change. Results other than success are passed up to the
 * caller.
 */
#include "project/sample_library.h"

#include <algorithm>
#include <functional>
#include <tuple>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/text_line_reader.h"
#include "corelib/os/folders.h"
#include "corelib/os/library_files.h"
#include "corelib/text/strings.h"
#include "project/project_file.h"
#include "project/project_items.h"

namespace {

constexpr char kServerFolder[] = "/components/morvanetemplates/";
constexpr char kManifest[] = "manifest.txt";
constexpr char kThumbnails[] = "thumbnails", kProjects[] = "projects", kResources[] = "resources";

constexpr size_t kMostSamples = 1000;

// Shares of the progress of a sample.
constexpr double kProjectLoaded = 0.1, kProjectRead = 0.3;

struct Category {
    const char *listed, *shown;
};
constexpr Category kCategories[] = {
    {"Object Transformations", "Преобразования объектов"},
    {"Character Animation", "Анимация персонажей"},
    {"Text Animation", "Анимация текста"},
};

// The list is outside data: names must not lead out of the folder.
bool IsPlainFileName(const std::string& name) { return CheckFileNameMessage(name).empty(); }

// A category without a translation is returned as listed, so that the server can add new ones.
std::string TranslateCategory(const std::string& listed) {
    const auto* const found = std::ranges::find(kCategories, listed, &Category::listed);
    return found == std::end(kCategories) ? listed : found->shown;
}

// Each line holds a category and then a name; unusable lines are skipped. A line that begins with
// '<' discards even the samples read before it, and DownloadManifest takes an empty result as a
// bad file.
std::vector<MVSample> ReadList(const std::string& path) {
    std::vector<MVSample> samples;
    for (LTextLineReader reader(path); reader.NextLine() && samples.size() < kMostSamples;) {
        LCsvReader fields(reader.Line());
        const std::string category = fields.Field();
        if (!fields.AtEnd()) fields.NextField();
        const std::string name = fields.AtEnd() ? "" : fields.Field();
        // A web page in place of the list: a network that wants the user to log in.
        if (category.starts_with('<')) return {};
        if (category.empty() || !IsPlainFileName(name)) continue;
        samples.push_back({TranslateCategory(category), name});
    }
    return samples;
}

std::string GetLocalPath(const char* folder, const std::string& name) {
    return JoinPath(JoinPath(GetSamplesFolder(), folder), name);
}

// The same folder and name make up both paths: "thumbnails" and "a.jpg" are fetched from
// thumbnails/a.jpg on the server to thumbnails/a.jpg among the samples.
LResult Fetch(LTaskContext& task, const char* folder, const std::string& name,
              const std::function<bool(const std::string& file)>& isGood = {}) {
    CreateFolderTree(JoinPath(GetSamplesFolder(), folder));
    return FetchLibraryFile(task, std::string(kServerFolder) + folder + "/" + name, GetLocalPath(folder, name), isGood);
}

// A local copy comes first, so changes that the user saved in it survive. Only a failure to load
// leads to a download, followed by one more attempt; any other result is returned as it is.
LResult ReadSampleProject(LTaskContext& task, const MVSample& sample, MVProject& project, std::string& panes) {
    const std::string path = GetSamplePath(sample);
    LResult result = LoadProjectKeepingUiBlock(task, path, project, panes);
    if (result != LResult::Failed) return result;
    task.SetStatusLine("Загрузка файла проекта");
    LRangeTaskContext fetching(task, 0, kProjectLoaded);
    result = Fetch(fetching, kProjects, GetFileName(path));
    return result == LResult::Done ? LoadProjectKeepingUiBlock(task, path, project, panes) : result;
}

}  // namespace

std::string GetSamplesFolder() {
    return JoinPath(JoinPath(GetUserFolder(LUserFolder::Documents), "Morvane проекты"), "Samples");
}

std::string GetSamplePath(const MVSample& sample) { return GetLocalPath(kProjects, sample.name + ".apj"); }

LResult DownloadManifest(LTaskContext& task) {
    const std::string folder = GetSamplesFolder();
    CreateFolderTree(folder);
    return FetchLibraryFile(task, std::string(kServerFolder) + kManifest, JoinPath(folder, kManifest),
                            [](const std::string& file) { return !ReadList(file).empty(); });
}

std::vector<MVSample> ReadManifest() { return ReadList(JoinPath(GetSamplesFolder(), kManifest)); }

platform::Image LoadThumbnail(LTaskContext& task, const MVSample& sample) {
    platform::Image image;
    // The check also fills `image`, so after a download nothing has to be loaded again, and the
    // result of the fetch can be ignored.
    const auto isGood = [&](const std::string& file) { return bool(image = platform::Image::load(file)); };
    const std::string name = sample.name + ".jpg", path = GetLocalPath(kThumbnails, name);
    if (!isGood(path)) std::ignore = Fetch(task, kThumbnails, name, isGood);
    return image;
}

LResult DownloadSample(LTaskContext& task, const MVSample& sample) {
    MVProject project;
    std::string panes;
    const LResult read = ReadSampleProject(task, sample, project, panes);
    if (read != LResult::Done) return read;
    task.SetProgress(kProjectRead);

    // The project has the media paths of its author. But the user may have saved changes in it, with files from here.
    const std::string resources = JoinPath(GetSamplesFolder(), kResources);
    // These point into `project`, so the loop below sees the paths as changed by MapMediaPaths. A
    // file used by two objects is listed twice, but is there already the second time.
    const std::vector<MVMediaSource*> items = CollectMediaItems(project);
    bool moves = false;
    for (const MVMediaSource* const item : items) {
        // The name becomes part of a local path and a server path, so it is checked before either
        // is built.
        if (!IsPlainFileName(GetFileName(item->path))) return LResult::Failed;
        // A path that already leads to the resources folder needs no change, even if its file has
        // to be fetched again.
        moves |= !FileExists(item->path) && GetParentFolder(item->path) != resources;
    }
    MapMediaPaths(project, [&](const std::string& path) {
        return FileExists(path) ? path : JoinPath(resources, GetFileName(path));
    });

    double done = kProjectRead;
    // With seven items, each gets (1 - 0.3) / 7 = 0.1 of the progress. The maximum avoids a
    // division by zero for a project without media.
    const double share = (1 - kProjectRead) / static_cast<double>(std::max<size_t>(items.size(), 1));
    for (const MVMediaSource* const item : items) {
        if (!FileExists(item->path)) {
            const std::string name = GetFileName(item->path);
            task.SetStatusLine("Загрузка файлов ресурсов");
            task.SetStatusLine(name, 1);
            LRangeTaskContext fetching(task, done, share);
            if (const LResult result = Fetch(fetching, kResources, name); result != LResult::Done) return result;
        }
        task.SetProgress(done += share);
    }
    // Only now: the user's own files aren't on the server, and may be back later.
    if (moves && !SaveProjectWithUiBlock(GetSamplePath(sample), project, panes)) return LResult::Failed;
    return LResult::Done;
}
