// Plays the sound of a composition: as it runs, or piece by piece while somebody drags the time cursor.
#pragma once

#include <optional>

#include "audio/device/player.h"
#include "render/looped_sound.h"
#include "render/scrub_sound.h"
#include "render/sound_mix.h"

class MVSoundPlayerComposition {
public:
    explicit MVSoundPlayerComposition(MVManagerFileCache& cache) : cache_(cache) {}

    // The composition as it is now: what changes in it later isn't heard. Its sound ends, or goes back to the start of
    // the loop, at the end of that; all in milliseconds.
    void Load(const MVSourceComposition& composition, int64_t loopStart, int64_t loopEnd, double speed = 1);
    void SetEnd(int64_t loopEnd);  // another one than it was loaded with; before it plays
    bool Play(int64_t from);       // false: no device
    void SetLooping(bool loops);   // also while it plays
    // As heard, in milliseconds from the start of the composition on; repetitions count, too. None when it doesn't
    // play.
    std::optional<double> GetTime() const;

    void PlayFrame(const MVSourceComposition& composition, int64_t time);  // then there is silence until the next one

    void Stop();

private:
    double ToFrames(int64_t time) const;

    MVManagerFileCache& cache_;
    LCountedPtr<MVLoopedSound> sound_;  // null: none is loaded
    double speed_ = 1;
    LCountedPtr<MVScrubSoundSource> pieces_;  // null: it doesn't play single frames
    LSoundPlayer player_;
};
