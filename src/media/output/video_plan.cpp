/*
 * Turns the settings of an export and the format of its source into a plan for FFmpeg: container,
 * encoders, rates and options. Choose converts the settings of the kind into a Choice, a form that
 * is the same for all kinds. The public PlanVideo then settles size and frame rate, and its
 * namesake above and PlanSound combine the Choice with the tables of codecs and the row of the
 * kind. The video is planned first, because the sound of AMV depends on its final frame rate. The
 * result is empty if the kind isn't written this way or no valid plan is possible.
 */
#include "media/output/video_plan.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <span>

#include "corelib/log/log.h"
#include "corelib/os/machine.h"
#include "corelib/text/format.h"
#include "media/output/output_limits.h"

namespace {

// Codecs that users can't choose. Their numbers follow the same scheme as those of LCodec.
enum : int {
    // These numbers serve as keys for the two codec tables. GetEncoderName searches both, the one
    // for video first, so a number must not stand for a video and a sound codec at once.
    WindowsVideo = 19,
    DvVideo = 25,
    Apng = 0x4150'4E47,
    Pcm16 = 65536,
    AmvSound = 69651,
    WindowsSound = 86024,
};

void AddOption(std::string& options, std::string_view option) {
    // The separator is added only between two texts that aren't empty, so callers can pass empty
    // options without leaving a stray colon.
    if (!options.empty() && !option.empty()) options += ':';
    options += option;
}

// MPEG-1 and MPEG-2 store the frame rate as a code for one of a few values. PlanVideo takes the
// nearest, so a source with 15 frames per second is written with 24000/1001.
constexpr double kMpegRates[] = {24000 / 1001.0, 24, 25, 30000 / 1001.0, 30, 50, 60000 / 1001.0, 60};

// The setting that determines the quality of an encoder.
enum class Scale { RateFactor, Quantiser, Bitrate, None };

struct VideoCodec {
    int number;
    const char* encoder;
    Scale scale = Scale::None;
    int steps[5] = {};  // the values for the five levels of quality, starting with the lowest
    const char* options = "";
    // Empty if the encoder accepts any rate; Nearest then returns the wanted one unchanged.
    std::span<const double> frameRates = {};
    LPixelType pixels = PixelYUV420P;
};
// The steps follow the levels of quality, not the size of the numbers: level 3 is 21 for H.264 and
// 7 for Theora, whose scale rises with the quality while the others fall. Rows with Scale::Bitrate
// have no steps, since SetRate estimates a bit rate for them.
constexpr VideoCodec kVideoCodecs[] = {
    {LCodec::H264, "libx264", Scale::RateFactor, {33, 29, 25, 21, 17}},
    {LCodec::H265, "libx265", Scale::RateFactor, {35, 31, 27, 23, 19}, "x265-params=log-level=error"},
    {LCodec::Vp9, "libvpx-vp9", Scale::RateFactor, {45, 40, 35, 30, 24}, "deadline=good:cpu-used=2:row-mt=1"},
    {LCodec::Mpeg4, "mpeg4", Scale::Quantiser, {12, 8, 5, 3, 2}},
    {LCodec::Theora, "libtheora", Scale::Quantiser, {3, 5, 6, 7, 9}},
    {LCodec::Amv, "amv", Scale::Quantiser, {12, 8, 5, 3, 2}, "", {}, PixelYUVJ420P},
    {LCodec::Vp8, "libvpx", Scale::Bitrate, {}, "deadline=good:cpu-used=2"},
    {LCodec::H263, "h263", Scale::Bitrate},
    {LCodec::RealVideo, "rv20", Scale::Bitrate},
    {LCodec::FlashVideo, "flv", Scale::Bitrate},
    {LCodec::Mpeg1, "mpeg1video", Scale::None, {}, "", kMpegRates},
    {LCodec::Mpeg2, "mpeg2video", Scale::None, {}, "", kMpegRates},
    {WindowsVideo, "wmv2"},
    {DvVideo, "dvvideo"},
    {Apng, "apng", Scale::None, {}, "", {}, PixelRGBA32},
};

// In these lists of sample rates the highest comes first, which matters when two are equally near:
// Nearest takes the earlier one, so 46050 Hz would become 48000 Hz.
constexpr int kMpegSoundRates[] = {48000, 44100, 32000};
constexpr int kMp3Rates[] = {48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000};
constexpr int kAacRates[] = {96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000};
constexpr int kVorbisRates[] = {48000, 44100};
constexpr int kMp2Bitrates[] = {32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384};

struct SoundCodec {
    int number;
    const char* encoder;
    int mostChannels;
    std::span<const int> sampleRates = {};  // empty if all rates are allowed
    std::span<const int> bitrates = {};
    // PlanSound multiplies both limits by the number of channels, at most 6 in the table below.
    // The division by 8 keeps the product within the range of int.
    int lowestBitrate = 0, highestBitrate = INT_MAX / 8;  // for each channel
};
// The limits count per channel: Vorbis gets from 64 to 480 kbit/s in stereo, but from 32 to 240 in
// mono.
constexpr SoundCodec kSoundCodecs[] = {
    {LCodec::Aac, "aac", 6, kAacRates},
    {LCodec::Mp3, "libmp3lame", 2, kMp3Rates},
    {LCodec::Ac3, "ac3", 6, kMpegSoundRates, {}, 8},
    {LCodec::Vorbis, "libvorbis", 2, kVorbisRates, {}, 32, 240},
    // Replaces AMR, for which FFmpeg has no encoder; players of 3GP files also support AAC.
    {LCodec::AmrNarrow, "aac", 1, kAacRates},
    {LCodec::BlurayPcm, "pcm_bluray", 2},
    {LCodec::Mp2, "mp2", 2, kMpegSoundRates, kMp2Bitrates},
    {WindowsSound, "wmav2", 2, kMp3Rates},
    {Pcm16, "pcm_s16le", 2},
    {AmvSound, "adpcm_ima_amv", 1},
};
// The index is the level of sound quality from 0 to 4, so level 3 means 192 kbit/s.
constexpr int kSoundQualities[] = {64, 96, 128, 192, 256};  // in kbit/s
// Used in place of the stored rate, which is meant for AMR and not for the AAC that replaces it.
constexpr int kAmrReplacementBitrate = 64;

template <class Codec, size_t count>
const Codec* Find(const Codec (&codecs)[count], int number) {
    // Works for both tables, because their rows have a member `number`. An unknown number gives
    // null, which callers must check, as codec numbers can come from stored text.
    const Codec* found = std::ranges::find(codecs, number, &Codec::number);
    return found == std::end(codecs) ? nullptr : found;
}

// The settings for one kind of file, converted to a common form.
struct Choice {
    // The functions below name only what differs from these defaults. A kind that sets no codecs
    // gets H.264, and AAC with 192 kbit/s.
    int videoCodec = LCodec::H264;
    LVideoQuality video;
    int peakBitrate = 0;  // all bit rates are in kbit/s
    int soundCodec = LCodec::Aac;
    int soundBitrate = kSoundQualities[3];
    int sampleRate = 0, channels = 0;  // 0 keeps the values of the source
    LSize size;                        // set if the format allows only one size
    double frameRate = 0;              // set if the format allows only one frame rate
    int buffer = 0;                    // in kbit; 0 stands for one second at the peak rate
    double shape = 0;                  // the aspect ratio of the whole frame; 0 if pixels are square
    bool isInterlaced = false, hasTwoPasses = false;
    std::string containerOptions, videoOptions;
};

// Turning quality off makes SetRate use the bit rate. Without a key frame interval, PlanVideo
// leaves that of the encoding at its default.
LVideoQuality ByBitrate(int bitrate) { return {.useQuality = false, .bitrate = bitrate, .useKeyFrameInterval = false}; }

Choice ChooseContainer(const LOutputSettings& settings) {
    // Serves all kinds with common settings. The level of sound quality is clamped because it is
    // an index and the stored text can hold any number; zero channels stand for those of the
    // source.
    const auto& s = settings.container;
    return {.videoCodec = s.videoCodec,
            .video = s.video,
            .peakBitrate = s.maxBitrate,
            .soundCodec = s.audioCodec,
            .soundBitrate = s.useAudioQuality ? kSoundQualities[std::clamp(s.audioQuality, 0, 4)] : s.audioBitrate,
            .channels = s.keepChannels ? 0 : s.channels};
}

Choice ChooseAvi(const LOutputSettings& settings) {
    const auto& s = settings.avi;
    // H.264 and MPEG-4 have separate groups of settings, so the codec also decides which group
    // counts. The peak rate isn't stored; if it is 0, SetRate raises it to the average.
    const bool isH264 = s.videoCodec == 2;
    return {.videoCodec = isH264 ? LCodec::H264 : LCodec::Mpeg4,
            .video = isH264 ? s.h264 : s.mpeg4,
            .peakBitrate = s.maxBitrate,
            .soundCodec = LCodec::Mp3,
            .soundBitrate = s.audioBitrate,
            .sampleRate = s.sampleRate,
            .channels = s.channels};
}

Choice ChooseDivxOrXvid(const LOutputSettings& settings) {
    // Without a profile, the defaults of LVideoQuality apply: quality 3, which is quantiser 3 in
    // the row for MPEG-4.
    const LDivxXvidProfile* const profile = FindDivxXvidProfile(settings);
    return {.videoCodec = LCodec::Mpeg4,
            .video = profile ? ByBitrate(profile->averageBitrate) : LVideoQuality(),
            .peakBitrate = profile ? profile->peakBitrate : 0,
            .soundCodec = LCodec::Ac3,
            .soundBitrate = (settings.kind == LOutputKind::Divx ? settings.divx : settings.xvid).audioBitrate,
            .buffer = profile ? profile->bufferKbit : 0};
}

Choice ChooseWindowsMedia(const LOutputSettings& settings) {
    const auto& s = settings.windowsMedia;
    // The codec has no scale of quality in the table, so the two bit rates alone determine the
    // result.
    return {.videoCodec = WindowsVideo,
            .video = ByBitrate(s.averageBitrate),
            .peakBitrate = s.maxBitrate,
            .soundCodec = WindowsSound,
            .soundBitrate = s.audioBitrate};
}

Choice ChooseMpeg(const LOutputSettings& settings) {
    const auto& s = settings.mpeg;
    // Every number except that of MPEG-1 becomes MPEG-2. FindContainer looks at this result, not
    // at the settings, so that container and codec match.
    return {.videoCodec = s.videoCodec == LCodec::Mpeg1 ? LCodec::Mpeg1 : LCodec::Mpeg2,
            .video = ByBitrate(s.averageBitrate),
            .peakBitrate = s.maxBitrate,
            .soundCodec = LCodec::Mp2,
            .soundBitrate = s.audioBitrate,
            .sampleRate = s.sampleRate};
}

Choice ChooseDpg(const LOutputSettings& settings) {
    // Only the video rates can be set. The sample rate comes from the source, and PlanSound moves
    // it to the nearest one of MP2: 22050 Hz becomes 32000 Hz.
    return {.videoCodec = LCodec::Mpeg1,
            .video = ByBitrate(settings.dpg.averageBitrate),
            .peakBitrate = settings.dpg.maxBitrate,
            .soundCodec = LCodec::Mp2,
            .soundBitrate = 128};
}

Choice ChooseThreeGp(const LOutputSettings& settings) {
    const auto& s = settings.threeGp;
    const bool isAmr = s.audioCodec == LCodec::AmrNarrow;
    // Every number except that of MPEG-4 counts as H.263.
    const bool isH263 = s.videoCodec != LCodec::Mpeg4;
    Choice choice = {.videoCodec = isH263 ? LCodec::H263 : LCodec::Mpeg4,
                     .video = s.mpeg4,
                     .soundCodec = isAmr ? LCodec::AmrNarrow : LCodec::Aac,
                     .soundBitrate = isAmr ? kAmrReplacementBitrate : s.audioBitsPerSecond};
    // MPEG-4 has its own quality settings and keeps the size of the video; the rest is only for
    // H.263.
    if (!isH263) return choice;
    // Without custom bit rates, the default quality 3 remains. As H.263 has no quality scale here,
    // SetRate estimates a rate from the size and the frame rate.
    choice.video = s.customBitrate ? ByBitrate(s.averageBitrate) : LVideoQuality();
    choice.peakBitrate = s.customBitrate ? s.maxBitrate : 0;
    // Basic H.263 knows only a few sizes, such as 176x144 or 704x576, so the stored size replaces
    // that of the video.
    choice.size = {s.width, s.height};
    return choice;
}

Choice ChooseDv(const LOutputSettings& settings) {
    // DV has just two systems, so size and frame rate depend only on the PAL flag. Both shapes
    // have the same 720 columns, which is why the shape must be passed on as a pixel aspect.
    return {.videoCodec = DvVideo,
            .soundCodec = Pcm16,
            .sampleRate = 48000,
            .channels = 2,
            .size = {720, settings.dv.pal ? 576 : 480},
            .frameRate = settings.dv.pal ? 25 : 30000 / 1001.0,
            .shape = settings.dv.wideScreen ? 16 / 9.0 : 4 / 3.0};
}

Choice ChooseDvd(const LOutputSettings& settings) {
    const auto& s = settings.dvd;
    // ByBitrate won't do here, because it turns the key frame interval off. With 15 frames at 25
    // per second or 18 at 29.97, a group lasts about 0.6 seconds on both systems.
    return {.videoCodec = LCodec::Mpeg2,
            .video = {.useQuality = false, .bitrate = s.averageBitrate, .keyFrameInterval = s.pal ? 15 : 18},
            .peakBitrate = s.maxBitrate,
            .soundCodec = LCodec::Ac3,
            .soundBitrate = s.audioBitrate,
            .sampleRate = 48000,
            .channels = 2,
            .size = {720, s.pal ? 576 : 480},
            .frameRate = s.pal ? 25 : 30000 / 1001.0,
            .shape = s.wideScreen ? 16 / 9.0 : 4 / 3.0,
            .isInterlaced = s.interlaced,
            .hasTwoPasses = s.twoPass};
}

// The playlist of a disc expects the first stream to begin at exactly ten minutes.
std::string BlurayOptions(int64_t offsetMs) {
    // Negative offsets count as 0, which also keeps the remainder below from being negative. An
    // offset of 1500 ms gives 601500 ms, written as "601.500".
    const int64_t start = 600'000 + std::max<int64_t>(offsetMs, 0);
    return FormatString("mpegts_m2ts_mode=1:max_delay=0:output_ts_offset=%d.%03d", start / 1000, start % 1000);
}

constexpr struct {
    // The stored frameRateIndex. Its default, 5, isn't listed and so keeps the rate of the video.
    int index;
    double frameRate;
    bool isInterlaced;
    // Other indices keep the frame rate of the video.
} kBlurayFormats[] = {{1, 24000 / 1001.0, false}, {3, 25, true}, {4, 30000 / 1001.0, true}};

// Settings that all disc players support: four slices in each frame, and a key frame in each second.
constexpr char kBlurayVideo[] =
    "bluray-compat=1:level=4.1:slices=4:aud=1:nal-hrd=vbr:maxrate=40000000:bufsize=30000000";
// About one second at 24000/1001 frames per second, and less at the higher rates of the table
// above.
constexpr int kBlurayKeyFrames = 24;

Choice ChooseM2ts(const LOutputSettings& settings) {
    const bool isPcm = settings.m2ts.audioCodec == LCodec::BlurayPcm;
    const auto* const format = std::ranges::find_if(
        kBlurayFormats, [&](const auto& row) { return row.index == settings.m2ts.frameRateIndex; });
    // If isFree is true, `format` points past the table and must not be read; the expressions
    // below test isFree first.
    const bool isFree = format == std::end(kBlurayFormats), isForDiscs = settings.m2ts.bdav;
    LVideoQuality video = settings.m2ts.video;
    if (isForDiscs) {
        // An interval of 300 frames is cut to 24, and one of 12 stays. If the user has turned the
        // interval off, it becomes 24.
        video.keyFrameInterval =
            video.useKeyFrameInterval ? std::min(video.keyFrameInterval, kBlurayKeyFrames) : kBlurayKeyFrames;
        // PlanVideo ignores the interval without this flag, and the limit for discs would have no
        // effect.
        video.useKeyFrameInterval = true;
    }
    // The codec is the H.264 default of Choice. Sound that isn't PCM becomes AC-3, and both use
    // 48000 Hz in stereo.
    return {.video = video,
            .soundCodec = isPcm ? LCodec::BlurayPcm : LCodec::Ac3,
            .sampleRate = 48000,
            .channels = 2,
            .frameRate = isFree ? 0 : format->frameRate,
            .isInterlaced = !isFree && format->isInterlaced,
            .containerOptions = isForDiscs ? BlurayOptions(settings.m2ts.ptsOffset) : "",
            .videoOptions = isForDiscs ? kBlurayVideo : ""};
}

// Everything except the sample rate comes from the defaults: H.264 at quality 3 and AAC with 192
// kbit/s.
Choice ChooseHls(const LOutputSettings& settings) { return {.sampleRate = settings.hls.sampleRate}; }

Choice ChooseAmv(const LOutputSettings& settings) {
    // At 22050 Hz, a frame has 1470 samples with 15 frames per second and 2205 with 10. The stored
    // default of 16 is above 12 and so becomes 15. Quality 4 selects quantiser 2, the best step.
    const auto& s = settings.amv;
    return {.videoCodec = LCodec::Amv,
            .video = {.quality = 4},
            .soundCodec = AmvSound,
            .sampleRate = 22050,
            .channels = 1,
            .size = {s.width, s.height},
            // With these rates, each frame has a whole number of sound samples.
            .frameRate = s.frameRate > 12 ? 15.0 : 10.0};
}

// No sound codec has the number 0, so PlanSound returns an empty encoding and the file has no
// sound.
Choice ChooseApng(const LOutputSettings&) { return {.videoCodec = Apng, .soundCodec = 0}; }

Choice Choose(const LOutputSettings& settings) {
    // A kind with settings of its own needs a case here; otherwise it would be planned from the
    // container settings, which aren't loaded for it.
    switch (settings.kind) {
        case LOutputKind::Avi: return ChooseAvi(settings);
        case LOutputKind::Divx:
        case LOutputKind::Xvid: return ChooseDivxOrXvid(settings);
        case LOutputKind::WindowsMedia: return ChooseWindowsMedia(settings);
        case LOutputKind::Mpeg: return ChooseMpeg(settings);
        case LOutputKind::Dpg: return ChooseDpg(settings);
        case LOutputKind::ThreeGp: return ChooseThreeGp(settings);
        case LOutputKind::Dvd: return ChooseDvd(settings);
        case LOutputKind::M2ts: return ChooseM2ts(settings);
        case LOutputKind::Hls: return ChooseHls(settings);
        case LOutputKind::Dv: return ChooseDv(settings);
        case LOutputKind::Amv: return ChooseAmv(settings);
        case LOutputKind::Apng: return ChooseApng(settings);
        default: return ChooseContainer(settings);
    }
}

std::string FindContainer(const LVideoKind& kind, const LOutputSettings& settings, const Choice& choice) {
    // The kind is checked because the flags can remain from an MP4 or M4V that was selected
    // before. If both flags are set, "psp" wins.
    if (settings.container.pspMuxer && (kind.kind == LOutputKind::Mp4 || kind.kind == LOutputKind::M4v)) return "psp";
    // M4V needs no such case, as "ipod" is already the container in its row.
    if (settings.container.ipodMuxer && kind.kind == LOutputKind::Mp4) return "ipod";
    if (kind.kind == LOutputKind::Mpeg && choice.videoCodec == LCodec::Mpeg1) return "mpeg";
    return kind.container;
}

template <class Number>
Number Nearest(std::span<const Number> numbers, Number to) {
    // An empty list stands for no restriction.
    if (numbers.empty()) return to;
    // If two numbers are equally near, the first in the list wins: with the ascending MP2 bit
    // rates, 52 becomes 48 and not 56.
    return *std::ranges::min_element(numbers, {}, [&](Number number) { return std::abs(number - to); });
}

// With ten idle processors, half of them is 5, which is cut to 4; with one, the half is 0 and is
// raised to 1.
constexpr int kMostVp8Threads = 4;  // more threads wouldn't be faster
// In kbit; with a larger buffer, frames could exceed the size of a RealMedia packet.
constexpr int kRealVideoBuffer = 480;

void SetRate(LVideoEncoding& video, const VideoCodec& codec, const Choice& choice) {
    // Needs video.format to be set already, because the estimate below depends on size and frame
    // rate. The level is clamped, since it is an index for the steps.
    const int step = std::clamp(choice.video.quality, 0, 4);
    // The scales exclude each other: with a rate factor or a quantiser, the function returns
    // before it sets any bit rate.
    if (choice.video.useQuality && codec.scale == Scale::RateFactor) {
        video.rateFactor = codec.steps[step];
        return;
    }
    if (choice.video.useQuality && codec.scale == Scale::Quantiser) {
        video.quantiser = codec.steps[step];
        return;
    }
    // Starts with the chosen rates; if the user wants a quality instead, the estimate may replace
    // them.
    LVideoBitrate rate = {choice.video.bitrate, choice.peakBitrate};
    if (choice.video.useQuality)
        EstimateVideoBitrate(codec.number, video.format.GetSize(), step, video.format.frameRate, rate);
    video.bitrate = rate.average;
    // The peak must not be below the average. An average of 4000 and a peak of 0 give a peak of
    // 4000, and a buffer of 4000 kbit, one second at that rate.
    video.peakBitrate = std::max(rate.average, rate.peak);
    video.buffer = choice.buffer > 0 ? choice.buffer : video.peakBitrate;
    // Comes last so that it overrides both the buffer of the choice and the one derived from the
    // peak.
    if (codec.number == LCodec::RealVideo) video.buffer = kRealVideoBuffer;
}

// Limits for all players: the smallest buffer, closed groups of equal length, and interlaced fields.
constexpr char kDvdOptions[] =
    "bufsize=1835008:rc_init_occupancy=1376256:strict=1:"
    "flags=+ildct+cgop:mpv_flags=+strict_gop:sc_threshold=1000000000";

LVideoEncoding PlanVideo(const LVideoKind& kind, const VideoCodec& codec, const Choice& choice, LSize size,
                         double frameRate) {
    LVideoEncoding video = {.encoder = codec.encoder};
    // First limits the rate to those of the codec, then makes it an exact fraction. The format
    // below gets the result, so bit rate and sound are based on what is really written.
    video.frameRate = GetExactFrameRate(Nearest(codec.frameRates, frameRate));
    // Rounds down: a width of 854 becomes 852 for RealMedia with its multiple of 4, and stays for
    // a multiple of 2. The caller has checked that each side is at least one multiple, so none
    // becomes 0.
    size.width -= size.width % kind.sideMultiple;
    size.height -= size.height % kind.sideMultiple;
    video.format = LMediaVideoFormat(LImageFormat(codec.pixels, size.width, size.height), video.frameRate.ToDouble());
    // Converts the shape of the frame to that of a pixel. For PAL with 4:3 this is 4/3 * 576 /
    // 720, or 16/15.
    if (choice.shape > 0) {
        video.format.SetPixelAspect(LRational::FromDouble(choice.shape * size.height / size.width, 255));
    }
    // Must follow the assignment of the format, which it reads.
    SetRate(video, codec, choice);
    // An interval is at least one frame, even if 0 or a negative number was stored.
    if (choice.video.useKeyFrameInterval) video.keyFrameInterval = std::max(choice.video.keyFrameInterval, 1);
    video.isInterlaced = choice.isInterlaced;
    video.hasTwoPasses = choice.hasTwoPasses;
    // Containers marked as old don't support B-frames.
    if (kind.isOld) video.betweenFrames = 0;
    if (kind.kind == LOutputKind::Dvd) {
        video.betweenFrames = 2;
        AddOption(video.options, kDvdOptions);
    }
    // The tag belongs to MPEG-4 only; H.264 in an AVI file must not be labelled XVID.
    if (codec.number == LCodec::Mpeg4) video.tag = kind.mpeg4Tag;
    if (codec.number == LCodec::H265 && (kind.kind == LOutputKind::Mp4 || kind.kind == LOutputKind::Mov))
        video.tag = "hvc1";  // players of these containers accept no other tag
    // DV with 480 lines stores colour as 4:1:1, while the version with 576 lines uses the 4:2:0 of
    // the table.
    if (codec.number == DvVideo && size.height == 480) video.pixelFormat = "yuv411p";
    // The options of the codec come before those of the kind. H.264 has none in the table, so
    // those for Blu-ray follow directly.
    AddOption(video.options, codec.options);
    AddOption(video.options, choice.videoOptions);
    // This encoder's threads wait for each other without sleeping. While other work needs the processors, as rendering
    // does, several take much longer than one.
    if (codec.number == LCodec::Vp8) video.threads = std::clamp(GetIdleProcessorCount() / 2, 1, kMostVp8Threads);
    return video;
}

LSoundEncoding PlanSound(const LVideoKind& kind, const Choice& choice, int sampleRate, int channels, double frameRate) {
    const SoundCodec* const codec = Find(kSoundCodecs, choice.soundCodec);
    // An empty encoding means a file without sound. A sample rate of 0 says that the source has
    // none.
    if (!codec || sampleRate <= 0) return {};
    if (codec->number == LCodec::AmrNarrow) LogMessage("3GP: AMR can't be encoded here, the sound becomes AAC");
    LSoundEncoding sound = {.encoder = codec->encoder};
    sound.sampleRate = choice.sampleRate > 0 ? choice.sampleRate : sampleRate;
    // The container has the last word. For FLV, AAC would accept 48000 Hz, but the container's
    // list turns that into 44100. The lists of the codecs contain the rates of the containers that
    // use them, so the second step doesn't leave the codec's list.
    sound.sampleRate = Nearest(kind.sampleRates, Nearest(codec->sampleRates, sound.sampleRate));
    // Must be known before the bit rate, whose limits depend on it. Six channels of a source
    // become two for MP3.
    sound.channels = std::clamp(choice.channels > 0 ? choice.channels : channels, 1, codec->mostChannels);
    // MP2 allows only certain rates, so 200 becomes 192. For Vorbis in mono, 256 is cut to 240.
    sound.bitrate = std::clamp(Nearest(codec->bitrates, choice.soundBitrate), codec->lowestBitrate * sound.channels,
                               codec->highestBitrate * sound.channels);
    sound.isLate = kind.isOld;
    // Without the reservoir, no packet needs the ones that are left out before it.
    if (sound.isLate && codec->number == LCodec::Mp3) sound.options = "reservoir=0";
    // The frame rate is that of the planned video, not of the source, and is above 0 because
    // PlanVideo has checked it.
    if (kind.kind == LOutputKind::Amv)  // each frame needs one block of sound
        sound.options = FormatString("block_size=%d", static_cast<int>(sound.sampleRate / frameRate));
    return sound;
}

}  // namespace

std::optional<LVideoPlan> PlanVideo(const LOutputSettings& chosen, const LMediaVideoFormat& source, int sampleRate,
                                    int channels) {
    // A copy, because ApplyDivxXvidProfileLimits stores in the settings how the video is resized,
    // and the caller's must not change.
    LOutputSettings settings = chosen;
    const LVideoKind* const kind = FindVideoKind(settings.kind);
    const bool isOwnCompressor = settings.kind == LOutputKind::Avi && settings.avi.writer == 1;
    // Ends here for kinds without a container name, such as GIF, and for AVI files with a
    // compressor that the user has chosen, as FFmpeg writes neither.
    if (!kind || !*kind->container || isOwnCompressor) return {};
    const Choice choice = Choose(settings);
    const VideoCodec* const codec = Find(kVideoCodecs, choice.videoCodec);
    // A stored number that isn't in the table gives no plan instead of a different codec.
    if (!codec) return {};

    // Files without a shape are written with square pixels, so the source's size counts only after
    // its pixel aspect has been applied.
    LImageFormat shown = source;
    shown.ApplyPixelAspect();
    LSize size = settings.resize ? LSize{settings.width, settings.height} : shown.GetSize();
    // A rate chosen by the user comes first, then the variable rate of the source, then its normal
    // one.
    double frameRate = settings.changeFrameRate ? settings.frameRate
                       : source.variable        ? source.variableRate
                                                : source.frameRate;
    ApplyDivxXvidProfileLimits(size, frameRate, settings);
    // What the format requires comes after the user's choice and the limits of the profile, so
    // that it overrides both.
    if (choice.size.width > 0) size = choice.size;
    if (choice.frameRate > 0) frameRate = choice.frameRate;
    // Written as a negation so that NaN is refused too. A stored frame rate that couldn't be read
    // is 0 and also ends here, unless the format has set its own.
    if (size.width < kind->sideMultiple || size.height < kind->sideMultiple || !(frameRate > 0)) return {};

    LVideoPlan plan;
    plan.container = FindContainer(*kind, settings, choice);
    plan.options = kind->options;
    AddOption(plan.options, choice.containerOptions);
    plan.video = PlanVideo(*kind, *codec, choice, size, frameRate);
    // Takes the frame rate from the finished video plan, as PlanVideo may have moved it to one
    // that the codec allows.
    plan.sound = PlanSound(*kind, choice, sampleRate, channels, plan.video.format.frameRate);
    plan.shownSize = size;
    // The width at which players show the frame: 1024 for 576 lines at 16:9, although 720 columns
    // are stored.
    if (choice.shape > 0) plan.shownSize.width = static_cast<int>(std::lround(size.height * choice.shape));
    return plan;
}

std::string GetEncoderName(int storedCodec) {
    // The result is the encoder really used, so the number of AMR gives "aac". Unknown numbers
    // give an empty text.
    if (const VideoCodec* const video = Find(kVideoCodecs, storedCodec)) return video->encoder;
    const SoundCodec* const sound = Find(kSoundCodecs, storedCodec);
    return sound ? sound->encoder : "";
}

LRational GetExactFrameRate(double frameRate) {
    constexpr int kMostParts = 65535;  // the smallest time unit of MPEG-4 is 1/65535 s
    const double whole = std::round(frameRate), ofTelevision = std::round(frameRate * 1.001);
    // Whole rates must be tested first: 4 * 1.001 is 4.004, close enough for the next test, which
    // would turn 4 into 4000/1001.
    if (std::abs(frameRate - whole) < 0.0005 && whole > 0) return {static_cast<int>(whole), 1};
    // Recognises rounded television rates: 29.97 * 1.001 is 29.99997, so the result is 30000/1001.
    // The limit excludes 119.88, whose numerator would be 120000.
    if (std::abs(frameRate * 1.001 - ofTelevision) < 0.005 && ofTelevision * 1000 <= kMostParts)
        return {static_cast<int>(ofTelevision) * 1000, 1001};
    // For all remaining rates, such as 12.5, which is 25/2.
    return LRational::FromDouble(frameRate, kMostParts);
}
