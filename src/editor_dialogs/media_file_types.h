#pragma once

#include <vector>

#include "dialogs/file_panels.h"

std::vector<LFileTypes> GetMediaFileTypes();  // for the panels in which people choose media files
