#include "app/main_window.h"

void MainDialog::Build() {
    BuildMenus();
    BuildToolbars();
    controls_.BuildViews(*this);
    SetModified(false);
}

void MainDialog::TearDown() { controls_.DestroyViews(); }
void MainDialog::Layout(platform::Rect area) { controls_.Layout(area); }

void MainDialog::OpenDocuments(const std::vector<std::string>& paths) { OpenProjectFile(paths.front()); }

void MainDialog::OpenProjectFile(const std::string& path) {
    LPlainTaskContext task;
    if (LoadProject(task, path, project_, {.ui = &controls_}) != LResult::Done) return;
    projectPath_ = path;
    SetModified(false);
}

void MainDialog::SetModified(bool modified) {
    modified_ = modified;
    SetDocument(projectPath_, modified);
}
