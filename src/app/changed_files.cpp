#include "app/changed_files.h"

#include <memory>
#include <utility>

#include "editor/messages.h"
#include "platform/events.h"
#include "platform/menu.h"
#include "project/project_items.h"

namespace {

constexpr double kBusyPause = 0.5;  // in seconds; the pause before trying again if a dialog, a menu or a drag is active

}  // namespace

MVChangedFiles::MVChangedFiles(MVEditorSession& session, MVMainControls& controls)
    : session_(session), controls_(controls) {
    // Files that are only in the media bin weren't loaded. Their versions are remembered when the user leaves.
    leaving_ = platform::app()->deactivated.Connect([this] { look_.Start(ListFiles()); });
    comingBack_ = platform::app()->activated.Connect([this] { look_.Start(ListFiles()); });
    // The files may have changed in a folder that was renamed: they are found only when the project is saved there.
    saving_ = session.fileChanged.Connect([this] {
        if (std::exchange(savedAt_, session_.GetPath()) != session_.GetPath()) look_.Start(ListFiles());
    });
    // Undo and pasting may bring back objects whose files have changed meanwhile.
    restoring_ = session.changed.Connect([this](const MVChange& change) {
        if (change.kind == MVChange::Replaced) look_.Start(ListFiles());
        if (change.kind == MVChange::Structure && !changed_.empty() && !isPutOff_) reading_.start(0);
    });
}

std::vector<std::string> MVChangedFiles::ListFiles() const {
    std::set<std::string> paths;
    for (const MVMediaSource* item : CollectMediaItems(session_.GetProject())) paths.insert(item->path);
    for (const std::string& path : session_.GetProject().mediaBin.GetPaths()) paths.insert(path);
    return {paths.begin(), paths.end()};
}

void MVChangedFiles::FindChangedFiles(const std::vector<MVFileLook::File>& files) {
    isPutOff_ = false;
    const std::vector<std::string> used = ListFiles();
    for (const MVFileLook::File& file : files) {
        if (!session_.GetMediaFiles().HasChanged(file.path, file.version, used)) continue;
        changed_.insert(file.path);
        if (MVMediaBin* const bin = controls_.GetMediaBin()) bin->ReadAgain(file.path);
    }
}

void MVChangedFiles::ReadNow() {
    LPlainTaskContext task;
    FindChangedFiles(MVFileLook::LookNow(task, ListFiles()));
    if (!changed_.empty()) ReadChangedFiles();
}

void MVChangedFiles::ReadChangedFiles() {
    if (platform::modalWindow() || platform::isMenuOpen() || platform::capture::holder())
        return reading_.start(kBusyPause);
    std::set<std::string> shown;
    for (const MVMediaSource* item : CollectMediaItems(session_.GetProject())) {
        if (changed_.erase(item->path)) shown.insert(item->path);
    }
    if (shown.empty()) return;
    session_.requests.Send(editor::DoLongTask{
        "Загрузка файлов", [&](LTaskContext& task) {
            for (const std::string& path : shown) {
                const std::shared_ptr<MVMediaSource> file = session_.GetMediaFiles().LoadFile(task, path);
                if (!file && task.ShouldStop()) {
                    changed_.insert(path);
                    isPutOff_ = true;
                }
                if (!file) continue;
                latest_[path] = file;
                UpdateMediaFile(session_.GetProject(), *file);
                session_.KeepThroughUndo([version = std::weak_ptr(file)](MVProject& project) {
                    if (const auto latest = version.lock()) UpdateMediaFile(project, *latest);
                });
            }
        }});
    session_.GetRender().Clear();
    controls_.ForgetFiles();
    session_.Notify({MVChange::Structure});
}
