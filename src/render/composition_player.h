// Plays the sound of a composition: continuously, or in short pieces while the time cursor is dragged.
#pragma once

#include <optional>

#include "audio/device/player.h"
#include "render/looped_sound.h"
#include "render/scrub_sound.h"
#include "render/sound_mix.h"

class MVSoundPlayerComposition {
public:
    explicit MVSoundPlayerComposition(MVManagerFileCache& cache) : cache_(cache) {}

    // Loads the current state of the composition; later changes aren't heard. The sound ends at `loopEnd`, or goes back
    // to `loopStart`. Times are in milliseconds.
    void Load(const MVSourceComposition& composition, int64_t loopStart, int64_t loopEnd, double speed = 1);
    void SetEnd(int64_t loopEnd);  // changes `loopEnd`; only before Play
    bool Play(int64_t from);       // false: no device
    void SetLooping(bool loops);   // also while it plays
    // The time that is being heard, in milliseconds from the start of the composition; repetitions are added. Nothing
    // if it doesn't play.
    std::optional<double> GetTime() const;

    void PlayFrame(const MVSourceComposition& composition, int64_t time);  // silent after that until the next call

    void Stop();

private:
    double ToFrames(int64_t time) const;

    MVManagerFileCache& cache_;
    LCountedPtr<MVLoopedSound> sound_;  // null: none is loaded
    double speed_ = 1;
    LCountedPtr<MVScrubSoundSource> pieces_;  // null: no single frames are played
    LSoundPlayer player_;
};
