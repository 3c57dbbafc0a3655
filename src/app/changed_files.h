// Loads media files again that another program has changed. The files are checked each time the user returns to the
// editor.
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
    // The modification times at the last check. They aren't read again when the user leaves the editor: a file that was
    // still being written at the last check then counts as changed at the next one.
    std::map<std::string, std::filesystem::file_time_type> savedAt_;
    std::set<std::string> changed_;                               // files to load again
    std::map<std::string, std::unique_ptr<MVMediaSource>> read_;  // files loaded again since the project was opened
    platform::Timer reading_{[this] { ReadChangedFiles(); }};
    LConnection leaving_, comingBack_, replacing_, restoring_;
};
