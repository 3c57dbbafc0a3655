// The images that the program offers as a composition's background.
#pragma once

#include <string>
#include <vector>

#include "imaging/core/image_buffer.h"

class LWindow;

std::vector<std::string> GetBackgroundTemplateNames();

// Most are fetched when they are used for the first time, while a wait dialog shows over the owner. False: it can't be
// had.
bool LoadBackgroundTemplate(LWindow* owner, int index, LImageBuffer& image);
