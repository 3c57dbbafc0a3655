// Plays the sound of a composition: as it runs, or piece by piece while somebody drags the time cursor.
#pragma once

#include <optional>

#include "audio/device/player.h"
#include "render/scrub_sound.h"
#include "render/sound_mix.h"

class MVSoundPlayerComposition {
public:
    explicit MVSoundPlayerComposition(MVManagerFileCache& cache) : cache_(cache) {}

    // The composition as it is now: what changes in it later isn't heard. False: no device.
    bool Play(const MVSourceComposition& composition, int64_t from, double speed = 1);
    bool Replay(int64_t from);               // the same again
    std::optional<int64_t> GetTime() const;  // of the composition, as heard; none when it doesn't play

    void PlayFrame(const MVSourceComposition& composition, int64_t time);  // then there is silence until the next one

    void Stop();

private:
    MVManagerFileCache& cache_;
    LSoundSource mix_;
    double speed_ = 1;
    LCountedPtr<MVScrubSoundSource> pieces_;  // null: it doesn't play single frames
    LSoundPlayer player_;
};
