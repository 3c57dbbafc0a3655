/*
 * Shows the file panels for projects and folders, and runs jobs. The three choosers differ only in
 * the panel that they describe. Run shows it over the window and reduces its result to one path,
 * "" if the user cancels.
 */
#include "app/boxes.h"

#include "dialogs/panel_owner.h"
#include "platform/panels.h"

using platform::FilePanel;

namespace {

const platform::FileFilter kProjectFiles{"Morvane Редактор анимации Проект(*.apj)", {"apj"}};

// The panel is a copy of its own, and its paths are read only after RunPanel returned true, so
// front() isn't asked of a cancelled panel.
std::string Run(LWindow& window, FilePanel panel) { return RunPanel(&window, panel) ? panel.paths.front() : ""; }

}  // namespace

std::string ChooseProjectToOpen(LWindow& window, const std::string& folder, const std::string& name) {
    return Run(window, {.title = "Выбрать проект", .folder = folder, .name = name, .filters = {kProjectFiles}});
}

std::string ChooseProjectToSave(LWindow& window, const std::string& folder, const std::string& name) {
    return Run(window, {.mode = FilePanel::Save,
                        .title = "Выберите раположение файла проекта",
                        .folder = folder,
                        .name = name,
                        .filters = {kProjectFiles}});
}

std::string ChooseFolder(LWindow& window, const std::string& folder, const std::string& message) {
    return Run(window, {.mode = FilePanel::Folder, .title = message, .prompt = "Выбрать", .folder = folder});
}

// Calls the job at once on the caller's thread and returns its result, so the caller goes on only
// when the job has ended.
LResult RunWaitJob(LWindow&, const std::string&, const std::function<LResult(LTaskContext&)>& job) {
    LPlainTaskContext task;
    return job(task);
}
