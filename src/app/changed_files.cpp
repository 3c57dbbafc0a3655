#include "app/changed_files.h"

#include "platform/loop.h"
#include "project/project_items.h"

MVChangedFiles::MVChangedFiles(MVEditorSession& session, MVMainControls& controls)
    : session_(session), controls_(controls) {
    leaving_ = platform::app()->deactivated.Connect([this] { RememberFiles(); });
    comingBack_ = platform::app()->activated.Connect([this] { ShowChangedFiles(); });
}

void MVChangedFiles::RememberFiles() {
    changedAt_.clear();
    const auto remember = [this](const std::string& path) {
        std::error_code missing;
        const auto time = std::filesystem::last_write_time(path, missing);
        if (!missing) changedAt_[path] = time;
    };
    for (const MVMediaSource* item : CollectMediaItems(session_.GetProject())) remember(item->path);
    if (const MVMediaFileBin* const bin = controls_.GetMediaBin()) std::ranges::for_each(bin->GetPaths(), remember);
}

void MVChangedFiles::ShowChangedFiles() {
    std::erase_if(changedAt_, [](const auto& file) {
        std::error_code missing;
        const auto time = std::filesystem::last_write_time(file.first, missing);
        return missing || time == file.second;
    });
    if (changedAt_.empty()) return;
    if (MVMediaFileBin* const bin = controls_.GetMediaBin()) {
        for (const auto& [path, time] : changedAt_) bin->ReadAgain(path);
    }
    changedAt_.clear();
    session_.GetRender().Clear();
    session_.Notify({MVChange::Structure});
}
