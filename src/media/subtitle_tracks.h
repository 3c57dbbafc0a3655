// Subtitles of a title or of one of its clips, as texts or as images.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "imaging/core/image_buffer.h"

struct LSubtitleEntry {
    int64_t start = 0, duration = 0;  // milliseconds
    std::string text;
    std::shared_ptr<const LImageBuffer> image;  // may be null
    LPoint position;                            // of the image in the encoded frame
};

struct LSubtitleTrack {
    int kind = 0;
    std::string language;  // two letters: "ru"
    std::string name, text;
    std::vector<LSubtitleEntry> entries;  // by start

    void Insert(LSubtitleEntry entry);  // after entries with the same start
};
