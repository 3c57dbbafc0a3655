// Applies to the sound of a clip what it needs before it is mixed: its effects, then its volume, then its speed.
//
//   MVClipProperties clip;
//   clip.effects = BuildAudioChain(object.GetEffects());
//   clip.BuildVolumeEnvelope(volume);
//   clip.speed = speed;
//   clip.changesPitch = true;
//   LSoundSource sound = MakeClipSound(OpenWaveReader(path), start, end, clip);
//
// The settings are read only here: changes to an effect are heard after the sound has been made again.
#pragma once

#include "audio/core/source.h"
#include "effects/records/clip_properties.h"

// The clip lies between `start` and `end`, in milliseconds of the source. But the result contains the whole source, so
// that the parts of a clip that was cut continue each other exactly: its positions, the keys and the fade points have
// times of the object, which begin with 0 at the start of the source, or at its end if it plays backwards.
LSoundSource MakeClipSound(const LSoundSource& source, int64_t start, int64_t end, const MVClipProperties& clip);

// Tells apart the sounds that MakeClipSound makes: equal texts mean equal sounds. "" if the clip's sound has no name.
std::string DescribeClipSound(int64_t start, int64_t end, const MVClipProperties& clip);

std::string DescribeClipEffects(const MVClipProperties& clip);  // the same for its effects; "" if there are none

// The steps of MakeClipSound. The first two don't change positions in the sound.
LSoundSource ApplyClipAudioEffects(const LSoundSource& source, int64_t start, int64_t end,
                                   const MVClipProperties& clip);
LSoundSource ApplyClipVolume(const LSoundSource& source, const MVClipProperties& clip);
LSoundSource ApplyClipSpeed(const LSoundSource& source, const MVClipProperties& clip);
