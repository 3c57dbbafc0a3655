// Copies of media files, and of a project together with all its media files in one folder, which can be moved or given
// away as a whole.
#pragma once

#include <string>

#include "project/project_file.h"

// The project file is named "title.apj". On a failure the task gets a message, and the caller should delete the folder
// with the files copied so far.
LResult BackupProject(LTaskContext& task, const MVProject& project, const MVProjectUi* ui, const std::string& folder,
                      const std::string& title);

// Copies a media file into the folder. `copy` receives its path there, since another file may have its name.
LResult CopyMediaFile(LTaskContext& task, const std::string& source, const std::string& folder, std::string& copy);
