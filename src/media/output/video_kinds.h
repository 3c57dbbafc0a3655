// The kinds of exported videos: their numbers, and a row for each that tells how it is written. What users read about
// them is in export/export_kinds.cpp.
#pragma once

#include <algorithm>
#include <iterator>
#include <span>

enum class LOutputKind : int {  // the numbers are stored, so new kinds go to the end
    None = -1,
    Avi,
    WindowsMedia,
    Mpeg,
    ThreeGp,
    Mp4,
    Mov,
    Flv,
    Dvd,
    Dpg,
    Swf,
    RealMedia,
    Gif,
    Dv,
    M2ts,
    Hls,
    Mkv,
    Ogg,
    WebM,
    M4v,
    Divx,
    Xvid,
    Amv,
    Apng,
};

// The stored codec numbers. They are from an old version of FFmpeg, and differ from today's.
struct LCodec {
    enum : int {
        Mpeg1 = 1,
        Mpeg2 = 2,
        H263 = 5,
        RealVideo = 7,
        Mpeg4 = 13,
        FlashVideo = 22,
        H264 = 28,
        Theora = 31,
        Amv = 108,
        Vp8 = 141,
        Vp9 = 169,
        H265 = 1211250229,
        BlurayPcm = 65560,
        AmrNarrow = 73728,
        Mp2 = 86016,
        Mp3 = 86017,
        Aac = 86018,
        Ac3 = 86019,
        Vorbis = 86021,
    };
};

struct LVideoKind {
    LOutputKind kind;
    const char* extension;  // "" if somebody else names the file
    const char* container;  // its name in FFmpeg; "" if the file is written without FFmpeg

    // Most kinds have the settings of LOutputSettings::Container, and only need the codecs that users can choose. The
    // others have settings of their own: `key` is "", and video_plan.cpp has a function for them.
    const char* key = "";  // the end of the names under which the codecs are stored: "VIDEO_CODEC_MP4"
    struct Codecs {
        int numbers[4] = {};  // of LCodec
        int usual = 0;        // the index of the one that is chosen at first
        constexpr int GetUsual() const { return numbers[usual]; }
    };
    Codecs video = {}, sound = {};

    // What is special about the container
    const char* options = "";
    std::span<const int> sampleRates = {};  // the rates that it allows; empty if it allows all
    bool isOld = false;                     // true if it supports neither B-frames nor delayed sound
    const char* mpeg4Tag = "";
    int sideMultiple = 2;
    bool hasConstantRate = false;  // true if it doesn't store when each frame begins

    constexpr bool HasCommonSettings() const { return *key != 0; }
    constexpr bool SupportsVariableRate() const { return HasCommonSettings() && !isOld && !hasConstantRate; }
};

inline constexpr int kFlashRates[] = {44100, 22050, 11025};
inline constexpr char kStreamed[] = "movflags=faststart";  // browsers play the file while they load it

inline constexpr LVideoKind kVideoKinds[] = {
    {LOutputKind::Mp4, ".mp4", "mp4", "MP4", {{LCodec::H264, LCodec::H265, LCodec::Mpeg4}}, {{LCodec::Aac}}, kStreamed},
    {LOutputKind::M4v, ".m4v", "ipod", "M4V", {{LCodec::H264, LCodec::Mpeg4}}, {{LCodec::Aac}}, kStreamed},
    {LOutputKind::Mov, ".mov", "mov", "MOV", {{LCodec::H264, LCodec::H265, LCodec::Mpeg4}}, {{LCodec::Aac}}, kStreamed},
    {LOutputKind::Mkv,
     ".mkv",
     "matroska",
     "MKV",
     {{LCodec::H264, LCodec::Mpeg4, LCodec::Vp8, LCodec::Vp9}, 2},
     {{LCodec::Aac}}},
    {LOutputKind::WebM, ".webm", "webm", "WEBM", {{LCodec::Vp8, LCodec::Vp9}}, {{LCodec::Vorbis}}},
    {.kind = LOutputKind::Ogg,
     .extension = ".ogv",
     .container = "ogg",
     .key = "OGG",
     .video = {{LCodec::Theora}},
     .sound = {{LCodec::Vorbis}},
     .hasConstantRate = true},
    {LOutputKind::Flv,
     ".flv",
     "flv",
     "FLV",
     {{LCodec::FlashVideo, LCodec::H264}, 1},
     {{LCodec::Mp3, LCodec::Aac}, 1},
     "",
     std::span(kFlashRates, 1)},
    {LOutputKind::Swf, ".swf", "swf", "SWF", {{LCodec::FlashVideo}}, {{LCodec::Mp3}}, "", kFlashRates, true},
    {LOutputKind::RealMedia, ".rm", "rm", "RM", {{LCodec::RealVideo}}, {{LCodec::Ac3}}, "", {}, true, "", 4},

    // These have settings of their own.
    {.kind = LOutputKind::Avi, .extension = ".avi", .container = "avi", .isOld = true, .mpeg4Tag = "XVID"},
    {.kind = LOutputKind::Divx, .extension = ".divx", .container = "avi", .isOld = true, .mpeg4Tag = "DX50"},
    {.kind = LOutputKind::Xvid, .extension = ".xvid", .container = "avi", .isOld = true, .mpeg4Tag = "XVID"},
    {LOutputKind::WindowsMedia, ".wmv", "asf"},
    {LOutputKind::Mpeg, ".mpg", "vob"},
    {LOutputKind::Dpg, "", "mpeg"},
    {.kind = LOutputKind::ThreeGp, .extension = ".3gp", .container = "3gp", .options = kStreamed},
    {.kind = LOutputKind::Dvd, .extension = "", .container = "dvd", .options = "packetsize=2048:muxrate=10080000"},
    {LOutputKind::M2ts, ".m2ts", "mpegts"},
    {.kind = LOutputKind::Hls,
     .extension = "",
     .container = "hls",
     .options = "hls_flags=single_file:hls_playlist_type=vod"},
    {LOutputKind::Dv, ".dv", "dv"},
    {LOutputKind::Amv, ".amv", "amv"},
    {.kind = LOutputKind::Apng, .extension = ".apng", .container = "apng", .options = "plays=0", .sideMultiple = 1},
    {LOutputKind::Gif, ".gif", ""},
};

constexpr const LVideoKind* FindVideoKind(LOutputKind kind) {  // null for LOutputKind::None
    const LVideoKind* const found = std::ranges::find(kVideoKinds, kind, &LVideoKind::kind);
    return found == std::end(kVideoKinds) ? nullptr : found;
}
