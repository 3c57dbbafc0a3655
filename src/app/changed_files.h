// Media files that another program saves while the user is there. When they come back, the panes show what the files
// hold now.
#pragma once

#include <filesystem>
#include <map>

#include "app/main_controls.h"

class MVChangedFiles {
public:
    MVChangedFiles(MVEditorSession& session, MVMainControls& controls);

private:
    void RememberFiles();
    void ShowChangedFiles();

    MVEditorSession& session_;
    MVMainControls& controls_;
    std::map<std::string, std::filesystem::file_time_type> changedAt_;
    LConnection leaving_, comingBack_;
};
