// The frames of animated WebP images.
#pragma once

#include <string_view>
#include <vector>

#include "imaging/files/image_file.h"

struct LWebpFrame {
    uint32_t x = 0, y = 0, milliseconds = 0;
    bool isMixed = false;    // with the frame before it; otherwise it replaces that, also where it is transparent
    bool isCleared = false;  // before the next frame
    std::string_view image;
    std::string_view size;     // as stored
    std::string_view profile;  // that of the whole file, as for ApplyColorProfile
};

std::vector<LWebpFrame> ListWebpFrames(std::string_view file);  // none for a still image
LResult DecodeWebpFrame(LTaskContext& task, const LWebpFrame& frame, LImageBuffer& image);
