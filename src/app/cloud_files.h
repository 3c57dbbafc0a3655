// Projects and media that lie in the user's cloud storages: "Выгрузка/загрузка в облако" in the menu.
#pragma once

#include "app/project_files.h"

std::vector<MVCommand> ListCloudCommands(LWindow& window, MVProjectFiles& files);
