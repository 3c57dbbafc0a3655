// Commands that save projects to the user's cloud storages, and open projects and media files from there. They are in
// the menu "Выгрузка/загрузка в облако".
#pragma once

#include "app/project_files.h"

std::vector<MVCommand> ListCloudCommands(LWindow& window, MVProjectFiles& files);
