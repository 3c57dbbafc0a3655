// The editor's main window: the open project, the panes that show it, and the commands that change it.
#pragma once

#include "app/main_controls.h"
#include "app/program_window.h"

class MainDialog : public LMainWindow {
public:
    void OpenDocuments(const std::vector<std::string>& paths) override;
    void OpenProjectFile(const std::string& path);

    void Build() override;
    void TearDown() override;
    void Layout(platform::Rect area) override;

private:
    void BuildMenus();
    void BuildToolbars();
    void SetModified(bool modified);

    MVProject project_;
    MVManagerRender render_;
    MVMainControls controls_{project_, render_};
    std::string projectPath_;  // "": never saved
    bool modified_ = false;
};
