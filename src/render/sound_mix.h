// What is heard of a composition: the sounds of its objects, with their effects and volumes, mixed.
//
//   LSoundSource mix = CreateCompositionSoundSource(cache, composition, 44100, 2);
//   mix->SetPosition(frame);
//   mix->Read(samples, frames);
//
// Everything is read out of the model at once: a mix may be played on another thread, and later edits don't change it.
#pragma once

#include "audio/core/source.h"
#include "model/composition.h"
#include "project/file_cache.h"

// As long as the composition. It may get louder than full scale: put a limiter behind it (audio/core/limiter.h).
LSoundSource CreateCompositionSoundSource(MVManagerFileCache& cache, const MVSourceComposition& composition,
                                          int32_t sampleRate, int channels);

// One object alone, at its place in the time of its composition, in the format of its file. Not usable when it has no
// sound or its file can't be read.
LSoundSource CreateObjectSoundSource(MVManagerFileCache& cache, const MVObject& object);
