/*
 * Builds the rows with which the user sets the video and sound encoding of a container file.
 * ListContainerRows first corrects settings that don't fit together, then puts the rows in order.
 * Their lambdas refer to the settings, which must therefore outlive the rows. Choices of codecs
 * and bitrates are fixed when the rows are built, whereas visibility and errors follow the current
 * values.
 */
#include <algorithm>

#include "corelib/text/format.h"
#include "export/encoders/encoder_rows.h"
#include "export/export_kinds.h"
#include "media/export.h"

namespace {

struct Codec {
    int number;
    const char* name;
    int highestBitrate = 0;  // for sound codecs, in kbit/s; 0 if there is no limit
    // A format whose %i receives highestBitrate; needed only where there is a limit.
    const char* bitrateError = "";
};
constexpr Codec kCodecs[] = {
    {LCodec::RealVideo, "RV20"},
    {LCodec::Mpeg4, "MPEG4"},
    {LCodec::FlashVideo, "FLV1"},
    {LCodec::H264, "H264"},
    {LCodec::Theora, "Theora"},
    {LCodec::Vp8, "VP8"},
    {LCodec::Vp9, "VP9"},
    {LCodec::H265, "H265"},
    {LCodec::Mp3, "MP3"},
    {LCodec::Aac, "AAC", 256, "Максимальный битрейт поддерживаемый AAC энкодером %ikbps"},
    {LCodec::Ac3, "AC3"},
    {LCodec::Vorbis, "VORBIS", 64, "Максимальный битрейт поддерживаемый Vorbis энкодером %ikbps"},
};
const Codec* FindCodec(int number) {
    const Codec* const found = std::ranges::find(kCodecs, number, &Codec::number);
    return found == std::end(kCodecs) ? nullptr : found;
}

bool CanBeCopied(int videoCodec) { return videoCodec == LCodec::H264 || videoCodec == LCodec::Mpeg4; }
bool HasKeyFrames(int videoCodec) { return videoCodec == LCodec::H264 || videoCodec == LCodec::H265; }
bool IsStereoCodec(int audioCodec) { return audioCodec == LCodec::Mp3 || audioCodec == LCodec::Vorbis; }

std::vector<LSettingsChoice> ListCodecs(std::span<const int> numbers, bool onlyCopied) {
    std::vector<LSettingsChoice> choices;
    for (const int number : numbers) {
        const Codec* const codec = FindCodec(number);
        // Numbers without an entry in kCodecs are left out silently, and the others keep their
        // order. With onlyCopied, H264, H265 and VP9 shrink to H264 alone.
        if (!codec || (onlyCopied && !CanBeCopied(number))) continue;
        if (number == LCodec::H265 && !CanEncode(number)) continue;
        choices.push_back({codec->name, {number}});
    }
    return choices;
}

// In FLV files each video codec has its own sound codec.
void ChooseFlashSound(LOutputSettings::Container& s, int audioCodec) {
    s.audioCodec = audioCodec;
    // AAC can keep the channels of the source. Any other codec here gets 2, because the row for
    // stereo codecs offers no more than that, and an earlier 6 would match none of its choices.
    s.keepChannels = audioCodec == LCodec::Aac;
    if (!s.keepChannels) s.channels = 2;
}

// Only the number is bound to this row, so keepChannels has to be cleared separately when the user
// picks one.
LSettingsRow StereoChannelsRow(LOutputSettings::Container& s) {
    return {.caption = "Предпочтительное число каналов:",
            .values = {s.channels},
            .choices = {{"2 (стерео)", {2}}, {"1 (моно)", {1}}},
            .isShown = [&s] { return IsStereoCodec(s.audioCodec); },
            .changed = [&s](LWindow&) { s.keepChannels = false; }};
}

LSettingsRow SurroundChannelsRow(LOutputSettings::Container& s, bool isAac) {
    // The first value is keepChannels, the second the number: {1} keeps the original channels, {0,
    // 6} asks for six. This row and StereoChannelsRow are both built, and the current sound codec
    // decides which one is visible.
    LSettingsRow row = {.caption = "Предпочтительное число каналов:",
                        .values = {s.keepChannels, s.channels},
                        .choices = {{"Как в оригинале", {1}}},
                        .isShown = [&s] { return !IsStereoCodec(s.audioCodec); }};
    if (!isAac) row.choices.insert(row.choices.end(), {{"8 (7.1 каналов)", {0, 8}}, {"7 (6.1 каналов)", {0, 7}}});
    row.choices.insert(row.choices.end(), {{"6 (5.1 каналов)", {0, 6}},
                                           {"5 (4.1 каналов)", {0, 5}},
                                           {"4 (3.1 каналов)", {0, 4}},
                                           {"3 (2.1 каналов)", {0, 3}},
                                           {"2 (стерео)", {0, 2}},
                                           {"1 (моно)", {0, 1}}});
    return row;
}

LSettingsRow SoundQualityRow(LOutputSettings::Container& s) {
    // The lists have to respect the limits in kCodecs: AAC ends at 256, so 320 is missing, and
    // Vorbis has only 64.
    std::vector<int> bitrates = {320, 192, 128, 96, 64};
    if (s.audioCodec == LCodec::Aac) bitrates = {192, 128, 96, 64};
    if (s.audioCodec == LCodec::Vorbis) bitrates = {64};
    LSettingsRow row =
        QualityRow("Качество звука/Битрейт:", {s.useAudioQuality, s.audioQuality, s.audioBitrate}, std::move(bitrates));
    row.findError = [&s]() -> std::string {
        const Codec* const codec = FindCodec(s.audioCodec);
        // The codec is looked up at each check, since it may have changed after the row was built.
        // For AAC 256 passes and 320 gives the error, unless quality is used instead of a bitrate.
        const bool isTooHigh = codec && codec->highestBitrate > 0 && s.audioBitrate > codec->highestBitrate;
        return isTooHigh && !s.useAudioQuality ? FormatString(codec->bitrateError, codec->highestBitrate) : "";
    };
    return row;
}

LSettingsRow VideoQualityRow(LOutputSettings::Container& s, int highestBitrate) {
    std::vector<int> bitrates = {40000, 25000, 10000, 5000, 2000, 1000, 500};
    // The limit itself stays: with 10000, the choices 40000 and 25000 disappear. 0 means no limit.
    if (highestBitrate > 0) std::erase_if(bitrates, [&](int bitrate) { return bitrate > highestBitrate; });
    LSettingsRow row = QualityRow("Качество видео/Битрейт:", {s.video.useQuality, s.video.quality, s.video.bitrate},
                                  std::move(bitrates));
    // Remembers the maximum from the time of building, so that trying a high bitrate doesn't raise
    // it for good. From 8000, choosing 10000 raises it to 10000, and then choosing 5000 or a
    // quality brings back 8000.
    row.changed = [&s, maximum = s.maxBitrate](LWindow&) {
        s.maxBitrate = s.video.useQuality ? maximum : std::max(maximum, s.video.bitrate);
    };
    return row;
}

}  // namespace

LSettingsRows ListContainerRows(LOutputSettings& settings, const LSourceSound&) {
    LOutputSettings::Container& s = settings.container;
    // The kind must be one that FindVideoKind knows, as its result is used without a check.
    const LVideoKind& kind = *FindVideoKind(settings.kind);
    const MVExportKind& offered = FindExportKind(settings.kind);
    const bool isFlash = settings.kind == LOutputKind::Flv;
    // In lossless mode the list contains only codecs that can be copied, so another codec, such as
    // VP9, would have no choice to match.
    if (settings.losslessMode && !CanBeCopied(s.videoCodec)) s.videoCodec = LCodec::H264;
    // A bitrate left from another codec is lowered to the limit: 320 becomes 256 for AAC, and 128
    // becomes 64 for Vorbis.
    if (const Codec* const codec = FindCodec(s.audioCodec); codec && codec->highestBitrate > 0 && !s.useAudioQuality) {
        s.audioBitrate = std::min(s.audioBitrate, codec->highestBitrate);
    }

    LSettingsRow lossless = LosslessRow(s.video);
    lossless.isShown = [&s, &offered] { return offered.canCopy && CanBeCopied(s.videoCodec); };
    // In lossless mode the row stays visible but can't be changed.
    lossless.isEnabled = [&settings] { return !settings.losslessMode; };
    LSettingsRow keyFrames = KeyFrameRow(s.video);
    keyFrames.isShown = [&s] { return HasKeyFrames(s.videoCodec); };
    return {
        {.control = LSettingsRow::Group, .caption = "Видео"},
        {.caption = "Компрессор:",
         .values = {s.videoCodec},
         .choices = ListCodecs(kind.video.numbers, settings.losslessMode),
         .changed =
             [&s, isFlash](LWindow&) {
                 // FLV allows two pairs, H264 with AAC and FLV1 with MP3. A change of the video
                 // codec pulls the sound along here, and the handler of the sound codec does the
                 // reverse.
                 if (isFlash) ChooseFlashSound(s, s.videoCodec == LCodec::H264 ? LCodec::Aac : LCodec::Mp3);
             }},
        VideoQualityRow(s, offered.highestBitrate),
        lossless,
        keyFrames,
        {.control = LSettingsRow::Group, .caption = "Аудио"},
        {.caption = "Компрессор:",
         .values = {s.audioCodec},
         .choices = ListCodecs(kind.sound.numbers, false),
         .changed =
             [&s, isFlash](LWindow&) {
                 if (!isFlash) return;
                 s.videoCodec = s.audioCodec == LCodec::Aac ? LCodec::H264 : LCodec::FlashVideo;
                 // Called although audioCodec is already set, because the channels must be adapted
                 // to it as well.
                 ChooseFlashSound(s, s.audioCodec);
             }},
        StereoChannelsRow(s),
        SurroundChannelsRow(s, kind.sound.numbers[0] == LCodec::Aac || isFlash),
        SoundQualityRow(s),
    };
}
