#pragma once

#include <vector>

#include "dialogs/file_panels.h"

std::vector<LFileTypes> GetMediaFileTypes();  // for the file panels that choose media files
