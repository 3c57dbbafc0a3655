/*
 * Keeps the export settings in step with two text stores, a section of the settings and the record
 * files of presets, by means of one table of keys. VisitFields walks the values common to all
 * kinds, then VisitKindFields adds those of the current kind, and the callable passed in decides
 * whether a value is read, written or reset. The kind itself isn't in the table, so it must be set
 * before any walk, because it selects the keys. The last two functions answer questions about a
 * kind without touching the stores.
 */
#include "media/output/output_settings.h"

#include <functional>
#include <string_view>

#include "corelib/files/named_record.h"
#include "corelib/settings/settings.h"
#include "corelib/text/numbers.h"

namespace {

// The table of all stored values. Each function calls `field` with the key of a value, the value and its default.
template <class Field>
void VisitFields(LOutputSettings::Container& s, Field field) {
    field("VIDEO_USE_QUALITY_SCALE", s.video.useQuality, true);
    field("VIDEO_QUALITY_SCALE", s.video.quality, 3);
    field("VIDEO_BITRATE", s.video.bitrate, 1024);
    field("VIDEO_MAX_BITRATE", s.maxBitrate, 5000);
    field("VIDEO_USE_KEYFRAME_INTERVAL", s.video.useKeyFrameInterval, true);
    field("VIDEO_KEYFRAME_INTERVAL", s.video.keyFrameInterval, 300);
    field("AUDIO_USE_QUALITY_SCALE", s.useAudioQuality, true);
    field("AUDIO_QUALITY_SCALE", s.audioQuality, 3);
    field("AUDIO_BITRATE", s.audioBitrate, 192);
    field("AUDIO_KEEP_CHANNEL", s.keepChannels, true);
    field("AUDIO_CHANNEL_NUM", s.channels, 2);
}

template <class Field>
void VisitFields(LOutputSettings::Avi& s, Field field) {
    // The stored flag means the opposite of useQuality, so the visitor works on an inverted copy.
    // A stored "1" makes customBitrate true and useQuality false; the default false gives
    // useQuality true.
    bool customBitrate = !s.mpeg4.useQuality;
    field("AVI_Type", s.writer, 0);
    field("AVI_FFMPEG_Type", s.videoCodec, 2);
    field("AVI_FFMPEG_CustomBitrate", customBitrate, false);
    field("AVI_FFMPEG_Quality", s.mpeg4.quality, 3);
    field("AVI_FFMPEG_AverageBitrate", s.mpeg4.bitrate, 8192);
    field("AVI_FFMPEG_LosslessType", s.mpeg4.lossless, 0);
    field("AVI_FFMPEG_AudioBitrate", s.audioBitrate, 192);
    field("AVI_FFMPEG_Samplerate", s.sampleRate, 44100);
    field("AVI_FFMPEG_Channels", s.channels, 2);
    field("AVI_FFMPEG_USE_QUALITYSCALE_H264", s.h264.useQuality, true);
    field("AVI_FFMPEG_QualityH264", s.h264.quality, 3);
    field("AVI_FFMPEG_BITRATE_H264", s.h264.bitrate, 8192);
    field("AVI_FFMPEG_LosslessType_H264", s.h264.lossless, 0);
    field("AVI_FFMPEG_USE_KEYFRAME_INTERVAL", s.h264.useKeyFrameInterval, true);
    field("AVI_FFMPEG_KEYFRAME_INTERVAL", s.h264.keyFrameInterval, 300);
    // Carries a value that was read or reset back into the settings. When the visitor only writes,
    // this restores what was there before.
    s.mpeg4.useQuality = !customBitrate;
}

template <class Field>
void VisitFields(LOutputSettings::WindowsMedia& s, Field field) {
    field("WindowsMedia_Format", s.format, 0);
    field("WindowsMedia_AverageBitrate", s.averageBitrate, 4096);
    field("WindowsMedia_MaximumBitrate", s.maxBitrate, 8192);
    field("WindowsMedia_AudioBitrate", s.audioBitrate, 128);
    field("WindowsMedia_LiveSource", s.liveSource, false);
}

template <class Field>
void VisitFields(LOutputSettings::Mpeg& s, Field field) {
    // The default may have another type than the member, here an enum constant for an int.
    // Visitors therefore take the two as separate types and rely on the assignment to convert.
    field("MPG_VideoCodec", s.videoCodec, LCodec::Mpeg2);
    field("MPG_AverageBitrate", s.averageBitrate, 4000);
    field("MPG_MaximumBitrate", s.maxBitrate, 9000);
    field("MPG_AudioBitrate", s.audioBitrate, 128);
    field("MPG_Samplerate", s.sampleRate, 48000);
}

template <class Field>
void VisitFields(LOutputSettings::ThreeGp& s, Field field) {
    field("3GP_VideoCodec", s.videoCodec, LCodec::H263);
    field("3GP_CustomBitrate", s.customBitrate, false);
    field("3GP_USE_QUALITY_MPEG4", s.mpeg4.useQuality, true);
    field("3GP_MPEG4Quality", s.mpeg4.quality, 3);
    field("3GP_BITRATE_MPEG4", s.mpeg4.bitrate, 1024);
    field("3GP_AverageBitrate", s.averageBitrate, 128);
    field("3GP_MaximumBitrate", s.maxBitrate, 256);
    field("3GP_Width", s.width, 704);
    field("3GP_Height", s.height, 576);
    field("3GP_SoundCodec", s.audioCodec, LCodec::AmrNarrow);
    // Unlike the other bit rates in this table, this one is in bit/s.
    field("3GP_AudioBitrate", s.audioBitsPerSecond, 10200);
}

template <class Field>
void VisitFields(LOutputSettings::Dvd& s, Field field) {
    field("VOB_VideoCodec", s.videoCodec, LCodec::Mpeg2);
    field("VOB_AverageBitrate", s.averageBitrate, 4000);
    field("VOB_MaximumBitrate", s.maxBitrate, 9000);
    field("VOB_AudioBitrate", s.audioBitrate, 96);
    field("VOB_Channels", s.channels, 2);
    field("VOB_PAL", s.pal, false);
    field("VOB_TwoPass", s.twoPass, false);
    field("VOB_Quality", s.quality, 0);
    field("VOB_WideScreen", s.wideScreen, false);
    field("VOB_VOBNumber", s.vobNumber, 1);
    field("VOB_VOBMask", s.vobMask, "");
    field("VOB_Interlaced", s.interlaced, false);
    field("VOB_Menu", s.menu, false);
}

template <class Field>
void VisitFields(LOutputSettings::M2ts& s, Field field) {
    field("M2TS_BDAV", s.bdav, true);
    field("M2TS_USE_QUALITY", s.video.useQuality, true);
    field("M2TS_CRF", s.video.quality, 3);
    field("M2TS_BITRATE", s.video.bitrate, 20000);
    field("M2TS_WideScreen", s.wideScreen, true);
    field("M2TS_VideoCodec", s.videoCodec, LCodec::H264);
    field("M2TS_AudioCodec", s.audioCodec, LCodec::BlurayPcm);
    field("M2TS_Path", s.path, "");
    field("M2TS_FrameRate", s.frameRateIndex, 5);
    // The member is an int64_t, and its type, not that of the default 0, selects the overloads of
    // ValueText and SetValue.
    field("M2TS_PTSOffset", s.ptsOffset, 0);
    field("M2TS_LosslessType", s.video.lossless, 0);
    field("M2TS_USE_KEYFRAME_INTERVAL", s.video.useKeyFrameInterval, true);
    field("M2TS_KEYFRAME_INTERVAL", s.video.keyFrameInterval, 300);
}

template <class Field>
void VisitFields(LOutputSettings::Hls& s, Field field) {
    field("HLS_VideoCodec", s.videoCodec, LCodec::H264);
    field("HLS_AudioCodec", s.audioCodec, LCodec::Aac);
    field("HLS_Samplerate", s.sampleRate, 22050);
}

template <class Field>
void VisitFields(LOutputSettings::Amv& s, Field field) {
    field("AMV_WIDTH", s.width, 128);
    field("AMV_HEIGHT", s.height, 128);
    field("AMV_FRAMERATE", s.frameRate, 16);
}

// Visits the values that belong to the current kind.
template <class Field>
void VisitKindFields(LOutputSettings& s, Field field) {
    // Null for LOutputKind::None; the switch then finds no case either, so only the common values
    // are visited.
    const LVideoKind* const kind = FindVideoKind(s.kind);
    if (kind && kind->HasCommonSettings()) {
        VisitFields(s.container, field);
        // The key ends with the name of the kind, so each of these kinds remembers its own codec,
        // while the other container values share their keys. For MKV the key is "VIDEO_CODEC_MKV",
        // and the default is the entry with index 2, VP8. The temporary string lives until the
        // call returns, so a visitor must not keep the key as a view.
        field(std::string("VIDEO_CODEC_") + kind->key, s.container.videoCodec, kind->video.GetUsual());
        field(std::string("AUDIO_CODEC_") + kind->key, s.container.audioCodec, kind->sound.GetUsual());
    }
    switch (s.kind) {
        case LOutputKind::Avi: VisitFields(s.avi, field); break;
        case LOutputKind::WindowsMedia: VisitFields(s.windowsMedia, field); break;
        case LOutputKind::Mpeg: VisitFields(s.mpeg, field); break;
        case LOutputKind::ThreeGp: VisitFields(s.threeGp, field); break;
        case LOutputKind::Mp4:
            // The two flags are visited only for MP4 and M4V. After a change to another kind they
            // keep their old values, so whoever reads them must check the kind too.
            field("MP4_PSPMuxer", s.container.pspMuxer, false);
            field("MP4_iPodMuxer", s.container.ipodMuxer, false);
            break;
        case LOutputKind::M4v:
            field("M4V_PSPMuxer", s.container.pspMuxer, false);
            field("M4V_iPodMuxer", s.container.ipodMuxer, false);
            break;
        case LOutputKind::Gif: field("GIF_LoopTimes", s.gifLoops, -1); break;
        case LOutputKind::Dvd: VisitFields(s.dvd, field); break;
        case LOutputKind::Dpg:
            field("DPG_AverageBitrate", s.dpg.averageBitrate, 256);
            field("DPG_MaximumBitrate", s.dpg.maxBitrate, 512);
            break;
        case LOutputKind::Dv:
            field("DV_PAL", s.dv.pal, false);
            field("DV_WideScreen", s.dv.wideScreen, false);
            break;
        case LOutputKind::M2ts: VisitFields(s.m2ts, field); break;
        case LOutputKind::Hls: VisitFields(s.hls, field); break;
        case LOutputKind::Divx:
            field("DIVX_Profile", s.divx.profile, 1);
            field("DIVX_AudioBitrate", s.divx.audioBitrate, 192);
            break;
        case LOutputKind::Xvid:
            field("XVID_Profile", s.xvid.profile, 1);
            field("XVID_AudioBitrate", s.xvid.audioBitrate, 192);
            break;
        case LOutputKind::Amv: VisitFields(s.amv, field); break;
        default: break;  // other kinds have only the values above
    }
}

template <class Field>
void VisitFields(LOutputSettings& s, Field field) {
    // These values are visited for every kind. Those of the kind are in a separate function so
    // that SetKindDefaults can reset them alone.
    field("EditOutput_Resize", s.resize, false);
    field("EditOutput_ChangeFramerate", s.changeFrameRate, false);
    field("EditOutput_ForceFixedFramerate", s.fixedFrameRate, false);
    field("EditOutput_ResizeType", s.resizeType, 0);
    field("EditOutput_Width", s.width, 768);
    field("EditOutput_Height", s.height, 576);
    field("EditOutput_ResizeKeepRatio", s.keepRatio, true);
    field("EditOutput_Framerate", s.frameRate, 30.0);
    VisitKindFields(s, field);
}

// LoadFromProfile and SaveToProfile handle this key themselves, and only for MP4. As it isn't in
// the table, SetDefaults leaves the value alone as well.
constexpr const char* kLosslessKey =
    "VIDEO_LOSSLESS_TYPE_MP4";  // presets don't include it, since it depends on the single video

// The type of the member selects the overload, so a member of a new type needs both a ValueText
// and a SetValue. Pass members, not literals: a const char* would prefer the conversion to bool
// over the one to std::string.
std::string ValueText(bool value) { return value ? "1" : "0"; }
std::string ValueText(int64_t value) { return std::to_string(value); }
std::string ValueText(int value) { return std::to_string(value); }
std::string ValueText(double value) { return FormatDecimal6(value); }
std::string ValueText(const std::string& value) { return value; }

// The text must not be empty, because front() needs a character; ReadFields returns before it gets
// here with an empty one. Only a leading '0' means false.
void SetValue(bool& value, std::string_view text) { value = text.front() != '0'; }
void SetValue(int& value, std::string_view text) { value = static_cast<int>(ParseInt64(text)); }
void SetValue(int64_t& value, std::string_view text) { value = ParseInt64(text); }
void SetValue(std::string& value, std::string_view text) { value = text; }
// Reads the number at the start, as in "29.97fps"; the separator may be a comma.
void SetValue(double& value, std::string_view text) {
    // For "29.97fps" the first other character is at index 5, which leaves "29.97". Without such a
    // character, substr takes the whole text.
    const std::string_view number = text.substr(0, text.find_first_not_of("0123456789.,"));
    // If there is no number, the value stays as the caller has set it; ReadFields uses this for
    // its fallback.
    if (const auto parsed = ParseNumber(number)) value = *parsed;
}

using ReadText = std::function<std::string(std::string_view key)>;

// Gives every visited field a new value, so nothing is left from an earlier profile or preset.
// Fields of other kinds aren't visited and stay as they are.
void ReadFields(LOutputSettings& settings, double unreadableFrameRate, const ReadText& read) {
    VisitFields(settings, [&](std::string_view key, auto& value, const auto& defaultValue) {
        const std::string text = read(key);
        // Comes before the check for empty text, so that a missing key yields the default.
        value = defaultValue;
        if (text.empty()) return;
        // The frame rate is the only double in the table. A missing one becomes 30, but text
        // without a number becomes unreadableFrameRate: 0 for the settings, 30 for presets.
        if constexpr (std::is_same_v<decltype(value), double&>) value = unreadableFrameRate;
        SetValue(value, text);
    });
}

// Takes a copy because VisitFields needs a modifiable object, and its overload for AVI assigns to
// it. This also lets const methods call it.
void WriteFields(LOutputSettings settings, const std::function<void(std::string_view key, std::string text)>& write) {
    VisitFields(settings, [&](std::string_view key, const auto& value, const auto&) { write(key, ValueText(value)); });
}

}  // namespace

void LOutputSettings::SelectProfile(LOutputKind newKind, const std::string& newProfile) {
    // Both members must be set before loading: the kind determines which keys are read, the
    // profile from which section.
    kind = newKind;
    profile = newProfile;
    LoadFromProfile();
}

void LOutputSettings::LoadFromProfile() {
    // Without a section there is nothing to read, and all values stay unchanged, even if
    // SelectProfile has just changed the kind.
    if (profile.empty()) return;
    ReadFields(*this, 0, [&](std::string_view key) { return ReadSetting(profile, key); });
    if (kind == LOutputKind::Mp4) container.video.lossless = ReadSettingInt(profile, kLosslessKey, 0);
}

void LOutputSettings::SaveToProfile() const {
    if (profile.empty()) return;
    // Collects the values first, so that the section is written with a single call. The map holds
    // only the common keys and those of the current kind.
    LParamMap values;
    WriteFields(*this, [&](std::string_view key, const std::string& text) { values.Set(key, text); });
    if (kind == LOutputKind::Mp4) values.SetInt(kLosslessKey, container.video.lossless);
    WriteSettings(profile, values);
}

// The visitor for resets. It ignores the key, and copies the default to the member.
constexpr auto kSetDefault = [](std::string_view, auto& value, const auto& usual) { value = usual; };

// Leaves the size, the frame rate and the other common values alone. Unlike SetDefaults, it also
// works without a profile.
void LOutputSettings::SetKindDefaults() { VisitKindFields(*this, kSetDefault); }

void LOutputSettings::SetDefaults() {
    if (profile.empty()) return;
    VisitFields(*this, kSetDefault);
    // The visit above has already set the value to -1, so it is read again from the section. A
    // change that wasn't saved is therefore lost.
    if (kind == LOutputKind::Gif) gifLoops = ReadSettingInt(profile, "GIF_LoopTimes", -1);  // a reset keeps this value
}

void LOutputSettings::ReadFromKeyFile(LOutputKind newKind, const LNamedRecord& file) {
    // Must precede the reading, since it selects the keys. The profile isn't changed, so a later
    // SaveToProfile writes the preset's values to the user's section.
    kind = newKind;
    ReadFields(*this, 30, [&](std::string_view key) { return file.GetText(key); });
}

void LOutputSettings::WriteToKeyFile(LNamedRecord& file) const {
    // The kind isn't among the values, and without it a reader can't know which keys to expect.
    WriteFields(*this, [&](std::string_view key, const std::string& text) { file.SetText(key, text); });
}

std::string GetOutputExtension(const LOutputSettings& settings) {
    // The only extension that depends on a setting and not just on the kind.
    if (settings.kind == LOutputKind::WindowsMedia && settings.windowsMedia.format == 1) return ".asf";
    const LVideoKind* const kind = FindVideoKind(settings.kind);
    // The null check must come first. Kinds with an empty extension, such as DVD, also get ".avi",
    // as does LOutputKind::None.
    return kind && *kind->extension ? kind->extension : ".avi";
}

std::vector<LFixedFrameFormat> GetFixedFrameFormats(LOutputKind kind) {
    if (kind != LOutputKind::Dv) return {};
    // The rounded 29.97 is good enough here, because GetExactFrameRate turns it into 30000/1001.
    return {{{720, 480}, "NTSC - DV", 29.97}, {{720, 576}, "PAL - DV", 25}};
}
