/*
 * Exports the active composition of a project: it sets up the sources of pictures and sound, then
 * runs the encoder until the film is done.
 */
#include "export/film_job.h"

#include "media/export.h"
#include "render/composition_source.h"
#include "render/sound_mix.h"

LResult ExportFilm(LTaskContext& task, const MVProject& project, MVManagerFileCache& cache, const MVFilmJob& job) {
    constexpr int kSampleRate = 44100, kChannels = 2;
    // The scene points into this copy, so the copy has to live until EncodePump returns.
    const std::shared_ptr<const MVProject> copy = project.MakePrivateCopy();
    const MVSourceComposition* const scene = copy->GetActiveComposition();
    if (!scene) return LResult::Failed;
    LExportSession session;
    session.video = CreateCompositionVideoSource({copy, scene}, job.format);
    if (!BuildAudioConversionChain(task, session, CreateCompositionSoundSource(cache, *scene, kSampleRate, kChannels),
                                   job.path, job.settings)) {
        return LResult::Failed;
    }
    return EncodePump(task, session);
}
