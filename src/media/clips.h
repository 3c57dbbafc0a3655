// Joins several clips into one video with sound.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "audio/core/source.h"
#include "media/source.h"

struct LClipSegment {
    LMediaSourceRef video;  // if null, video and sound are read from the file, which is opened when the clip begins
    LSoundSource sound;
    std::string path;
};

struct LJoinedClips {
    LMediaSourceRef video;  // fails if a clip can't be read
    LSoundSource sound;     // the sound of each clip is cut or padded with silence to the length of its video
};

// Frames are scaled to fit the format; each clip keeps its frame rate. `begins` is called once for each clip, before
// its first frame is read. Only one thread at a time may read frames or sound.
LJoinedClips ConcatenateClips(std::vector<LClipSegment> clips, const LImageFormat& format, int sampleRate, int channels,
                              std::function<void(size_t clip, int64_t milliseconds)> begins = {});
