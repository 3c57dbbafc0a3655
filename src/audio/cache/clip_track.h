// A track of cached clips in a row, as projects of other sound editors are rebuilt.
//
//   LAudioTrackData track{.sampleRate = 44100};
//   InsertClips(track, frame, {clip});
//   LSoundSource sound = MakeTrackSource(track);
#pragma once

#include <string>
#include <vector>

#include "audio/cache/audio_cache.h"

struct LAudioTrackData {
    int32_t sampleRate = 44100;
    int channels = 1;
    std::string name = {};
    std::vector<LAudioClip> clips = {};  // in the order of playing

    int64_t GetLength() const;  // frames
};

// What stands there moves on; a clip that is being heard there is split. Behind the end, a gap leads there.
void InsertClips(LAudioTrackData& track, int64_t position, const std::vector<LAudioClip>& clips);

LSoundSource MakeTrackSource(const LAudioTrackData& track);  // Silence for a track without clips
