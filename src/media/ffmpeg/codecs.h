// Codecs as the settings name them, and as FFmpeg does.
#pragma once

#include "media/ffmpeg/library.h"

AVCodecID CodecFromStored(int storedCodec);  // one of LCodec; AV_CODEC_ID_NONE for others
