// The images that the program offers for backgrounds.
#pragma once

#include <string>
#include <vector>

#include "imaging/core/image_buffer.h"

class LWindow;

std::vector<std::string> GetBackgroundTemplateNames();

// Most images are downloaded at their first use, with a wait dialog above the owner. False if the image isn't
// available.
bool LoadBackgroundTemplate(LWindow* owner, int index, LImageBuffer& image);
