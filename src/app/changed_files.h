// Media files that another program saves while the user is there. When they come back, the panes show what the files
// hold now.
#pragma once

#include <filesystem>
#include <map>
#include <set>

#include "app/main_controls.h"
#include "platform/loop.h"

class MVChangedFiles {
public:
    MVChangedFiles(MVEditorSession& session, MVMainControls& controls);

private:
    void RememberFiles();
    void FindChangedFiles();
    void ReadChangedFiles();

    MVEditorSession& session_;
    MVMainControls& controls_;
    std::map<std::string, std::filesystem::file_time_type> savedAt_;  // when the user left
    std::set<std::string> changed_;                                   // not read again yet
    platform::Timer reading_{[this] { ReadChangedFiles(); }};
    LConnection leaving_, comingBack_;
};
