/*
 * Wires the main window together: the constructor sets the callbacks, Build creates the parts, and
 * TearDown stops timers and drops before the views go.
 */
#include "app/main_window.h"

MainDialog::MainDialog() {
    recentFiles_.onChange = [this] { BuildRecentMenu(); };
    drops_.AcceptFiles([this](const std::vector<std::string>& paths, platform::Point) { AddFiles(paths); });
}

// Done here because in the base class's destructor the members would be gone and virtual calls
// wouldn't reach this class.
MainDialog::~MainDialog() { DestroyWindow(); }

void MainDialog::Build() {
    BuildMenus();
    BuildToolbars();
    infoBar_.SetUp(*this);
    controls_.BuildViews(*this);
    drops_.AttachToWindow(*this);
    SetModified(false);
    UpdateUndoCaptions();
}

void MainDialog::TearDown() {
    KillAllTimers();
    drops_.DetachAll();
    controls_.DestroyViews();
}

void MainDialog::Layout(platform::Rect area) {
    infoBar_.Layout(area);
    controls_.Layout(area);
}

bool MainDialog::CanCancel() { return AskToSave(); }
