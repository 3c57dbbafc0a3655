// Which file extensions are videos and sounds, and which ones the file panels offer. For a new one, add a word to the
// table. Photos are the formats that imagecodecs/ reads: see FileTypeFromExtension.
#pragma once

#include <string>
#include <string_view>

// Only the extension counts. Both are true for ".ogg".
bool IsVideoExtension(std::string_view path);
bool IsAudioExtension(std::string_view path);

struct LFileGroup {
    enum : unsigned {
        Videos = 1,
        Sounds = 2,
        // The file panels leave out rare videos and photos.
        OfferedMedia = 4,
        OfferedVideos = 8,
        OfferedPhotos = 16,
    };
};
std::string ListFilePatterns(unsigned group);  // for example "*.mp4;*.mov"
