/*
 * Prepares exports: it derives the output format from the settings, opens the writers, and puts
 * converters in front of them that turn the session's video and sound into what they take. GIF
 * files and numbered pictures bypass PlanVideo and get no sound. Where a plan is used, it must be
 * complete before CreateVideoFile opens the file with it.
 */
#include "media/export.h"

#include <algorithm>

#include "audio/core/copy.h"
#include "audio/effects/effects.h"
#include "media/ffmpeg/video_file.h"
#include "media/nodes.h"
#include "media/output/picture_kinds.h"
#include "media/output/video_plan.h"
#include "media/picture_writers.h"
#include "media/subtitle_tracks.h"

namespace {

// Converts the video to the size, pixel aspect ratio and frame rate of the encoder.
LMediaSourceRef FitVideo(LMediaSourceRef video, const LVideoPlan& plan, LResizeType resizeType) {
    const LMediaVideoFormat& encoded = plan.video.format;
    video = encoded.HasSquarePixels() ? CreateScaleNode(video, plan.shownSize, resizeType)
                                      : CreateScaleNode(video, encoded.GetSize(), resizeType, encoded.GetPixelAspect());
    const LMediaVideoFormat& format = video->GetFormat();
    // A variable rate has to be mapped even if its number is equal, because its frames needn't be
    // evenly spaced.
    const bool hasRate = !format.variable && GetExactFrameRate(format.frameRate).ToDouble() == encoded.frameRate;
    return hasRate ? video : MapFrameRate(video, encoded.frameRate);
}

void AddSubtitles(const LExportSession& session, const LOutputSettings& settings, LVideoPlan& plan) {
    if (!session.subtitles) return;
    const bool isMenu = settings.kind == LOutputKind::Dvd && settings.dvd.menu;
    for (const LSubtitleTrack& track : *session.subtitles)
        plan.subtitles.push_back({track.kind, track.language, track.name, isMenu});
}

// Players show frames of less than a fiftieth of a second for a tenth of one.
constexpr double kFastestGif = 50;

// Returns the format of a GIF file, which is written without FFmpeg.
LMediaVideoFormat GetGifFormat(const LOutputSettings& settings, const LMediaVideoFormat& video) {
    LMediaVideoFormat format = video;
    if (settings.resize) format.SetSize({settings.width, settings.height});
    // A rate of 0 in the settings counts as not set, so the video's own rate is used. A rate of 60
    // then becomes 50, while 25 stays.
    const double frameRate =
        settings.changeFrameRate && settings.frameRate > 0 ? settings.frameRate : video.variableRate;
    format.frameRate = std::min(frameRate, kFastestGif);
    format.variable = false;
    return format;
}

}  // namespace

// The result depends on the video alone: if only the sound writer fails, session.sound stays as
// the caller left it and the export can go on. For GIF files the sound isn't touched at all.
bool BuildAudioConversionChain(LTaskContext&, LExportSession& session, LSoundSource sound, const std::string& path,
                               const LOutputSettings& settings) {
    // Checked first, so that no file is created for a video that can't be read.
    if (session.video->IsFailed()) return false;
    if (settings.kind == LOutputKind::Gif) {
        const LMediaVideoFormat format = GetGifFormat(settings, session.video->GetFormat());
        session.videoWriter = CreateGifFile(path, format, settings.gifLoops);
        session.video = CreateScaleNode(session.video, format.GetSize(), static_cast<LResizeType>(settings.resizeType));
        session.video = MapFrameRate(session.video, format.frameRate);
        return !session.videoWriter->IsFailed();
    }
    // An unusable sound is planned with the rate 0, which OpenVideoFileWriter also passes for
    // video alone.
    const int sampleRate = sound->IsUsable() ? sound->GetSampleRate() : 0;
    auto plan = PlanVideo(settings, session.video->GetFormat(), sampleRate, sound->GetChannels());
    if (!plan) return false;
    AddSubtitles(session, settings, *plan);
    plan->fileLimit = session.fileLimit;
    // Both the caller and the kind of file must allow a variable rate.
    plan->video.isVariable = session.isVariable && FindVideoKind(settings.kind)->SupportsVariableRate();
    const LVideoFile file = CreateVideoFile(path, *plan);
    session.videoWriter = file.video;
    session.soundWriter = file.sound;
    if (session.videoWriter->IsFailed()) return false;
    session.video = FitVideo(session.video, *plan, static_cast<LResizeType>(settings.resizeType));
    // The mix to one channel adds both sides, so it would be twice as loud as the composition.
    if (sound->GetChannels() == 2 && session.soundWriter->GetChannels() == 1)
        sound = LSoundAmplifyEffect(50).Apply(sound);
    if (!session.soundWriter->IsFailed()) session.sound = ConvertForWriter(sound, *session.soundWriter);
    return !session.video->IsFailed();
}

bool OpenImageSequence(LExportSession& session, const std::string& folder, const LImageSequenceSettings& settings) {
    if (session.video->IsFailed()) return false;
    const LPictureKind& kind = FindPictureKind(settings.format);
    session.video = CreateScaleNode(session.video, settings.size);
    if (!kind.isTransparent) session.video = CreateExportFrameNode(session.video);
    // The writer takes its format from the session's video, so the conversions above must come
    // first.
    session.videoWriter = CreateNumberedPictures(folder, session.video->GetFormat(), kind.extension, settings.quality);
    return !session.videoWriter->IsFailed();
}

// The settings can change the size and the rate of a GIF, so its writer may be opened for another
// format than `format`. Of a video file, only the video writer is kept.
LVideoWriterRef OpenVideoFileWriter(LTaskContext&, const std::string& path, const LMediaVideoFormat& format,
                                    const LOutputSettings& settings) {
    if (settings.kind == LOutputKind::Gif)
        return CreateGifFile(path, GetGifFormat(settings, format), settings.gifLoops);
    const auto plan = PlanVideo(settings, format, 0, 0);
    // Without a plan the caller gets a writer that has already failed, so IsFailed covers this
    // case too.
    return plan ? CreateVideoFile(path, *plan).video : LVideoWriterRef(MakeCounted<LNullVideoWriter>());
}

bool CanEncode(int storedCodec) { return HasEncoder(GetEncoderName(storedCodec)); }
