// The mix of a composition: the sounds of its objects, with effects and volumes.
//
//   LSoundSource mix = CreateCompositionSoundSource(cache, composition, 44100, 2);
//   mix->SetPosition(frame);
//   mix->Read(samples, frames);
//
// All values are read from the model at once, so a mix can be played on another thread, and doesn't change with edits.
#pragma once

#include "audio/core/source.h"
#include "model/composition.h"
#include "project/file_cache.h"

// As long as the composition. It may exceed full scale, so apply a limiter (audio/core/limiter.h).
LSoundSource CreateCompositionSoundSource(MVManagerFileCache& cache, const MVSourceComposition& composition,
                                          int32_t sampleRate, int channels);

// The sound of one object at its time in the composition, in the format of its file. Unusable if the object has no
// sound, or if its file can't be read.
LSoundSource CreateObjectSoundSource(MVManagerFileCache& cache, const MVObject& object);
