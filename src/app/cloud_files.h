// Commands that save projects to the user's cloud storages, and open projects and media files from there. They are in
// the menu "Выгрузка/загрузка в облако".
#pragma once

#include "app/project_files.h"

// `projectSaved` is called after the project has been saved to a cloud storage.
std::vector<MVCommand> ListCloudCommands(LWindow& window, MVProjectFiles& files, std::function<void()> projectSaved);
