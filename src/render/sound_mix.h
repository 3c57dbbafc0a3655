// The mix of a composition: the sounds of its objects, with effects and volumes.
//
//   LSoundSource mix = CreateCompositionSoundSource(cache, composition, 44100, 2);
//   mix->SetPosition(frame);
//   mix->Read(samples, frames);
//
// All values are read from the model at once, so a mix can be played on another thread, and doesn't change with edits.
#pragma once

#include <map>
#include <memory>

#include "audio/effects/normalize.h"
#include "model/composition.h"
#include "project/file_cache.h"

// As long as the composition. It may exceed full scale, so apply a limiter (audio/core/limiter.h).
LSoundSource CreateCompositionSoundSource(MVManagerFileCache& cache, const MVSourceComposition& composition,
                                          int32_t sampleRate, int channels);

// What an object is a part of, after a clip was cut. Its effects still apply to all of it, as long as the parts have
// the same ones. Otherwise it would become louder or quieter at the cut.
struct MVWholeClip {
    int64_t start, end;  // of the parts that follow each other, in the composition: there an echo goes on
    // All parts of the recording, if they are normalized, even if some have been taken out between them; or null.
    std::shared_ptr<const LSoundParts> normalized;
};
// Of all objects with sound effects, and of nested compositions, which may have some inside.
using MVWholeClips = std::map<MVSerial, MVWholeClip>;
MVWholeClips FindWholeClips(const MVSourceComposition& composition);

// The sound of one object at its time in the composition, in the format of its file. Unusable if the object has no
// sound, or if its file can't be read. `clips`: those of its composition.
LSoundSource CreateObjectSoundSource(MVManagerFileCache& cache, const MVObject& object, const MVWholeClips& clips);
