// Loads media files again that another program has changed. The files are checked each time the user returns to the
// editor, and before an export.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "app/main_controls.h"
#include "platform/loop.h"
#include "project/file_look.h"

class MVChangedFiles {
public:
    MVChangedFiles(MVEditorSession& session, MVMainControls& controls);

    void ReadNow();  // returns when the project has the current state of all files

private:
    std::vector<std::string> ListFiles() const;
    void FindChangedFiles(const std::vector<MVFileLook::File>& files);
    void ReadChangedFiles();

    MVEditorSession& session_;
    MVMainControls& controls_;
    std::set<std::string> changed_;  // files to load again, once the project shows them
    bool isPutOff_ = false;          // the user has stopped loading; it goes on after the next look
    std::map<std::string, std::shared_ptr<MVMediaSource>>
        latest_;  // as they were loaded again; undo keeps that version
    platform::Timer reading_{[this] { ReadChangedFiles(); }};
    std::string savedAt_;  // the path of the project
    LConnection leaving_, comingBack_, saving_, restoring_;
    MVFileLook look_{[this](const auto& files) {
        FindChangedFiles(files);
        if (!changed_.empty()) reading_.start(0);
    }};
};
