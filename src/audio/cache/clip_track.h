// A track of cached clips that are played one after the other. Projects imported from other sound editors consist of
// such tracks.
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

    int64_t GetLength() const;  // in frames
};

// Shifts later clips towards the end, and splits a clip that covers the position. If the position lies after the end of
// the track, a gap fills the space between.
void InsertClips(LAudioTrackData& track, int64_t position, const std::vector<LAudioClip>& clips);

LSoundSource MakeTrackSource(const LAudioTrackData& track);  // silent if the track has no clips
