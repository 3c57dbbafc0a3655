// Joins several clips into one video with sound.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "audio/core/source.h"
#include "media/source.h"

struct LClipSegment {
    LMediaSourceRef video;  // null: video and sound come from the file, which is opened when its turn comes
    LSoundSource sound;
    std::string path;
};

struct LJoinedClips {
    LMediaSourceRef video;  // fails at the first clip that can't be read
    LSoundSource sound;     // the sound of each clip is cut or padded to the length of its video
};

// Frames are fitted into the format and keep their frame rate. `begins` is called once for each clip, before its
// first frame is read. Only one thread at a time may read frames and sound.
LJoinedClips ConcatenateClips(std::vector<LClipSegment> clips, const LImageFormat& format, int sampleRate, int channels,
                              std::function<void(size_t clip, int64_t milliseconds)> begins = {});
