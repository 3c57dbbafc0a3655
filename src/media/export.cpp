#include "media/export.h"

#include "audio/core/convert.h"
#include "audio/core/limiter.h"
#include "media/ffmpeg/film_file.h"
#include "media/film_plan.h"
#include "media/nodes.h"

namespace {

// The film as the encoder wants it: in another size, with pixels of another shape, at another rate.
LMediaSourceRef FitFilm(LMediaSourceRef film, const LFilmPlan& plan, LResizeType resizeType) {
    const LMediaVideoFormat& encoded = plan.video.format;
    film = CreateScaleNode(film, plan.shownSize, resizeType);
    if (!encoded.HasSquarePixels()) film = CreateScaleNode(film, encoded.GetSize(), LResizeType::Stretch);
    return MapFrameRate(film, encoded.frameRate);
}

LSoundSource FitSound(LSoundSource sound, const LSoundWriter& writer) {
    ConvertSoundSource(writer.GetSampleRate(), writer.GetChannels(), sound);
    return LSoundLimiterEffect().Apply(sound);
}

}  // namespace

bool BuildAudioConversionChain(LTaskContext&, LExportSession& session, LSoundSource sound, const std::string& path,
                               const LOutputSettings& settings, LVobExtras*) {
    if (session.video->IsFailed()) return false;
    const int sampleRate = sound->IsUsable() ? sound->GetSampleRate() : 0;
    const auto plan = PlanFilm(settings, session.video->GetFormat(), sampleRate, sound->GetChannels());
    if (!plan) return false;
    const LFilmFile file = CreateFilmFile(path, *plan);
    session.videoWriter = file.video;
    session.soundWriter = file.sound;
    if (session.videoWriter->IsFailed()) return false;
    session.video = FitFilm(session.video, *plan, static_cast<LResizeType>(settings.resizeType));
    if (!session.soundWriter->IsFailed()) session.sound = FitSound(sound, *session.soundWriter);
    return !session.video->IsFailed();
}

LVideoWriterRef OpenVideoFileWriter(LTaskContext&, const std::string& path, const LMediaVideoFormat& format,
                                    const LOutputSettings& settings) {
    const auto plan = PlanFilm(settings, format, 0, 0);
    return plan ? CreateFilmFile(path, *plan).video : LVideoWriterRef(MakeCounted<LNullVideoWriter>());
}
