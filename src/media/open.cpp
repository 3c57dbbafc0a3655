#include "media/open.h"

#include "media/ffmpeg/library.h"

bool EnsureFFmpegComponent() { return LoadFFmpeg(); }
