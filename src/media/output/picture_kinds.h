// The kinds of images as which a video can be saved, frame by frame. Their places in the table are stored, so new ones
// go to the end.
#pragma once

#include <cstddef>
#include <iterator>

struct LPictureKind {
    const char* name;       // as users read it
    const char* extension;  // it also chooses the writer: imagecodecs/codecs.cpp
    bool isTransparent = false;
};

inline constexpr LPictureKind kPictureKinds[] = {
    {"JPG", "jpg"}, {"PNG", "png"},  {"JPEG 2000", "jp2"},
    {"GIF", "gif"}, {"TIFF", "tif"}, {"PNG с прозрачностью", "png", true},
};

inline const LPictureKind& FindPictureKind(int place) {
    const auto index = static_cast<size_t>(place);
    return kPictureKinds[index < std::size(kPictureKinds) ? index : 0];
}
