#include "app/changed_files.h"

#include "editor/messages.h"
#include "platform/events.h"
#include "platform/menu.h"
#include "project/project_items.h"

namespace {

constexpr double kBusyPause = 0.5;  // in seconds; the pause before trying again if a dialog, a menu or a drag is active

}  // namespace

MVChangedFiles::MVChangedFiles(MVEditorSession& session, MVMainControls& controls)
    : session_(session), controls_(controls) {
    leaving_ = platform::app()->deactivated.Connect([this] { RememberFiles(); });
    comingBack_ = platform::app()->activated.Connect([this] { FindChangedFiles(); });
    replacing_ = session.GetProject().willBeReplaced.Connect([this] {
        if (session_.IsRestoring()) return;
        savedAt_.clear();
        read_.clear();
    });
    // Undo restores what the project knew about its files earlier. The files haven't changed back, so the project is
    // updated again.
    restoring_ = session.changed.Connect([this](const MVChange& change) {
        if (change.kind != MVChange::Replaced) return;
        for (const auto& [path, file] : read_) UpdateMediaFile(session_.GetProject(), *file);
    });
}

void MVChangedFiles::RememberFiles() {
    const auto remember = [this](const std::string& path) {
        std::error_code missing;
        const auto time = std::filesystem::last_write_time(path, missing);
        if (!missing) savedAt_.try_emplace(path, time);
    };
    for (const MVMediaSource* item : CollectMediaItems(session_.GetProject())) remember(item->path);
    std::ranges::for_each(session_.GetProject().mediaBin.GetPaths(), remember);
}

void MVChangedFiles::FindChangedFiles() {
    for (auto& [path, time] : savedAt_) {
        std::error_code missing;
        const auto now = std::filesystem::last_write_time(path, missing);
        if (!missing && std::exchange(time, now) != now) changed_.insert(path);
    }
    if (!changed_.empty()) reading_.start(0);
}

void MVChangedFiles::ReadChangedFiles() {
    if (platform::modalWindow() || platform::isMenuOpen() || platform::capture::holder())
        return reading_.start(kBusyPause);
    const std::set<std::string> changed = std::exchange(changed_, {});
    session_.requests.Send(editor::DoLongTask{"Загрузка файлов", [&](LTaskContext& task) {
                                                  std::set<std::string> shown;
                                                  for (const MVMediaSource* item :
                                                       CollectMediaItems(session_.GetProject())) {
                                                      if (changed.contains(item->path)) shown.insert(item->path);
                                                  }
                                                  for (const std::string& path : shown) {
                                                      auto file = session_.GetMediaFiles().LoadFile(task, path);
                                                      if (!file) continue;
                                                      UpdateMediaFile(session_.GetProject(), *file);
                                                      read_[path] = std::move(file);
                                                  }
                                              }});
    if (MVMediaBin* const bin = controls_.GetMediaBin()) {
        for (const std::string& path : changed) bin->ReadAgain(path);
    }
    session_.GetRender().Clear();
    session_.Notify({MVChange::Structure});
}
