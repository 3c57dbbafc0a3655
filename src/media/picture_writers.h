// Writes animated GIF files, and folders of numbered images.
#pragma once

#include "media/export.h"

// loops: as in LGifWriter. Transparent places stay so.
LVideoWriterRef CreateGifFile(const std::string& path, const LMediaVideoFormat& format, int loops);

// 00001.png and so on. `extension` and `quality` choose how they are encoded.
LVideoWriterRef CreateNumberedPictures(const std::string& folder, const LMediaVideoFormat& format,
                                       const std::string& extension, int quality);
