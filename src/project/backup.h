// A project together with all its media files in one folder, which can be moved or given away as a whole.
#pragma once

#include <string>

#include "project/project_file.h"

// The project file is called "title.apj". The task is told what goes wrong; the files copied so far stay, and it is up
// to the caller to delete the folder.
LResult BackupProject(LTaskContext& task, const MVProject& project, const MVProjectUi* ui, const std::string& folder,
                      const std::string& title);
