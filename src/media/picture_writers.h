// Writers for animated GIF files, and for folders of numbered images.
#pragma once

#include "media/export.h"

// `loops` has the same meaning as in LGifWriter. Transparent pixels remain transparent.
LVideoWriterRef CreateGifFile(const std::string& path, const LMediaVideoFormat& format, int loops);

std::string NameNumberedPicture(int64_t number, const std::string& extension);  // 00001.png for the first one

// `extension` determines the format, and `quality` the compression.
LVideoWriterRef CreateNumberedPictures(const std::string& folder, const LMediaVideoFormat& format,
                                       const std::string& extension, int quality);
