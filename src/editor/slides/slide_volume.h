// The volume of music in a slide show: it fades out at the end, whenever that is.
#pragma once

#include <vector>

#include "editor/slides/slide_list.h"

struct MVSongVolume {
    using Keys = std::vector<MVAnimationKey<double>>;

    explicit MVSongVolume(const MVKeyedValue<double>& volume);
    void Set(MVKeyedValue<double>& volume);

    Keys loudness;  // without the closing fade, which begins at the last of these, or did so before
    Keys fade;      // empty if the music doesn't fade out
};

// Quieter than any music below words, in decibels
constexpr double kSilentMusic = -40;

// If the sound fades out where it or the show ended, it does so again. Call it when it has its new time, and the show
// its new duration.
void KeepFadeOut(const MVSourceComposition& composition, MVObject& sound, const MVTimeSpan& before, double showBefore);
// If the show got shorter in the timeline, and its music a new fade there, the old one still lies behind the end.
void DropOldFades(const MVSourceComposition& composition);
// Until `end`, the next song fades out instead, unless it already does.
void PassFadeOut(MVObject& song, MVObject& next, double end);
