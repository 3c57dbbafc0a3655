// A track of cached clips, one after the other. Imported projects of other sound editors are made of them.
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
    std::vector<LAudioClip> clips = {};  // in playing order

    int64_t GetLength() const;  // frames
};

// Later clips move on, and a clip that covers the position is split. A position behind the end leaves a gap.
void InsertClips(LAudioTrackData& track, int64_t position, const std::vector<LAudioClip>& clips);

LSoundSource MakeTrackSource(const LAudioTrackData& track);  // Silence for a track without clips
