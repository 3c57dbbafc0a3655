// How the sound of a clip is changed before it is mixed: first by effects, then by the volume, then by the speed.
#pragma once

#include "effects/records/params.h"

struct LSoundParts;  // audio/effects/normalize.h

struct MVClipFadePoint {
    int type = 1;
    int64_t time = 0;  // milliseconds of the sound itself
    double value = 0;  // -1: silence, 0: unchanged, 1: 12 dB louder; linear in dB on both sides of 0
};

struct MVClipProperties {
    std::string soundName;  // identifies the sound, so that it is analysed only once; "" if that isn't possible
    std::vector<std::unique_ptr<MVEffectParams>> effects;
    std::vector<MVClipFadePoint> fadePoints;  // by time
    float leftVolume = 0, rightVolume = 0;    // dB
    bool isMuted = false;
    double speed = 1;  // below 0: backwards
    bool changesPitch = false;
    std::shared_ptr<const LSoundParts> normalized;  // all parts of a cut sound; null: the clip is normalized alone

    // Sets the volume to that of an object, in dB: its keys become fade points, a constant the volume of both channels.
    void BuildVolumeEnvelope(const MVKeyedValue<double>& volume);
};

// Reads the texts of older projects. `skipped` becomes true if they name effects that the program no longer has.
MVClipProperties ReadClipProperties(std::string_view text, bool* skipped = nullptr);
