// The subtitles of a title or a clip, as texts or as images.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "imaging/core/image_buffer.h"

struct LSubtitleEntry {
    int64_t start = 0, duration = 0;  // in milliseconds
    std::string text;
    std::shared_ptr<const LImageBuffer> image;  // may be null
    LPoint position;                            // the position of the image in the encoded frame
};

struct LSubtitleTrack {
    int kind = 0;
    std::string language;  // two letters, for example "ru"
    std::string name, text;
    std::vector<LSubtitleEntry> entries;  // in order of their start

    void Insert(LSubtitleEntry entry);  // places it after entries with the same start
};
