// Several clips, one after the other, as one film with its sound.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "audio/core/source.h"
#include "media/source.h"

struct LClipSegment {
    LMediaSourceRef video;  // null: both come from the file, which is opened once its turn has come
    LSoundSource sound;
    std::string path;
};

struct LJoinedClips {
    LMediaSourceRef video;  // fails at the first clip that can't be read
    LSoundSource sound;     // each clip's own is cut or padded to its pictures
};

// Pictures are fitted into the format; their rate stays as it is. `begins` is told when a clip does, before its first
// picture is read; once, though the pictures may be read again from the start. One thread at a time reads pictures and
// sound.
LJoinedClips ConcatenateClips(std::vector<LClipSegment> clips, const LImageFormat& format, int sampleRate, int channels,
                              std::function<void(size_t clip, int64_t milliseconds)> begins = {});
