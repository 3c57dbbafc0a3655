// What a sound goes through on its way from a clip into the mix: effects, then the volume, then the speed.
#pragma once

#include "effects/records/params.h"

struct MVClipFadePoint {
    int type = 1;
    int64_t time = 0;  // milliseconds of the sound itself
    double value = 0;  // -1: silence, 0: as it is, 1: 12 dB louder; straight in dB on both sides of 0
};

struct MVClipProperties {
    std::vector<std::unique_ptr<MVEffectParams>> effects;
    std::vector<MVClipFadePoint> fadePoints;  // by time
    float leftVolume = 0, rightVolume = 0;    // dB
    bool isMuted = false;
    double speed = 1;  // below 0: backwards
    bool changesPitch = false;

    // Takes the volume of an object, in dB: fade points from its keys, or the same volume throughout.
    void BuildVolumeEnvelope(const MVKeyedValue<double>& volume);
};

// The texts of older projects. `skipped` tells whether there were effects that the program doesn't have any more.
MVClipProperties ReadClipProperties(std::string_view text, bool* skipped = nullptr);
