// The images that the program offers as a composition's background.
#pragma once

#include <string>
#include <vector>

#include "imaging/core/image_buffer.h"

class LWindow;

std::vector<std::string> GetBackgroundTemplateNames();

// Most are downloaded when they are used for the first time, with a wait dialog over the owner. False: it isn't
// available.
bool LoadBackgroundTemplate(LWindow* owner, int index, LImageBuffer& image);
