// Everything that an export needs to know about its file: the kind, the size and rate of the video, and how each kind
// is encoded. The wizard edits it, the encoders read it, and it is kept in two places: the user's last choices in a
// section of the settings, presets in record files.
//
//   LOutputSettings settings;
//   settings.SelectProfile(LOutputKind::Mp4, "VideoOutput");
//   settings.container.video.quality = 4;
//   settings.SaveToProfile();
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "corelib/base/geometry.h"
#include "media/output/video_kinds.h"

class LNamedRecord;

// All bit rates are in kbit/s unless their name says otherwise.
struct LVideoQuality {
    bool useQuality = true;  // false: use the bit rate
    int quality = 3;         // from 0 to 4, which is the best
    int bitrate = 0;
    int lossless = 0;  // 0: if the source allows it, 1: always, 2: never
    bool useKeyFrameInterval = true;
    int keyFrameInterval = 300;  // in frames
};

struct LOutputSettings {
    LOutputKind kind = LOutputKind::None;
    std::string profile;  // the section in the settings; if it is "", there are no default values

    // How the size of the video is changed.
    bool resize = false;
    int resizeType = 0;  // 0: keep the proportions, 1: fill and crop, 2: stretch
    int width = 768, height = 576;
    bool keepRatio = true;
    bool changeFrameRate = false;
    double frameRate = 30;
    bool fixedFrameRate = false;

    struct Container {  // for all kinds without settings of their own
        int videoCodec = 0;
        LVideoQuality video;
        int maxBitrate = 0;
        int audioCodec = 0;
        bool useAudioQuality = true;  // false: use the bit rate
        int audioQuality = 3;
        int audioBitrate = 192;
        bool keepChannels = false;
        int channels = 0;
        bool pspMuxer = false, ipodMuxer = false;  // for MP4 and M4V
    } container;

    struct Avi {
        int writer = 0;      // 1: a compressor that the user has chosen
        int videoCodec = 0;  // 2: H.264, other numbers: MPEG-4
        LVideoQuality h264, mpeg4;
        int audioBitrate = 0, sampleRate = 0, channels = 0;
        int maxBitrate = 0;  // not stored
    } avi;

    struct WindowsMedia {
        int format = 0;  // 1: ".asf"
        int averageBitrate = 0, maxBitrate = 0, audioBitrate = 0;
        bool liveSource = false;
    } windowsMedia;

    struct Mpeg {
        int videoCodec = 0, averageBitrate = 0, maxBitrate = 0, audioBitrate = 0, sampleRate = 0;
    } mpeg;

    struct ThreeGp {
        int videoCodec = 0;
        bool customBitrate = false;
        LVideoQuality mpeg4;
        int averageBitrate = 0, maxBitrate = 0, width = 0, height = 0;
        int audioCodec = 0, audioBitsPerSecond = 0;
    } threeGp;

    struct Dvd {
        int videoCodec = 0, averageBitrate = 0, maxBitrate = 0, audioBitrate = 0, channels = 0;
        bool pal = false, twoPass = false, interlaced = false, wideScreen = false, menu = false;
        int quality = 0;
        int vobNumber = 0;
        std::string vobMask;
    } dvd;

    struct M2ts {
        bool bdav = false;  // writes the packets of Blu-ray discs
        LVideoQuality video;
        bool wideScreen = false;
        int videoCodec = 0, audioCodec = 0;
        std::string path;
        int frameRateIndex = 0;  // index in the list of the Blu-ray settings
        int64_t ptsOffset = 0;
    } m2ts;

    struct Hls {
        int videoCodec = 0, audioCodec = 0, sampleRate = 0;
    } hls;

    struct Amv {
        int width = 0, height = 0, frameRate = 0;
    } amv;

    struct {
        int averageBitrate = 0, maxBitrate = 0;
    } dpg;
    struct {
        bool pal = false, wideScreen = false;
    } dv;
    struct {
        int profile = 0, audioBitrate = 0;
    } divx, xvid;
    int gifLoops = 0;  // the number of repetitions; 0: forever, -1: none

    // Only for the export pages; these are never stored.
    bool frameRateChangeable = true;  // false: the kind of file requires formatFrameRate
    double formatFrameRate = 0;
    bool losslessMode = false;

    void SelectProfile(LOutputKind newKind, const std::string& newProfile);  // also loads its settings
    void LoadFromProfile();
    void SaveToProfile() const;
    void SetDefaults();      // for the common values and those of the current kind
    void SetKindDefaults();  // only for those of the current kind

    // Presets. The caller must store the kind itself.
    void ReadFromKeyFile(LOutputKind newKind, const LNamedRecord& file);
    void WriteToKeyFile(LNamedRecord& file) const;
};

std::string GetOutputExtension(const LOutputSettings& settings);  // for example ".mp4"

// For kinds that support only a few sizes and frame rates. Empty for all others.
struct LFixedFrameFormat {
    LSize size;
    const char* name;
    double frameRate;
};
std::vector<LFixedFrameFormat> GetFixedFrameFormats(LOutputKind kind);
