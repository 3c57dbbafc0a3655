/*
 * Supplies the formats, sizes and frame rates that the video page offers, and reads and writes the
 * chosen values in LOutputSettings. Formats keep their values in different fields, so the Get and
 * Set functions and the Find functions for bit rates and quality pick the right ones for the kind.
 * The lists are built from fixed tables, the sizes remembered in the settings store and the
 * current value, which is appended if it's missing so that it can be selected. The last part
 * describes the encoder and estimates the file size, from the bit rate if one is set and otherwise
 * from the number of pixels.
 */
#include "export/pages/video_page_formats.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>
#include <utility>

#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "export/export_kinds.h"
#include "export/settings/export_settings.h"
#include "media/output/output_limits.h"
#include "media/output/video_plan.h"

namespace {

// Lists

struct SizeRow {
    LSize size;
    const char* name = "";
};
// Written for wide videos. ListVideoSizes swaps the sides for upright ones, except in rows whose
// width is twice the height.
constexpr SizeRow kSizes[] = {
    {{320, 240}, " - Низкое разрешение"},
    {{854, 480}, " - 480p"},
    {{768, 576}, " - ТВ PAL"},
    {{640, 480}, " - ТВ NTSC"},
    {{1024, 576}, " - ТВ Широкоформат"},
    {{1280, 720}, " - 720p"},
    {{1920, 1080}, " - 1080p HD"},
    {{2560, 1440}, " - 1440p (2K)"},
    {{3840, 2160}, " - 2160p (4K)"},
    {{1280, 640}, " - 360град 640p"},
    {{1440, 720}, " - 360гр 720p"},
    {{1920, 960}, " - 360гр 960p"},
    {{2560, 1280}, " - 360гр 1280p"},
    {{3840, 1920}, " - 360гр 1920p"},
};
constexpr SizeRow kPortableSizes[] = {{{320, 240}}, {{480, 320}}, {{1024, 768}}};
constexpr LSize kLargestRealMedia{2560, 1440};
constexpr int kPalHeight = 576, kPalRate = 25;  // of DV

struct RateRow {
    double rate;
    const char* name = "";
};
constexpr RateRow kRates[] = {{15}, {24, " [Кино]"}, {25, " [ТВ PAL]"}, {29.97, " [ТВ NTSC]"}, {30}, {48}, {50}, {60}};
constexpr RateRow kPortableRates[] = {{15}, {24, " [Кино]"}, {25, " [ТВ PAL]"}, {29.97, " [PSP]"}, {30}};
// Each stands for a range from half the rate up to the rate, so 60 is shown as 30 to 60.
constexpr double kVariableRates[] = {15, 24, 25, 30, 48, 50, 60};  // the highest rates
// Still small enough to keep 29.97 and 30 apart, which differ by 0.03.
constexpr double kSameRate = 0.01;                                 // tolerance, since 29.97 stands for 30000/1001

constexpr int kCustomSizes = 5;

// Compares areas and not sides, so an upright 1440 x 2560 fits into 2560 x 1440. The products are
// made in 64 bits, since large sizes could overflow an int.
bool IsWithin(LSize size, LSize largest) {
    return int64_t{size.width} * size.height <= int64_t{largest.width} * largest.height;
}

std::vector<LSize> ReadCustomSizes() {
    std::vector<LSize> sizes;
    for (int i = 1; i <= kCustomSizes; ++i) {
        const LSize size{ReadSettingInt(kExportSection, FormatString("CustomWidth%d", i), 0),
                         ReadSettingInt(kExportSection, FormatString("CustomHeight%d", i), 0)};
        // A missing number reads as 0 and ends the list, so the entries must be numbered without
        // gaps from 1, as RememberCustomSize writes them.
        if (size.width <= 0 || size.height <= 0) break;
        sizes.push_back(size);
    }
    return sizes;
}

// Makes the text for a rate that isn't in the tables. A variable rate of 23.976 is shown with
// 11.988 as its minimum.
LFrameRateItem MakeRateItem(LFrameRateChoice choice) {
    const double rate = choice.rate;
    return {choice.isConstant ? FormatString("Постоянный %.3ffps", rate)
                              : FormatString("Переменная (Min %.3ffps, Max %.3ffps)", rate / 2, rate),
            choice};
}

// Bit rates

struct Bitrates {
    int average = 0, peak = 0, sound = 0;  // in kbit/s; 0 if unknown
};

// The fields of the bit rates in the settings; null for some formats.
struct BitrateFields {
    // They point into the settings passed to FindBitrates and are valid only as long as that
    // object. `average` and `peak` are set together, so testing `average` is enough for both;
    // `sound` needs its own test.
    int* average = nullptr;
    int* peak = nullptr;
    int* sound = nullptr;
};
constexpr int kLowestBitrate = 24;

BitrateFields FindBitrates(LOutputSettings& s) {
    // A kind without a highest bit rate has none that can be carried over, so all pointers stay
    // null.
    if (FindExportKind(s.kind).highestBitrate == 0) return {};
    switch (s.kind) {
        case LOutputKind::Avi: return {&FindVideoQuality(s)->bitrate, &s.avi.maxBitrate, nullptr};
        case LOutputKind::Mpeg: return {&s.mpeg.averageBitrate, &s.mpeg.maxBitrate, &s.mpeg.audioBitrate};
        case LOutputKind::ThreeGp: {
            // With this codec the sound's bit rate isn't passed on, neither read nor overwritten.
            int* const sound = s.threeGp.audioCodec == LCodec::AmrNarrow ? nullptr : &s.threeGp.audioBitsPerSecond;
            return {&s.threeGp.averageBitrate, &s.threeGp.maxBitrate, sound};
        }
        default: return {&s.container.video.bitrate, &s.container.maxBitrate, &s.container.audioBitrate};
    }
}

// Takes a reference that isn't const only because FindBitrates returns pointers for writing.
// Nothing is changed here.
Bitrates ReadBitrates(LOutputSettings& settings) {
    const BitrateFields from = FindBitrates(settings);
    if (!from.average) return {};
    return {*from.average, *from.peak, from.sound ? *from.sound : 0};
}

// Values of 0 are unknown and leave the target's own value in place. The results are then limited
// to what the new format allows.
void WriteBitrates(LOutputSettings& settings, const Bitrates& rates) {
    const BitrateFields to = FindBitrates(settings);
    if (!to.average) return;
    const int highest = FindExportKind(settings.kind).highestBitrate;
    if (rates.average > 0) *to.average = rates.average;
    if (rates.peak > 0) *to.peak = rates.peak;
    if (rates.sound > 0 && to.sound) *to.sound = rates.sound;
    // The peak is limited first, because it's the upper bound for the average. If the format
    // allows 8000, a peak of 9000 and an average of 10000 both become 8000. A peak of 0 stays 0,
    // and the highest rate then bounds the average.
    if (*to.peak > 0) *to.peak = std::clamp(*to.peak, kLowestBitrate, highest);
    *to.average = std::clamp(*to.average, kLowestBitrate, *to.peak > 0 ? *to.peak : highest);
}

// The encoder

constexpr const char* kQualities[] = {"Низшее / Наименьший размер", "Низкое / Маленький размер",
                                      "Среднее / Средний размер", "Стандартное / Обычный размер",
                                      "Высокое / Большой размер"};

// Used by EstimateMegabytes when the table of the format has no fitting value.
constexpr double kOtherBytesPerPixel = 0.1;

int GetVideoCodec(const LOutputSettings& settings) {
    if (settings.kind == LOutputKind::Mpeg) return settings.mpeg.videoCodec;
    if (settings.kind == LOutputKind::ThreeGp) return settings.threeGp.videoCodec;
    return settings.container.videoCodec;
}

}  // namespace

bool CanKeepLossless(const LVideoFileFormat& format) { return FindExportKind(format.kind).canCopy; }

std::vector<LVideoFileFormat> ListVideoFileFormats(bool losslessMode) {
    std::vector<LVideoFileFormat> formats;
    for (const MVExportKind& kind : ListExportKinds()) {
        // An extension in the export kind takes precedence over the one of the video kind.
        if (kind.isOffered)
            formats.push_back({kind.extension ? kind.extension : FindVideoKind(kind.kind)->extension, kind.kind});
    }
    if (!losslessMode) return formats;
    const std::string input = ReadSetting(kExportSection, "InputFile_Format");
    // Copying keeps the encoded video, so only formats that can hold it unchanged remain.
    std::erase_if(formats, std::not_fn(CanKeepLossless));
    const auto isInput = [&](const LVideoFileFormat& format) { return EqualNoCase(input, format.extension); };
    // If the format of the input isn't among them, nothing can be copied and the list is empty.
    if (std::ranges::none_of(formats, isInput)) return {};
    // Only videos from AVI files can be copied into AVI files.
    std::erase_if(formats, [&](const auto& format) { return format.kind == LOutputKind::Avi && !isInput(format); });
    return formats;
}

// Loads the user's profile for the new format but keeps the size and frame rate of the old
// settings, so a change of format doesn't undo these choices.
void ChangeFormat(LOutputSettings& settings, const LVideoFileFormat& format, bool carriesBitrates) {
    // Must be read before SelectUserProfile replaces the settings. Without carrying, the bit rates
    // of the profile remain.
    const Bitrates rates = carriesBitrates ? ReadBitrates(settings) : Bitrates();
    const LOutputSettings before = settings;
    SelectUserProfile(settings, format.kind);
    settings.resize = before.resize;
    settings.resizeType = before.resizeType;
    settings.width = before.width;
    settings.height = before.height;
    settings.changeFrameRate = before.changeFrameRate;
    settings.frameRate = before.frameRate;
    settings.fixedFrameRate = before.fixedFrameRate;
    // Comes after the new kind is set, since WriteBitrates chooses the fields and limits by the
    // kind.
    if (carriesBitrates) WriteBitrates(settings, rates);
    // The string_view makes this a comparison of the text; two plain pointers would be compared by
    // address.
    settings.windowsMedia.format = std::string_view(format.extension) == ".asf";
    if (format.kind != LOutputKind::RealMedia) return;
    // The size carried over can be too large for this format, for example 3840 x 2160.
    LSize size{settings.width, settings.height};
    FitSizeWithin(size, kLargestRealMedia);
    settings.width = size.width;
    settings.height = size.height;
}

// For 3GP, only MPEG-4 video has a free size. Otherwise GetVideoSize takes the one in the 3GP
// settings.
bool HasSizeChoice(const LOutputSettings& settings) {
    return settings.kind != LOutputKind::ThreeGp || settings.threeGp.videoCodec == LCodec::Mpeg4;
}

bool HasConstantRateOnly(LOutputKind kind) { return FindExportKind(kind).hasConstantRateOnly; }

LSize GetVideoSize(const LOutputSettings& settings) {
    if (!HasSizeChoice(settings)) return {settings.threeGp.width, settings.threeGp.height};
    const auto fixed = GetFixedFrameFormats(settings.kind);
    // The flag serves as an index: false takes the first entry and true the second. The table of
    // fixed formats must keep this order.
    if (!fixed.empty()) return fixed[settings.dv.pal].size;
    return {settings.width, settings.height};
}

LFrameRateChoice GetVideoRate(const LOutputSettings& settings) {
    const auto fixed = GetFixedFrameFormats(settings.kind);
    if (!fixed.empty()) return {fixed[settings.dv.pal].frameRate, true};
    // Formats that know only constant rates report one even if the settings say otherwise, so that
    // FindVideoRate finds a match among the constant rates.
    return {settings.frameRate, settings.fixedFrameRate || HasConstantRateOnly(settings.kind)};
}

// Some templates use a special container for a player with fixed sizes. Other sizes need the normal container.
void SetVideoSize(LOutputSettings& settings, LSize size) {
    settings.container.pspMuxer = false;
    // For DV, one flag determines both size and rate. Choosing a height of 576 therefore also
    // changes the rate, and SetVideoRate also changes the size.
    if (settings.kind == LOutputKind::Dv) {
        settings.dv.pal = size.height == kPalHeight;
    } else {
        settings.width = size.width;
        settings.height = size.height;
    }
}

void SetVideoRate(LOutputSettings& settings, LFrameRateChoice choice) {
    settings.container.pspMuxer = false;
    if (settings.kind == LOutputKind::Dv) {
        // An exact comparison works here, since 25 has an exact representation as a double.
        settings.dv.pal = choice.rate == kPalRate;
    } else {
        settings.frameRate = choice.rate;
        settings.fixedFrameRate = choice.isConstant;
    }
}

// Lists

std::vector<LSizeItem> ListVideoSizes(const LOutputSettings& settings, bool isPortable, bool isUpright) {
    std::vector<LSizeItem> items;
    const auto add = [&](LSize size, const char* name) {
        items.push_back({FormatString("%d x %d%s", size.width, size.height, name), size});
    };
    // Formats with fixed frames offer nothing else, so the function returns right after them.
    for (const LFixedFrameFormat& fixed : GetFixedFrameFormats(settings.kind)) {
        add(fixed.size, (std::string(" ") + fixed.name).c_str());
    }
    if (!items.empty()) return items;
    const bool isRealMedia = settings.kind == LOutputKind::RealMedia;
    // The row is copied, so swapping the sides doesn't touch the table.
    for (auto [size, name] : isPortable ? std::span<const SizeRow>(kPortableSizes) : kSizes) {
        // For an upright composition 1920 x 1080 becomes 1080 x 1920, but 1920 x 960 stays, since
        // the 360° sizes need their width of twice the height.
        const bool isPanorama = size.width == 2 * size.height;
        if (isUpright && !isPanorama) std::swap(size.width, size.height);
        if (!isRealMedia || IsWithin(size, kLargestRealMedia)) add(size, name);
    }
    // These are offered as the user entered them, without swapping the sides.
    for (const LSize size : ReadCustomSizes()) {
        if (!isRealMedia || IsWithin(size, kLargestRealMedia)) add(size, "");
    }
    const LSize own = GetVideoSize(settings);
    // Added even if it exceeds the limit for the format, because the page must be able to select
    // the current size.
    if (FindVideoSize(items, own) < 0) add(own, "");
    return items;
}

std::vector<LFrameRateItem> ListVideoRates(const LOutputSettings& settings, bool isPortable) {
    std::vector<LFrameRateItem> items;
    for (const LFixedFrameFormat& fixed : GetFixedFrameFormats(settings.kind)) {
        items.push_back({FormatString("%.2f", fixed.frameRate), {fixed.frameRate, true}});
    }
    if (!items.empty()) return items;
    for (const RateRow& row : isPortable ? std::span<const RateRow>(kPortableRates) : kRates) {
        items.push_back({FormatString("Постоянная %gfps%s", row.rate, row.name), {row.rate, true}});
    }
    // Players get constant rates only, like the formats that can't do anything else.
    if (!isPortable && !HasConstantRateOnly(settings.kind)) {
        for (const double rate : kVariableRates) {
            items.push_back({FormatString("Переменная (Min %gfps, Max %gfps)", rate / 2, rate), {rate, false}});
        }
    }
    const LFrameRateChoice own = GetVideoRate(settings);
    // A variable rate counts as missing if only the constant one is listed, since FindVideoRate
    // compares both parts.
    if (FindVideoRate(items, own) < 0) items.push_back(MakeRateItem(own));
    return items;
}

// Returns the index in the list on show, or -1. If a size occurs twice, the first one counts.
int FindVideoSize(const std::vector<LSizeItem>& items, LSize size) {
    const auto found = std::ranges::find(items, size, &LSizeItem::size);
    return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

int FindVideoRate(const std::vector<LFrameRateItem>& items, LFrameRateChoice choice) {
    const auto found = std::ranges::find_if(items, [&](const LFrameRateItem& item) {
        return item.choice.isConstant == choice.isConstant && std::abs(item.choice.rate - choice.rate) < kSameRate;
    });
    return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

// Puts the new size in front. With five sizes stored, the fifth is dropped and the others move
// back by one. A size that is already stored keeps its place.
void RememberCustomSize(LSize size) {
    std::vector<LSize> sizes = ReadCustomSizes();
    if (std::ranges::find(sizes, size) != sizes.end()) return;
    sizes.insert(sizes.begin(), size);
    sizes.resize(std::min<size_t>(sizes.size(), kCustomSizes));
    // All numbers are written again, since each size may have moved.
    LParamMap values;
    for (int i = 0; i < std::ssize(sizes); ++i) {
        values.SetInt(FormatString("CustomWidth%d", i + 1), sizes[static_cast<size_t>(i)].width);
        values.SetInt(FormatString("CustomHeight%d", i + 1), sizes[static_cast<size_t>(i)].height);
    }
    WriteSettings(kExportSection, values);
}

// The encoder

LVideoQuality* FindVideoQuality(LOutputSettings& settings) {
    const LVideoKind* const kind = FindVideoKind(settings.kind);
    switch (settings.kind) {
        case LOutputKind::Avi: return settings.avi.videoCodec == 2 ? &settings.avi.h264 : &settings.avi.mpeg4;
        case LOutputKind::ThreeGp:
            return settings.threeGp.videoCodec == LCodec::Mpeg4 ? &settings.threeGp.mpeg4 : nullptr;
        // `kind` can be null for formats that aren't video kinds, so it's tested first.
        default: return kind && kind->HasCommonSettings() ? &settings.container.video : nullptr;
    }
}

namespace {

// Returns the bit rate of video and sound together, in kbit/s, or 0 if the encoder isn't set to a bit rate.
int GetChosenBitrate(LOutputSettings settings) {
    // The settings are a copy, because FindVideoQuality needs an object that isn't const.
    const LVideoQuality* const video = FindVideoQuality(settings);
    // With quality settings, their switch decides. Without them, MPEG and Windows Media always
    // count as set to a bit rate, and 3GP only with `customBitrate`.
    const bool isChosen = video ? !video->useQuality
                                : settings.kind == LOutputKind::Mpeg || settings.kind == LOutputKind::WindowsMedia ||
                                      (settings.kind == LOutputKind::ThreeGp && settings.threeGp.customBitrate);
    if (!isChosen) return 0;
    const LSize size = GetVideoSize(settings);
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, size.width, size.height), GetVideoRate(settings).rate);
    const auto plan = PlanVideo(settings, format, kExportSampleRate, kExportChannels);
    // Without a plan the result is 0, and EstimateMegabytes falls back on the number of pixels.
    return plan ? plan->video.bitrate + plan->sound.bitrate : 0;
}

}  // namespace

std::string DescribeEncoder(LOutputSettings settings) {
    const LVideoQuality* const video = FindVideoQuality(settings);
    // A quality outside the table gets the general text of the format instead of an access beyond
    // the array.
    if (video && video->useQuality && video->quality >= 0 && video->quality < std::ssize(kQualities)) {
        return kQualities[video->quality];
    }
    return FindExportKind(settings.kind).encoderText;
}

// Milliseconds times kbit/s gives bits. One minute at 8000 kbit/s is 480,000,000 bits or
// 60,000,000 bytes, about 57.2 MB.
double EstimateMegabytes(const LOutputSettings& settings, int64_t milliseconds) {
    constexpr double kMegabyte = 1 << 20;
    if (const int bitrate = GetChosenBitrate(settings); bitrate > 0)
        return static_cast<double>(milliseconds) * bitrate / 8 / kMegabyte;
    double bytes = kOtherBytesPerPixel;
    for (const MVExportKind::Size& size : FindExportKind(settings.kind).sizes) {
        // A row with codec 0 fits every codec. The last fitting row wins, so rows for a particular
        // codec must follow the general one to have an effect.
        const bool fits = size.codec == 0 || size.codec == GetVideoCodec(settings);
        if (fits && size.bytesPerPixel > 0) bytes = size.bytesPerPixel;
    }
    const LSize size = GetVideoSize(settings);
    // One minute of 1920 x 1080 at 25 frames per second and 0.1 bytes per pixel gives 311,040,000
    // bytes, about 296.6 MB.
    return static_cast<double>(milliseconds) / 1000 * GetVideoRate(settings).rate * size.width * size.height * bytes /
           kMegabyte;
}
