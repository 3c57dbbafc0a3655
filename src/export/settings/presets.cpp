/*
 * Turns tables of built-in presets into stored records, loads stored ones, and translates between
 * the ids in the settings and the names on screen. Writing sends one settings object through a
 * whole table: Apply changes what a row defines, SavePreset stores the result in each given list,
 * and the next row builds on it. The order of the rows is therefore part of their content. Ids tie
 * the name tables, the preset tables and the records together, so a changed id must be changed in
 * all of them.
 */
#include "export/settings/presets.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "corelib/files/named_record.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "gui/windows/window_controls.h"

namespace {

// Names shown to users

struct Name {
    const char* text;  // null for a separator
    const char* id;
};
// The pull-down list shows the entries in this order. Apart from Custom, an id must equal one in
// kStandard letter for letter, or no standard preset is written for that name. Rows of kStandard
// without an entry here, such as "Facebook 720p", are stored but not offered by FillPresetCombo.
constexpr Name kFileNames[] = {
    {"HD 2160p (4K)", "HD 2160p (4K)"},
    {"HD 1440p (2K)", "HD 1440p (2K)"},
    {"HD 1080p", "HD 1080p"},
    {"720p", "720p"},
    {},
    {"Широкоэкранное ТВ", "Widescreen TV"},
    {"ТВ NTSC", "TV NTSC"},
    {"ТВ PAL", "TV PAL"},
    {},
    {"YouTube 720p", "YouTube 720p"},
    {"YouTube HD 1080p", "YouTube 1080p HD"},
    {"YouTube 1440p", "YouTube 1440p (2K)"},
    {"YouTube 2160p", "YouTube 2160p (4K)"},
    {"Аним. GIF", "Animated GIF"},
    {"Интернет видео", "Internet Video"},
    {},
    {"PS5", "PS5"},
    {"PS4 Pro", "PS4 Pro"},
    {"PS4", "PS4"},
    {"PS3 HD 1080", "PS3 HD 1080"},
    {"PS3 720", "PS3 720"},
    {},
    {"360град 640p", "360 Degree 640p"},
    {"360гр 720p", "360 Degree 720p"},
    {"360гр 960p", "360 Degree 960p"},
    {"360гр 1280p", "360 Degree 1280p"},
    {"360гр 1920p", "360 Degree 1920p"},
    {},
    {"Сбросить", "Default"},
    {kCustomPresetText, kCustomPreset},
};
constexpr Name kPortableNames[] = {
    {"iPod Classic", "iPod Classic"},       {"iPhone / iPod Touch", "iPhone / iPod Touch"},
    {"iPhone 4 / iPad", "iPhone 4 / iPad"}, {"PSP", "PSP"},
    {"Мобильный телефон", "Mobile Phone"},  {},
    {kCustomPresetText, kCustomPreset},
};

// Older versions stored presets under other identifiers.
constexpr Name kOldIds[] = {{"SonyPS5", "PS5"}, {"SonyPS4Pro", "PS4 Pro"}, {"SonyPS4", "PS4"}};

// In kOldIds, `text` is the old id and `id` the present one: "SonyPS4" becomes "PS4". Other ids
// come back unchanged.
std::string TodaysId(const std::string& id) {
    const auto* const old = std::ranges::find(kOldIds, id, &Name::text);
    return old == std::end(kOldIds) ? id : old->id;
}

// The contents of the presets. Each row changes some settings of the row before.

enum Flags : unsigned {
    FromProfile = 1,  // begins with the user's last settings
    AnyCodec = 2,     // keeps the user's codec, with a bit rate for each
    ForIpod = 4,
    ForPsp = 8,
    ByRate = 16,  // a bit rate instead of a quality
};

constexpr double kNtsc = 30000 / 1001.0;

struct Preset {
    const char* id;
    unsigned flags;
    // A width of 0 turns resizing off; it doesn't keep the size of the row before.
    int width, height;
    double frameRate;         // 0 keeps the value of the row before, in this and all following fields
    int quality;              // 1 is the lowest
    // Used as a pair: maxBitrate is ignored if bitrate is 0.
    int bitrate, maxBitrate;  // kbit/s
    int audioBitrate;
    // Not inherited: a row without it is Mp4. A row whose kind differs from the row before needs
    // FromProfile, since Apply hands the kind only to SelectUserProfile.
    LOutputKind kind = LOutputKind::Mp4;
};
// Missing values come from the rows above, back to the last FromProfile. "PS3 HD 1080" has its own
// size and bit rates, but takes the frame rate, the quality 4 and the audio rate 320 from "PS3
// 720". Moving or inserting a row can change the ones after it.
constexpr Preset kStandard[] = {
    {"YouTube 480p", FromProfile | AnyCodec, 854, 480, kNtsc, 4, 1024, 3072, 320},
    {"YouTube 720p", AnyCodec, 1280, 720, kNtsc, 4, 2048, 5120, 320},
    {"YouTube 1080p HD", AnyCodec, 1920, 1080, kNtsc, 4, 4096, 8192, 320},
    {"Default", AnyCodec, 1920, 1080, kNtsc, 4, 4096, 8192, 320},
    {"YouTube 1440p (2K)", AnyCodec, 2560, 1440, kNtsc, 4, 8192, 16384, 320},
    {"YouTube 2160p (4K)", AnyCodec, 3840, 2160, kNtsc, 4, 16384, 32768, 320},
    {"Internet Video", FromProfile | ByRate, 320, 240, kNtsc, 0, 384, 512, 32, LOutputKind::Swf},
    {"Animated GIF", FromProfile, 320, 240, 15, 0, 0, 0, 0, LOutputKind::Gif},
    {"TV NTSC", FromProfile, 640, 480, kNtsc, 4, 0, 0, 128},
    {"TV PAL", 0, 768, 576, 25},
    {"Widescreen TV", 0, 1024, 576, kNtsc},
    {"720p", 0, 1280, 720, 0, 4, 0, 0, 320},
    {"HD 1080p", 0, 1920, 1080, 0, 4, 0, 0, 320},
    {"HD 1440p (2K)", 0, 2560, 1440, 0, 4, 0, 0, 320},
    {"HD 2160p (4K)", 0, 3840, 2160, 0, 4, 0, 0, 320},
    {"PS3 720", FromProfile, 1280, 720, kNtsc, 4, 4096, 8192, 320},
    {"PS3 HD 1080", 0, 1920, 1080, 0, 0, 8192, 10240},
    {"PS4", FromProfile, 1920, 1080, kNtsc, 4, 8192, 10240, 320},
    {"PS4 Pro", 0, 3840, 2160, 0, 5},
    {"PS5", 0, 3840, 2160, 60000 / 1001.0, 5},
    {"Facebook 480p", FromProfile, 854, 480, kNtsc, 4, 1024, 3072, 128},
    {"Facebook 720p", 0, 1280, 720, 0, 0, 8192, 10240, 240},
    {"Facebook - Vertical Video (9:16 - 720 x 1280)", 0, 720, 1280},
    {"Facebook 1080p", 0, 1920, 1080, 0, 0, 8192, 16384, 320},
    {"Facebook - Vertical Video (9:16 - 1080 x 1920)", 0, 1080, 1920},
    {"360 Degree 640p", FromProfile, 1280, 640, kNtsc, 4, 4096, 8192, 240},
    {"360 Degree 720p", 0, 1440, 720, 0, 0, 8192, 10240},
    {"360 Degree 960p", 0, 1920, 960},
    {"360 Degree 1280p", 0, 2560, 1280, 0, 0, 10240, 16384},
    {"360 Degree 1920p", 0, 3840, 1920, 0, 0, 16384, 32768, 320},
    {"Twitter MP4", FromProfile, 1280, 720, kNtsc, 4, 2048, 2048, 128},
    {"Vimeo MP4", FromProfile, 1280, 720, kNtsc, 4, 0, 0, 128},
};
// The iPod muxer that the first row turns on stays on for the two rows after it, which have no
// flags. ForPsp then turns it off and the PSP muxer on.
constexpr Preset kPortable[] = {
    {"iPod Classic", FromProfile | ByRate | ForIpod, 320, 240, kNtsc, 0, 512, 768, 64},
    {"iPhone / iPod Touch", 0, 480, 320, 0, 4, 0, 0, 64},
    {"iPhone 4 / iPad", 0, 1024, 768, 0, 4, 0, 0, 64},
    {"PSP", ByRate | ForPsp, 480, 272, kNtsc, 0, 512, 768, 64},
    {"Mobile Phone", FromProfile, 0, 0, kNtsc, 0, 512, 768, 0, LOutputKind::ThreeGp},
};

void ApplyToContainer(const Preset& preset, LOutputSettings::Container& container) {
    const bool isFlash = container.videoCodec == LCodec::FlashVideo;
    // With AnyCodec, the user's codec decides: FlashVideo gets the bit rates, H264 gets the
    // quality and the bit rates, and other codecs keep the video rate they have. The audio rate
    // below is set in all three cases.
    const bool byRate = preset.flags & ByRate || (preset.flags & AnyCodec && isFlash);
    const bool keepsRate = preset.flags & AnyCodec && !byRate && container.videoCodec != LCodec::H264;
    if (!keepsRate) {
        if (byRate) container.video.useQuality = false;
        if (preset.quality && !byRate) {
            container.video.useQuality = true;
            // The tables count from 1, the container from 0: 4 is stored as 3.
            container.video.quality = preset.quality - 1;
        }
        if (preset.bitrate) {
            container.video.bitrate = preset.bitrate;
            container.maxBitrate = preset.maxBitrate;
        }
    }
    if (preset.audioBitrate) {
        container.useAudioQuality = false;
        container.audioBitrate = preset.audioBitrate;
    }
    // FromProfile alone turns both muxers off, so nothing is left from the profile. A row with
    // none of the three flags keeps them as they are.
    if (preset.flags & (FromProfile | ForIpod | ForPsp)) {  // these players need their own containers
        container.ipodMuxer = preset.flags & ForIpod;
        container.pspMuxer = preset.flags & ForPsp;
    }
}

// Earlier versions also stored the settings of PSP and iPod videos for normal ones.
void ForgetPlayer(LOutputSettings& settings) {
    const bool isForPlayer = settings.container.pspMuxer || settings.container.ipodMuxer;
    if (settings.kind == LOutputKind::Mp4 && isForPlayer) settings.SetKindDefaults();
}

void Apply(const Preset& preset, LOutputSettings& settings) {
    // Must come first, since loading the profile would replace what the row sets below.
    if (preset.flags & FromProfile) SelectUserProfile(settings, preset.kind);
    settings.resizeType = 0;
    settings.changeFrameRate = true;
    settings.resize = preset.width > 0;
    if (settings.resize) {
        settings.width = preset.width;
        settings.height = preset.height;
    }
    if (preset.frameRate > 0) settings.frameRate = preset.frameRate;

    if (preset.kind == LOutputKind::Gif) {
        settings.gifLoops = 0;
    } else if (preset.kind == LOutputKind::ThreeGp) {
        // A new struct is assigned, so fields not named here return to their defaults, and only
        // `mpeg4` is carried over. The picture size is fixed here, because "Mobile Phone" has
        // width 0; the audio rate of the row isn't used.
        settings.threeGp = {.videoCodec = LCodec::H263,
                            .mpeg4 = settings.threeGp.mpeg4,
                            .averageBitrate = preset.bitrate,
                            .maxBitrate = preset.maxBitrate,
                            .width = 352,
                            .height = 288,
                            .audioCodec = LCodec::AmrNarrow,
                            .audioBitsPerSecond = 10200};
    } else {
        const bool isMp4 = preset.kind == LOutputKind::Mp4;
        // Without AnyCodec, the row sets the codec: Mpeg4 for "iPod Classic", which has ByRate,
        // and H264 for "TV PAL". Swf rows keep the codec of the profile.
        if (isMp4 && !(preset.flags & AnyCodec))
            settings.container.videoCodec = preset.flags & ByRate ? LCodec::Mpeg4 : LCodec::H264;
        ApplyToContainer(preset, settings.container);
    }
}

void WritePresets(std::span<const Preset> presets, std::span<const std::string> lists) {
    LOutputSettings settings;
    for (const Preset& preset : presets) {
        Apply(preset, settings);
        for (const std::string& list : lists) SavePreset(list, preset.id, settings);
    }
}

std::string GetListFolder(const std::string& list) { return MakeAppDataSubfolder(JoinPath("Shared", list)); }

// Lists other than the portable one share a single name table, as they also share the rows of
// kStandard.
std::span<const Name> NamesOf(const std::string& list) {
    return list == kPortablePresets ? std::span<const Name>(kPortableNames) : kFileNames;
}

}  // namespace

void SelectUserProfile(LOutputSettings& settings, LOutputKind kind) {
    settings.SelectProfile(kind, kOutputProfile);
    ForgetPlayer(settings);
}

bool LoadPreset(const std::string& list, const std::string& id, LOutputSettings& settings) {
    LNamedRecord record;
    if (!record.Open(GetListFolder(list), TodaysId(id))) return false;
    // SavePreset writes the kind as its number, so renumbering LOutputKind would change the
    // meaning of records already on disk. A record without the entry passes -1 on.
    settings.ReadFromKeyFile(static_cast<LOutputKind>(record.GetInt("Type", -1)), record);
    // Portable presets need their iPod or PSP muxer, so only the other lists are cleaned of it.
    if (list != kPortablePresets) ForgetPlayer(settings);
    return true;
}

// Expects a present id and stores it as given. LoadPreset translates old ids first, so it would
// look for a record saved as "SonyPS5" under "PS5".
bool SavePreset(const std::string& list, const std::string& id, const LOutputSettings& settings) {
    LNamedRecord record;
    record.OpenOrCreate(GetListFolder(list), id);
    settings.WriteToKeyFile(record);
    record.SetInt("Type", static_cast<int>(settings.kind));
    return record.Close();
}

void WriteStandardPresets(const std::string& list) { WritePresets(kStandard, {&list, 1}); }

void WritePortablePresets(const std::string& list) { WritePresets(kPortable, {&list, 1}); }

void WriteAllPresets() {
    // The portable list is left out, since it gets the rows of kPortable instead.
    static const std::string kLists[] = {kDvdDataPresets,     kBlurayDataPresets, kComputerPresets, kDropboxPresets,
                                         kGoogleDrivePresets, kOneDrivePresets,   kVimeoPresets};
    WritePresets(kStandard, kLists);
    WritePortablePresets(kPortablePresets);
}

std::string PresetIdFromDisplayName(const std::string& name) {
    for (const std::span<const Name> names :
         {std::span<const Name>(kFileNames), std::span<const Name>(kPortableNames)}) {
        for (const Name& each : names) {
            // Separators have a null text, which must not be compared with a string. The custom
            // entry is in both tables with the same id, so it doesn't matter which one is found.
            if (each.text && name == each.text) return each.id;
        }
    }
    return "";
}

// Accepts old ids too: "SonyPS5" gives "PS5". Ids that are in neither table, such as "Vimeo MP4",
// give "".
std::string PresetDisplayNameFromId(const std::string& id) {
    const std::string todays = TodaysId(id);
    for (const std::span<const Name> names :
         {std::span<const Name>(kFileNames), std::span<const Name>(kPortableNames)}) {
        for (const Name& each : names) {
            if (each.id && todays == each.id) return each.text;
        }
    }
    return "";
}

void FillPresetCombo(LWindowControls& window, int id, const std::string& list, const std::string& first) {
    window.ClearPullDownList(id);
    // This entry isn't from the tables, so PresetIdFromDisplayName returns "" for it unless it
    // equals a preset's name.
    if (!first.empty()) window.AddPullDownListItem(id, first);
    for (const Name& name : NamesOf(list)) {
        if (name.text) {
            window.AddPullDownListItem(id, name.text);
        } else {
            window.AddPullDownSeparator(id);
        }
    }
}
