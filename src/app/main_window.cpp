#include "app/main_window.h"

#include "corelib/os/program.h"
#include "corelib/text/format.h"

namespace {

constexpr double kVersionWidth = 240;  // in the status bar; what follows helps with the canvas

}  // namespace

MainDialog::MainDialog() {
    player_.onFrame = [this](int64_t time) { SetCurrentTime(time); };
    recentFiles_.onChange = [this] { BuildRecentMenu(); };
    drops_.AcceptFiles([this](const std::vector<std::string>& paths, platform::Point) { AddFiles(paths); });
}

MainDialog::~MainDialog() {
    DestroyWindow();
    PostponeRecovery();
}

void MainDialog::Build() {
    BuildMenus();
    BuildToolbars();
    statusBar_.Create(*this);
    statusBar_.SetParts({kVersionWidth, -1});
    statusBar_.SetPartText(0, FormatString("Morvane v %s by Tessaly Software", kProgramVersion));
    infoBar_.SetUp(*this);
    controls_.BuildViews(*this);
    drops_.AttachToWindow(*this);
    SetModified(false);
    UpdateUndoCaptions();
}

void MainDialog::TearDown() {
    player_.Stop();
    KillAllTimers();
    drops_.DetachAll();
    controls_.DestroyViews();
}

void MainDialog::Layout(platform::Rect area) {
    infoBar_.Layout(area);
    controls_.Layout(area);
}

bool MainDialog::CanCancel() { return AskToSave(); }
