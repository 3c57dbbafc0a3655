// Media files that another program saves while the user is there. When they come back, the panes show what the files
// hold now.
#pragma once

#include <filesystem>
#include <map>
#include <memory>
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
    // The last times that we know of: a file may still be written when the user comes back.
    std::map<std::string, std::filesystem::file_time_type> savedAt_;
    std::set<std::string> changed_;                               // not read again yet
    std::map<std::string, std::unique_ptr<MVMediaSource>> read_;  // again, since the project was opened
    platform::Timer reading_{[this] { ReadChangedFiles(); }};
    LConnection leaving_, comingBack_, replacing_, restoring_;
};
