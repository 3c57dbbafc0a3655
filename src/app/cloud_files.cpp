/*
 * Saves projects to cloud storages and opens projects and media files from them, with a pair of
 * commands for each service. Both ways connect first and then let the user choose in a dialog;
 * giving up at either point ends the command. Saving writes the project to a temporary folder,
 * uploads it and deletes the folder. Opening downloads the chosen files into a new folder, points
 * each project to the media fetched with it, and only then opens it. The folder is deleted again
 * unless there are media files and a project to take them.
 */
#include "app/cloud_files.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "editor/command_ids.h"
#include "editor/conditions.h"
#include "export/cloud/cloud_dialogs.h"
#include "export/cloud/cloud_services.h"
#include "project/project_file.h"
#include "project/project_items.h"

namespace {

constexpr char kExtension[] = ".apj";
constexpr char kNotSaved[] = "Не удалось сохранить файл проекта";

// Cancelling stays without a message, and so does a failure for which the client gives no reason.
// The callers go on only with true.
bool Connect(LWindow& window, const std::string& title, LCloudStorage& cloud) {
    const LResult result =
        RunTask(&window, {.title = title}, [&](LTaskContext& task) { return ConnectCloud(task, cloud); });
    if (result == LResult::Failed && !cloud.LastError().empty()) ShowError(&window, cloud.LastError());
    return result == LResult::Done;
}

// True if the project has been saved.
bool SaveProjectToCloud(const MVEditorSession& session, LWindow& window, const MVCloudService& service) {
    const std::string title = FormatString("Загрузка на %s", service.name),
                      news = FormatString("Загрузка в %s", service.name);
    const std::unique_ptr<LCloudStorage> cloud = service.makeClient({});
    if (!Connect(window, title, *cloud)) return false;
    LCloudSaveDialog dialog(*cloud, FormatString("%s: Save project", service.name), {kExtension});
    dialog.defaultName = FileTitle(session.GetPath());
    if (!dialog.Run(&window)) return false;

    const std::string folder = MakeTemporaryFolder(), local = JoinPath(folder, GetFileName(dialog.path));
    // An empty folder name means that none could be made. It is tested first, so nothing is saved
    // to a path without a folder.
    if (folder.empty() || !SaveProject(local, session.GetProject())) {
        if (!folder.empty()) DeleteFolderTree(folder);
        ShowError(&window, kNotSaved);
        return false;
    }
    const LResult result = RunTask(&window, {.title = title}, [&](LTaskContext& task) {
        task.SetStatusLine(news);
        return cloud->UploadFile(task, dialog.path, local, {.overwrites = dialog.replaces});
    });
    // The local copy goes whatever the result was. The messages below need only the result and the
    // client's last error.
    DeleteFolderTree(folder);
    if (result == LResult::Done) ShowMessageBox(news, "Успешно");
    if (result == LResult::Failed)
        ShowError(&window, FormatString("Загрузка на %s не удалась.\n%s", service.name, cloud->LastError()), news);
    return result == LResult::Done;
}

// The remote name isn't trusted, and another file may have the same one.
std::string MakeLocalPath(const std::string& folder, const std::string& remoteName) {
    std::string name = SanitizeFileName(GetFileName(remoteName));
    if (name.empty()) name = "file";
    const std::string path = JoinPath(folder, name);
    // FileExists sees a file of the same name only once it has been downloaded, which works
    // because the files are fetched one after another.
    return FileExists(path) ? MakeUniquePath(folder, FileTitle(name), PathExtension(name)) : path;
}

// A project from another computer names its media by their paths there. Those that are missing here are replaced by the
// files of the same name that were fetched with the project.
void ConnectMedia(const std::string& path, const std::vector<std::string>& media) {
    LPlainTaskContext task;
    MVProject project;
    std::string panes;
    if (LoadProjectKeepingUiBlock(task, path, project, panes) != LResult::Done) return;
    bool isChanged = false;
    MapMediaPaths(project, [&](const std::string& file) {
        // Compares file names alone: /films/sea.mp4 finds sea.mp4 in the download folder. A file
        // that exists at its old path keeps it.
        const auto fetched = std::ranges::find(media, GetFileName(file), GetFileName);
        if (FileExists(file) || fetched == media.end()) return file;
        isChanged = true;
        return *fetched;
    });
    // `panes` goes back unchanged into the file from which it was loaded.
    if (isChanged) (void)SaveProjectWithUiBlock(path, project, panes, false);
}

struct Downloads {
    std::vector<std::string> projects, media;  // the paths of the files
    std::string failures;                      // a line for each, with the reason
};

Downloads Download(LWindow& window, const std::string& title, LCloudStorage& cloud,
                   const std::vector<RemoteEntry>& entries, const std::string& folder) {
    Downloads done;
    (void)RunTask(&window, {.title = title}, [&](LTaskContext& task) {
        for (const RemoteEntry& entry : entries) {
            task.SetStatusLine(title);
            task.SetStatusLine(entry.name, 1);
            const std::string path = MakeLocalPath(folder, entry.name);
            const LResult result = cloud.DownloadFile(task, entry, path);
            // Ends the loop, but the result of the task isn't used: files fetched before stay in
            // `done` for the caller. A failure only adds its line, and the next file follows.
            if (result == LResult::Cancelled) return result;
            if (result == LResult::Failed) {
                AppendFormat(done.failures, "\n%s: %s", entry.name, cloud.LastError());
            } else {
                (EqualNoCase(PathExtension(path), kExtension) ? done.projects : done.media).push_back(path);
            }
        }
        return LResult::Done;
    });
    return done;
}

// Deletes the files of which this computer has the original, and leaves out all that the project uses.
void LeaveOutUsed(std::vector<std::string>& media, const MVProject& project) {
    std::set<std::string> paths, names;
    for (const MVMediaSource* const item : CollectMediaItems(project)) {
        paths.insert(item->path);
        names.insert(GetFileName(item->path));
    }
    std::erase_if(media, [&](const std::string& path) {
        const bool isUsed = names.contains(GetFileName(path));
        // A used name under another path means that the project has its own file, so the fetched
        // copy is deleted. If the path itself is used, the file stays and is only left out of the
        // list, since the project already has it.
        if (isUsed && !paths.contains(path)) std::filesystem::remove(path);
        return isUsed;
    });
}

void OpenFromCloud(MVEditorSession& session, LWindow& window, MVProjectFiles& files, const MVCloudService& service) {
    const std::string title = FormatString("Скачивание из %s", service.name);
    const std::unique_ptr<LCloudStorage> cloud = service.makeClient({});
    if (!Connect(window, title, *cloud)) return;
    LCloudOpenDialog dialog(*cloud, FormatString("%s: Выберите файл для открытия", service.name));
    dialog.multipleSelection = true;
    if (!dialog.Run(&window)) return;

    // This isn't a cache folder, since projects go on using the media files.
    const std::string folder = MakeTemporaryFolder(MakeAppDataSubfolder("CloudFiles"));
    if (folder.empty()) return ShowError(&window, "Не удалось создать папку для файлов", title);
    auto [projects, media, failures] = Download(window, title, *cloud, dialog.chosen, folder);
    if (!failures.empty()) ShowError(&window, "Не удалось скачать:" + failures, title);
    // Without projects the media go to the project that is open now, so nothing has to be opened
    // first.
    bool isOpen = projects.empty();
    for (const std::string& path : projects) {
        // Has to come before OpenCopy, as it changes the paths in the file that is opened.
        ConnectMedia(path, media);
        isOpen |= files.OpenCopy(path);
        std::filesystem::remove(path);
    }
    if (media.empty() || !isOpen) {  // if the user has kept the old project, the files don't belong to it
        DeleteFolderTree(folder);
        return;
    }
    // The session holds the project just opened, and its media needn't be added again. What
    // remains are files that it doesn't use.
    if (!projects.empty()) LeaveOutUsed(media, session.GetProject());
    if (!media.empty()) files.addMedia({media});
}

struct CloudCommands {
    MVDestination service;
    int open, save;
};
constexpr CloudCommands kCommands[] = {
    {MVDestination::Dropbox, kCmdOpenFromDropbox, kCmdSaveToDropbox},
    {MVDestination::GoogleDrive, kCmdOpenFromGoogleDrive, kCmdSaveToGoogleDrive},
    {MVDestination::OneDrive, kCmdOpenFromOneDrive, kCmdSaveToOneDrive},
};

}  // namespace

// The commands keep references to `window`, `files` and the service, which must all outlive them;
// `projectSaved` is copied into each save command.
std::vector<MVCommand> ListCloudCommands(LWindow& window, MVProjectFiles& files, std::function<void()> projectSaved) {
    std::vector<MVCommand> commands;
    for (const CloudCommands& ids : kCommands) {
        const MVCloudService& service = GetCloudService(ids.service);
        commands.push_back({.id = ids.open,
                            .isEnabled = [&files](const MVEditorSession&) { return files.MayOpen(); },
                            .run = [&window, &files, &service](
                                       MVEditorSession& session) { OpenFromCloud(session, window, files, service); }});
        commands.push_back({.id = ids.save,
                            .isEnabled = HasComposition,
                            .run = [&window, &service, projectSaved](MVEditorSession& session) {
                                if (SaveProjectToCloud(session, window, service)) projectSaved();
                            }});
    }
    return commands;
}
