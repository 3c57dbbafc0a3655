// The sound of a clip, on its way into the mix: its effects, then its volume, then its speed.
//
//   MVClipProperties clip;
//   clip.effects = BuildAudioChain(object.GetEffects());
//   clip.BuildVolumeEnvelope(volume);
//   clip.speed = speed;
//   clip.changesPitch = true;
//   LSoundSource sound = MakeClipSound(OpenWaveReader(path), start, end, clip);
//
// Settings are read at once: a changed effect is heard when the sound is made again.
#pragma once

#include "audio/core/source.h"
#include "effects/records/clip_properties.h"

// `start` and `end` are milliseconds of the source, between which the clip lies; what is made starts there with frame
// 0. Keys and fade points count in time of the object, 0 being where the source starts; backwards it starts at its end.
LSoundSource MakeClipSound(const LSoundSource& source, int64_t start, int64_t end, const MVClipProperties& clip);

// The steps of MakeClipSound. The first two keep the frames of the source.
LSoundSource ApplyClipAudioEffects(const LSoundSource& source, int64_t start, int64_t end,
                                   const MVClipProperties& clip);
LSoundSource ApplyClipVolume(const LSoundSource& source, const MVClipProperties& clip);
LSoundSource ApplyClipSpeed(const LSoundSource& source, const MVClipProperties& clip);
